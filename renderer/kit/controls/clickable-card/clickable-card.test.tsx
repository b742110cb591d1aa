/*
 * Checks that a click reaches the owner of a card exactly once, whether it lands on the card or on
 * its hidden button or link, and that a control inside the card keeps its clicks to itself. A
 * disabled link card must do nothing at all.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { Button } from '../../button/button.tsx'
import { ClickableCard } from './clickable-card.tsx'

afterEach(cleanup)

const inner = vi.fn()
function renderCard(props: { href?: string; isDisabled?: boolean }) {
  // Prevents the default so that a click on the link does not go on to navigate.
  const onClick = vi.fn((event: { preventDefault: () => void }) => event.preventDefault())
  render(
    <ClickableCard label="Open the novel" onClick={onClick} data-testid="card" {...props}>
      Tide
      <Button label="Details" onClick={inner} />
    </ClickableCard>,
  )
  return onClick
}

test.each([
  ['button', {}],
  ['link', { href: '/novel' }],
] as const)('as a %s it acts once, from anywhere on it and from its own control', (role, props) => {
  const onClick = renderCard(props)
  fireEvent.click(screen.getByTestId('card'))
  expect(onClick).toHaveBeenCalledTimes(1)
  fireEvent.click(screen.getByRole(role, { name: 'Open the novel' }))
  expect(onClick).toHaveBeenCalledTimes(2)
  fireEvent.click(screen.getByRole('button', { name: 'Details' }))
  expect([onClick.mock.calls.length, inner.mock.calls.length]).toEqual([2, 1])
  // The spy is shared by the whole module, so its count would carry over into the next case.
  inner.mockClear()
})

test('a disabled link card is out of the Tab order and ignores clicks', () => {
  const onClick = renderCard({ href: '/novel', isDisabled: true })
  const link = screen.getByRole('link')
  fireEvent.click(screen.getByTestId('card'))
  // fireEvent answers false when the default was prevented, which here means that the link is not
  // followed.
  expect(fireEvent.click(link)).toBe(false)
  expect(link.tabIndex).toBe(-1)
  expect(onClick).not.toHaveBeenCalled()
})
