/*
 * Checks the typeahead, the caret rule and the rendered chords of this folder. The typeahead runs
 * through a small harness that feeds each match back as the highlighted index, as a real list
 * would, so one string of keys yields a list of positions.
 */
import { cleanup, render, renderHook, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ComponentLocaleProvider } from '../messages/index.ts'
import { Kbd } from './kbd.tsx'
import { isPrintableCharacter, shouldDeferToCaret } from './keys.ts'
import { useTypeahead, type TypeaheadOptions } from './use-typeahead.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  // Unmounting comes first, so the typeahead's cleanup clears its timer on the fake clock that
  // made it.
  cleanup()
  vi.useRealTimers()
})

const key = (name: string, held: { ctrlKey?: boolean; metaKey?: boolean } = {}) => ({
  key: name,
  ctrlKey: false,
  metaKey: false,
  ...held,
})

/**
 * The blanks before "Bea" exercise trimming, and the `undefined` item checks that a missing label
 * is skipped but still keeps its index.
 */
const LABELS = ['Ada', '  Bea', 'Ben', undefined, 'New moon', 'Brida']

function renderTypeahead(start: number, isDisabled?: TypeaheadOptions['isDisabled']) {
  // Without this feedback a repeated letter would start from the same place and find the same item
  // again.
  let current = start
  const { result } = renderHook(() =>
    useTypeahead({
      getItemLabels: () => LABELS,
      getCurrentIndex: () => current,
      onMatch: (index) => {
        current = index
      },
      isDisabled,
    }),
  )
  return {
    /** Types the keys and answers where the highlight went after each. */
    type: (keys: string) =>
      Array.from(keys, (name) => {
        const isTaken = result.current.onKeyDown(key(name))
        // A key that is taken but matches nothing answers the old index.
        return isTaken ? current : 'not taken'
      }),
    onKeyDown: result.current.onKeyDown,
  }
}

test('one letter walks through its items, several find one, and a pause begins anew', () => {
  const { type } = renderTypeahead(1)
  // From 1 the search starts at 2 and finds Ben, then Brida at 5, then wraps round to Bea at 1.
  expect(type('bbb')).toEqual([2, 5, 1])
  // The buffer is now "br", and a longer query starts at the current item itself.
  expect(type('r')).toEqual([5])
  // "brx" matches nothing, so the highlight stays at 5.
  expect(type('x')).toEqual([5])
  // This is the default `resetMs`; without the pause the next query would be "brxa".
  vi.advanceTimersByTime(750)
  expect(type('a')).toEqual([0])
})

test('a space extends what was typed, and is a press otherwise', () => {
  const { type } = renderTypeahead(-1)
  expect(type(' new m')).toEqual(['not taken', 4, 4, 4, 4, 4])
})

test('chords are not typing; disabled items are passed over', () => {
  const { type, onKeyDown } = renderTypeahead(0, (index) => index === 1 || index === 2)
  // The refused chord must leave the buffer empty, so that the next "b" starts a fresh query.
  expect(onKeyDown(key('b', { ctrlKey: true }))).toBe(false)
  expect(type('b')).toEqual([5])
  expect(isPrintableCharacter(key('a', { metaKey: true }))).toBe(false)
})

// "moon" has four characters, so a caret at 4 has nowhere to go on the right. PageUp is kept only
// when text is selected.
test.each([
  ['start', 0, 0, { ArrowLeft: false, Home: false, ArrowRight: true, End: true, PageUp: false }],
  ['middle', 2, 2, { ArrowUp: true, ArrowDown: true }],
  ['end', 4, 4, { ArrowLeft: true, ArrowRight: false }],
  ['selection', 1, 3, { ArrowLeft: true, PageUp: true }],
])('the caret at the %s of a text keeps the keys that move it', (_, from, to, expected) => {
  const input = document.createElement('input')
  input.value = 'moon'
  input.setSelectionRange(from, to)
  for (const [name, isKept] of Object.entries(expected)) {
    expect([name, shouldDeferToCaret(input, name)]).toEqual([name, isKept])
  }
  expect(shouldDeferToCaret(document.createElement('button'), 'ArrowLeft')).toBe(false)
})

test('a chord is written and said as on the platform', () => {
  const platform = vi.spyOn(navigator, 'platform', 'get')
  for (const [name, spoken, caps] of [
    ['Linux x86_64', 'Control + Alt + K', ['Ctrl', 'Alt', 'K']],
    ['MacIntel', 'Command + Option + K', ['⌘', '⌥', 'K']],
  ] as const) {
    platform.mockReturnValue(name)
    // Uneven spaces and letter case are deliberate: both must read as the same chord.
    render(<Kbd keys="Mod + option+k" />)
    const chord = screen.getByRole('img', { name: spoken })
    expect([...chord.children].map((cap) => cap.textContent)).toEqual(caps)
    cleanup()
  }
})

test('a key without a name of its own is said in the language of the page', () => {
  render(
    <ComponentLocaleProvider locale="vi-VN">
      <Kbd keys="Shift+Up" />
    </ComponentLocaleProvider>,
  )
  expect(screen.getByRole('img', { name: 'Shift + Mũi tên lên' })).toBeTruthy()
})
