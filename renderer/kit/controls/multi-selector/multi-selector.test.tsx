/*
 * Checks the multi-selector at three levels: the plain functions for order, summary and choosing
 * all, the rendered control with a value that the test itself owns, and the keyboard hook by
 * itself. The clock is fake by default because typed letters are forgotten by a timer; the test
 * that awaits a React transition switches to the real one.
 */
import { act, cleanup, fireEvent, render, renderHook, screen } from '@testing-library/react'
import type { KeyboardEvent } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getOptionLines } from '../options/option-lines.ts'
import { getSelectableOptions } from '../options/options.ts'
import { MultiSelector } from './multi-selector.tsx'
import { joinLabels } from './selection-summary.tsx'
import { describeAll, selectedFirst, toggleAll } from './selection.ts'
import { useMultiCombobox, type MultiComboboxOptions } from './use-multi-combobox.ts'

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  // Unmounting comes first, so that the hook clears its typing timer while the fake clock that
  // made it is still in place.
  cleanup()
  vi.useRealTimers()
})

const options = (...values: string[]) => getSelectableOptions(values)

test('what was chosen comes first within its own run or section, and nowhere else', () => {
  const lines = getOptionLines(
    ['a', 'b', { type: 'divider' }, 'c', 'd', { type: 'section', options: ['e', 'f'] }],
    '',
    selectedFirst(new Set(['b', 'd', 'f'])),
  )
  const order = lines.map((line) => (line.kind === 'option' ? line.option.value : line.kind))
  expect(order).toEqual(['b', 'a', 'divider', 'd', 'c', 'f', 'e'])
})

test.each([
  [['a', 'b', 'c'], 'a, b, c'],
  [['a', 'b', 'c', 'd'], 'a, b, c, +1'],
])('%j reads %j', (values, text) => {
  expect(joinLabels(options(...values))).toBe(text)
})

test('choosing all leaves disabled options, and those of another search, as they are', () => {
  const rows = getSelectableOptions([
    'a',
    'b',
    { value: 'off', disabled: true },
    { value: 'on', disabled: true },
  ])
  // `a` and `b` are the enabled rows and only `a` is chosen, so `b` is added; the disabled `on`
  // and the unknown `elsewhere` pass through.
  const whole = toggleAll(rows, ['on', 'elsewhere', 'a'])
  expect(new Set(whole)).toEqual(new Set(['on', 'elsewhere', 'a', 'b']))
  expect(describeAll(rows, new Set(whole))).toEqual({ isWhole: true, state: 'checked' })
  expect(toggleAll(rows, whole)).toEqual(['on', 'elsewhere'])
})

test('what the owner refuses, or takes back, is no longer shown as chosen', async () => {
  vi.useRealTimers()
  const before = ['Lin']
  const field = (value: string[]) => (
    <MultiSelector label="Cast" value={value} options={['Lin', 'Ada']} triggerDisplay="labels" />
  )
  const { rerender } = render(field(before))
  const trigger = screen.getByRole('combobox')
  fireEvent.click(trigger)
  // The async `act` waits for the transition to end. The field has no `onChange`, so the value
  // falls back to `Lin`.
  await act(async () => void fireEvent.click(screen.getByRole('option', { name: 'Ada', hidden: true })))
  expect(trigger.textContent).toBe('Lin')
  rerender(field(['Lin', 'Ada']))
  rerender(field(before))
  expect(trigger.textContent).toBe('Lin')
})

function setUp(given: Partial<MultiComboboxOptions> = {}) {
  const calls = { onOpen: vi.fn(), onClose: vi.fn(), onToggle: vi.fn() }
  const items = getSelectableOptions([{ value: 'abacus', disabled: true }, 'apple', 'Abbey', 'beacon'])
  const { result } = renderHook(() =>
    useMultiCombobox({ selectableItems: items, isOpen: true, listboxId: 'list', ...calls, ...given }),
  )
  const type = (keys: string) => {
    for (const key of keys) {
      // Each key gets its own `act`, so the next one meets the handler of the latest render.
      act(() => result.current.onKeyDown({ key, preventDefault: vi.fn() } as unknown as KeyboardEvent))
    }
    return result.current.highlightedIndex
  }
  return { type, ...calls }
}

test('letters in quick succession find the first enabled row; after a pause they begin anew', () => {
  const { type } = setUp()
  expect(type('a')).toBe(1)
  expect(type('b')).toBe(2)
  // Exactly the pause. The letters kept are `ab`; without it the next would make `abb` and stay on
  // `Abbey` at index 2.
  vi.advanceTimersByTime(500)
  expect(type('b')).toBe(3)
})

test('a letter opens a closed list only when it finds something', () => {
  const { type, onOpen } = setUp({ isOpen: false })
  type('z')
  expect(onOpen).not.toHaveBeenCalled()
  // An unmatched letter is kept as well; without the pause `zb` would be sought and nothing found.
  vi.advanceTimersByTime(500)
  expect(type('b')).toBe(3)
  expect(onOpen).toHaveBeenCalledOnce()
})

test('the space bar toggles and the list stays open', () => {
  const { type, onToggle, onClose } = setUp()
  type('b ')
  expect(onToggle).toHaveBeenCalledExactlyOnceWith('beacon')
  expect(onClose).not.toHaveBeenCalled()
})
