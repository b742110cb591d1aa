/*
 * Drives the combobox hook by key presses alone and checks where the highlight lands, which
 * callbacks run and whether the browser's own handling of the key is stopped. The setup renders
 * the hook over one fixed list, places the highlight, and hands back a press function together
 * with the spies. Each case calls the setup anew, so neither highlight nor call counts carry over.
 */
import { act, renderHook } from '@testing-library/react'
import type { KeyboardEvent } from 'react'
import { expect, test, vi } from 'vitest'
import { getSelectableOptions } from '../options/options.ts'
import { useCombobox, type ComboboxOptions } from './use-combobox.ts'

/**
 * Disabled options keep their place in the list: b is index 1 and d is index 3, which are the two
 * that arrow keys may land on.
 */
const ITEMS = getSelectableOptions([
  { value: 'a', disabled: true },
  { value: 'b' },
  { value: 'c', disabled: true },
  { value: 'd' },
])

function setUp(options: Partial<ComboboxOptions> = {}, highlighted = -1) {
  const calls = { onSelect: vi.fn(), onClose: vi.fn(), onClear: vi.fn(), onSearchSeed: vi.fn() }
  const { result } = renderHook(() =>
    useCombobox({
      selectableItems: ITEMS,
      isOpen: false,
      onOpen: () => true,
      listboxId: 'list',
      ...calls,
      ...options,
    }),
  )
  // Set in its own act, so that the hook has rendered with this highlight before a key is pressed.
  // The default of -1 means nothing is highlighted.
  act(() => result.current.setHighlightedIndex(highlighted))
  const press = (key: string) => {
    const preventDefault = vi.fn()
    act(() => result.current.onKeyDown({ key, preventDefault } as unknown as KeyboardEvent))
    return { highlighted: result.current.highlightedIndex, isPrevented: preventDefault.mock.calls.length > 0 }
  }
  return { press, ...calls }
}

// From 2, which is disabled, ArrowDown leads to 1 just as it does from -1, and not on to 3. At
// either end the highlight stays put instead of wrapping round.
test.each([
  ['ArrowDown', -1, 1],
  ['ArrowDown', 1, 3],
  ['ArrowDown', 3, 3],
  ['ArrowDown', 2, 1],
  ['ArrowUp', -1, 1],
  ['ArrowUp', 3, 1],
  ['ArrowUp', 1, 1],
  ['Home', 3, 1],
  ['PageDown', 1, 3],
])('%s in an open list leads from %i to %i, past what is disabled', (key, from, to) => {
  expect(setUp({ isOpen: true }, from).press(key)).toEqual({ highlighted: to, isPrevented: true })
})

// Without a value the first index is 0, though that option is disabled; with value d it is 3. When
// onOpen answers false nothing is highlighted, yet the key is still prevented.
test.each([
  ['ArrowDown', {}, 0],
  ['ArrowUp', {}, 3],
  ['Enter', { value: 'd' }, 3],
  [' ', {}, 0],
  ['Enter', { value: 'd', hasSearch: true }, -1],
  ['ArrowDown', { onOpen: () => false }, -1],
] as const)('%s on a closed list with %o opens it on %i', (key, options, highlighted) => {
  expect(setUp(options).press(key)).toEqual({ highlighted, isPrevented: true })
})

test('Enter chooses what is highlighted, unless that is nothing or disabled', () => {
  // Index 2 is the disabled c, so neither onSelect nor onClose may run for it. The length of the
  // expected list doubles as the expected number of closings.
  for (const [highlighted, chosen] of [
    [3, ['d']],
    [2, []],
    [-1, []],
  ] as const) {
    const { press, onSelect, onClose } = setUp({ isOpen: true }, highlighted)
    press('Enter')
    expect(onSelect.mock.calls.flat()).toEqual(chosen)
    expect(onClose).toHaveBeenCalledTimes(chosen.length)
  }
})

test.each([
  [{ value: 'b' }, 1],
  [{ value: null }, 0],
  [{ value: 'b', hasSearch: true }, 0],
  [{ value: 'b', isOpen: true }, 0],
  [{ value: 'b', isDisabled: true }, 0],
])('Backspace with %o clears %i times', (options, times) => {
  const { press, onClear } = setUp(options)
  press('Backspace')
  expect(onClear).toHaveBeenCalledTimes(times)
})

test.each([
  ['x', 1],
  [' ', 0],
])('with a search field %j is handed to it %i times, and never chooses', (key, times) => {
  const { press, onSearchSeed, onSelect } = setUp({ isOpen: true, hasSearch: true }, 1)
  expect(press(key).isPrevented).toBe(false)
  expect(onSearchSeed).toHaveBeenCalledTimes(times)
  expect(onSelect).not.toHaveBeenCalled()
})
