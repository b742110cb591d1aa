/*
 * Checks how presses, links and accessible names behave in rendered tokens and badges, finding
 * elements by role and name as assistive technology would.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { Badge } from './badge.tsx'
import { Token } from './token.tsx'

// `screen` searches the whole document, so a tree left by an earlier test could answer the queries
// of the next.
afterEach(cleanup)

// "Lin" calls `onClick` once, "More" calls neither handler, the cross calls `onRemove`, and the
// plain "12" reaches `onClick` through the token: 2 and 1.
test('a press on a button inside a token is that button’s, and anything else the token’s', () => {
  const onClick = vi.fn()
  const onRemove = vi.fn()
  const token = (isDisabled = false) => (
    <Token
      label="Lin"
      onClick={onClick}
      onRemove={onRemove}
      isDisabled={isDisabled}
      endContent={
        <>
          <i>12</i>
          <button>More</button>
        </>
      }
    />
  )
  const { rerender } = render(token())
  const press = () => {
    for (const name of ['Lin', 'More', 'Remove Lin']) fireEvent.click(screen.getByRole('button', { name }))
    fireEvent.click(screen.getByText('12'))
  }
  press()
  expect([onClick.mock.calls.length, onRemove.mock.calls.length]).toEqual([2, 1])
  // The mocks keep counting, so unchanged totals mean that the second round called nothing.
  rerender(token(true))
  press()
  expect([onClick.mock.calls.length, onRemove.mock.calls.length]).toEqual([2, 1])
})

// `getByRole` throws when two elements match, which is what proves there is a single link.
test('a link with a cross stays one link, and a disabled one leads nowhere', () => {
  const { rerender } = render(<Token label="Outline" href="#outline" onRemove={vi.fn()} />)
  expect(screen.getByRole('link', { name: 'Outline' }).getAttribute('href')).toBe('#outline')
  rerender(<Token label="Outline" href="#outline" isDisabled />)
  expect(screen.getByRole('link', { name: 'Outline' }).hasAttribute('href')).toBe(false)
})

test('a count can be heard as what it counts', () => {
  render(<Badge label={3} aria-label="3 open questions" />)
  expect(screen.getByRole('img', { name: '3 open questions' }).textContent).toBe('3')
})

test.each([
  { label: 0, title: '0' },
  { label: 'New', title: 'New' },
  { label: '', title: null },
  { label: <b>New</b>, title: null },
])('a badge has the title $title', ({ label, title }) => {
  const { container } = render(<Badge label={label} />)
  expect(container.firstElementChild?.getAttribute('title')).toBe(title)
})
