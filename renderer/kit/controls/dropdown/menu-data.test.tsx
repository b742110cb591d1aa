/*
 * Checks how menu data and widths turn into what is drawn, and what a click on an entry sets off.
 * The entries are mostly rendered without a popover around them, so the tests see them directly;
 * where closing matters, a context with a mock closeMenu takes the place of the open menu. The
 * document is cleared after each test, since the queries search all of it.
 */
import { cleanup, render, screen, within } from '@testing-library/react'
import { createRef } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { DropdownMenuRadioItem } from '../menu/dropdown-menu-radio.tsx'
import { DropdownMenuContext } from '../menu/menu-context.ts'
import type { MenuItemData } from '../menu/menu-items.ts'
import { DropdownMenu } from './dropdown-menu.tsx'
import { renderDropdownItems } from './render-dropdown-items.tsx'
import { resolveMenuWidth } from './resolve-menu-width.ts'

afterEach(cleanup)

// A length becomes a lower bound capped by the maximum, and a bare number counts as pixels. A
// sizing keyword is recognised whatever its case and outer spaces, but is passed on in the case it
// was written in.
test.each([
  [240, { minWidth: 'min(240px, 90vw)' }],
  ['18rem', { minWidth: 'min(18rem, 90vw)' }],
  [' Max-Content ', { inlineSize: 'Max-Content' }],
  ['fit-content(20rem)', { inlineSize: 'fit-content(20rem)' }],
])('a menu of the width %j gets %o', (width, style) => {
  expect(resolveMenuWidth(width, '90vw')).toEqual(style)
})

test('data becomes groups, separators, submenus and entries', () => {
  // The cast gets past the types to imitate data with a type the renderer does not know. It must
  // be skipped without an error, so its label is missing from the entries below.
  const unknown = { type: 'from a later version', label: 'Never seen' } as unknown as MenuItemData
  render(
    renderDropdownItems([
      { type: 'section', title: 'Write', items: [{ label: 'Go on' }] },
      { type: 'section', items: [{ label: 'Unnamed' }] },
      { type: 'divider' },
      { label: 'Move to', items: [{ label: 'First volume' }] },
      { label: 'Nowhere to move', items: [] },
      { label: 'Earlier versions', endContent: 0 },
      unknown,
    ]),
  )
  const groups = screen
    .getAllByRole('group')
    .map((group) => [group.getAttribute('aria-label'), group.textContent])
  // The heading is hidden from assistive technology but still part of textContent, hence "WriteGo
  // on". A section without a title has no aria-label at all.
  expect(groups).toEqual([
    ['Write', 'WriteGo on'],
    [null, 'Unnamed'],
  ])
  expect(screen.getAllByRole('separator')).toHaveLength(1)
  const entries = screen
    .getAllByRole('menuitem')
    .map((entry) => [entry.textContent, entry.getAttribute('aria-haspopup')])
  // An empty list of items makes a plain entry, not a submenu. The endContent of 0 is drawn
  // although it is falsy. "First volume" is absent because its submenu is closed.
  expect(entries).toEqual([
    ['Go on', null],
    ['Unnamed', null],
    ['Move to', 'menu'],
    ['Nowhere to move', null],
    ['Earlier versions0', null],
  ])
})

test('an entry runs its action and closes the menu; some stay, disabled ones do neither', () => {
  const closeMenu = vi.fn()
  const onClick = vi.fn()
  render(
    <DropdownMenuContext value={{ closeMenu }}>
      {renderDropdownItems([
        { label: 'Closes', onClick },
        { label: 'Stays', onClick, hasCloseOnSelect: false },
        { label: 'Disabled', onClick, isDisabled: true, description: 'Choose a platform first' },
      ])}
    </DropdownMenuContext>,
  )
  // The counts are running totals read straight after each click: the first entry raises both, the
  // second only the action, the third neither.
  const calls = screen.getAllByRole('menuitem').map((entry) => {
    entry.click()
    return [onClick.mock.calls.length, closeMenu.mock.calls.length]
  })
  expect(calls).toEqual([
    [1, 1],
    [2, 1],
    [2, 1],
  ])
  const disabled = screen.getByRole('menuitem', { name: /Disabled/ })
  // Without a tabindex the entry cannot take focus, yet its description stays readable.
  expect(disabled.hasAttribute('tabindex')).toBe(false)
  expect(within(disabled).getByText('Choose a platform first')).toBeTruthy()
})

test('the page that gives a trigger can hold it', () => {
  const ref = createRef<HTMLElement>()
  render(<DropdownMenu button={{ label: 'More', ref }} items={[{ label: 'Rename' }]} />)
  expect(ref.current).toBe(screen.getByRole('button', { name: 'More' }))
})

test('a choice without its group says so', () => {
  // React also logs an error thrown while rendering; the mock keeps the expected one out of the
  // output.
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  expect(() => render(<DropdownMenuRadioItem value="quick" label="Quick" />)).toThrow(
    'DropdownMenuRadioItem must be used within a DropdownMenuRadioGroup',
  )
})
