/*
 * Checks how a tab presents itself in both kinds of strip, and which clicks reach the list's
 * `onChange`.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { provokedWarnings } from '../../../test-setup.ts'
import { TabList } from './tab-list.tsx'
import { Tab } from './tab.tsx'

afterEach(cleanup)

test('a tablist speaks of panels, a navigation strip of where the author is', () => {
  // The same two tabs serve both patterns; without a role the list falls back to navigation.
  const tabs = (role?: 'tablist') => (
    <TabList value="a" onChange={vi.fn()} role={role} aria-label="Views">
      <Tab value="a" label="Write" panelId="panel-a" href="#write" />
      <Tab value="b" label="Read" />
    </TabList>
  )
  const { rerender } = render(tabs('tablist'))
  const [write, read] = screen.getAllByRole('tab')
  expect([write?.getAttribute('aria-selected'), write?.getAttribute('aria-controls')]).toEqual([
    'true',
    'panel-a',
  ])
  expect([read?.getAttribute('aria-selected'), read?.hasAttribute('aria-controls')]).toEqual(['false', false])
  rerender(tabs())
  expect(screen.getByRole('link', { name: 'Write' }).getAttribute('aria-current')).toBe('true')
  expect(screen.getByRole('button', { name: 'Read' }).hasAttribute('aria-current')).toBe(false)
  // One for the `href` of Write and one for the missing panel of Read in the tablist, then one for
  // the `panelId` of Write in the navigation strip.
  expect(provokedWarnings()).toHaveLength(3)
})

test('a disabled tab cannot be chosen, and a handler can hold the choice back', () => {
  const onChange = vi.fn()
  render(
    <TabList value="" onChange={onChange} aria-label="Views">
      <Tab value="a" label="Closed" href="#closed" aria-disabled="true" />
      <Tab value="b" label="Held" onClick={(event) => event.preventDefault()} />
      <Tab value="c" label="Open" />
    </TabList>,
  )
  expect(screen.getByRole('link', { name: 'Closed' }).hasAttribute('href')).toBe(false)
  // The empty value chooses no tab, so the first one is the Tab stop, even though it is disabled.
  expect(screen.getByRole('link', { name: 'Closed' }).tabIndex).toBe(0)
  // Each label is drawn twice; the selector passes over the hidden copy, which would make the
  // match ambiguous.
  for (const name of ['Closed', 'Held', 'Open'])
    fireEvent.click(screen.getByText(name, { selector: ':not([aria-hidden])' }))
  expect(onChange.mock.calls).toEqual([['c']])
})
