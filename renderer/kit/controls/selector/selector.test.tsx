/*
 * Covers two states in which a selector must keep its value: read-only, where the trigger takes
 * focus but opens nothing, and disabled while the list is open, where a press on an option is
 * ignored until the field is enabled again.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { createRef } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { MultiSelector } from '../multi-selector/multi-selector.tsx'
import { Selector } from './selector.tsx'

afterEach(cleanup)

test.each(['one', 'several'])(
  'a read-only field for %s can be reached, and neither opened nor changed',
  (kind) => {
    const ref = createRef<HTMLButtonElement>()
    const onChange = vi.fn()
    const field = { ref, label: 'Cast', options: ['Lin', 'Ada'], onChange, isReadOnly: true }
    render(
      kind === 'one' ? (
        <Selector {...field} value="Lin" />
      ) : (
        <MultiSelector {...field} value={['Lin']} hasClear />
      ),
    )
    ref.current?.focus()
    const trigger = screen.getByRole('combobox', { name: 'Cast' })
    expect(document.activeElement).toBe(trigger)
    fireEvent.click(trigger)
    // In the single selector, "a" would match Ada by typeahead and open the list if a locked field
    // did not keep its keys from the typeahead.
    for (const key of ['Enter', 'ArrowDown', 'a', 'Backspace']) fireEvent.keyDown(trigger, { key })
    expect(trigger.getAttribute('aria-expanded')).toBe('false')
    // The second case asks for a clear button and has a value to clear, so it is being read-only
    // that keeps the button away.
    expect(screen.queryByRole('button', { name: 'Clear Cast' })).toBeNull()
    expect(onChange).not.toHaveBeenCalled()
  },
)

test('a list that is open when its field is disabled waits, and keeps the keyboard', () => {
  const onChange = vi.fn()
  const field = (isDisabled: boolean) => (
    <MultiSelector
      label="Cast"
      options={['Lin', 'Ada']}
      value={[]}
      onChange={onChange}
      isDisabled={isDisabled}
    />
  )
  const { rerender } = render(field(false))
  const trigger = screen.getByRole<HTMLButtonElement>('combobox')
  fireEvent.click(trigger)
  rerender(field(true))
  // The trigger holds the focus that drives the open list, and a button that is really disabled
  // would lose it; the frame marks it with aria-disabled instead.
  expect(trigger.disabled).toBe(false)
  // With hidden set, the option is found even if the test's DOM takes the popover for invisible.
  fireEvent.click(screen.getByRole('option', { name: 'Lin', hidden: true }))
  expect(onChange).not.toHaveBeenCalled()
  rerender(field(false))
  fireEvent.click(screen.getByRole('option', { name: 'Lin', hidden: true }))
  // Exactly one call also shows that the press made while disabled was dropped and not kept for
  // later.
  expect(onChange).toHaveBeenCalledExactlyOnceWith(['Lin'])
})
