/*
 * Plays a press, a release and a late selection against `useOfferedPassage`, once on the prose and
 * once on a button, and checks whether the words are offered.
 */
import { act, cleanup, fireEvent, renderHook } from '@testing-library/react'
import type { LexicalEditor } from 'lexical'
import { afterEach, expect, test, vi } from 'vitest'
import type { ProsePassage } from '../place/prose-selection.ts'
import { createValueStore } from '../workspace/value-store.ts'
import { useOfferedPassage } from './use-offered-passage.ts'

afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

test.each([
  ['the author selects with the mouse', 'p', 'rain'],
  ['a button selects, as the one that ends a search does,', 'button', undefined],
])('words that %s are offered, or not', (_how, pressed, offered) => {
  vi.useFakeTimers()
  document.body.innerHTML = '<div tabindex="0"><p></p></div><button></button>'
  const root = document.querySelector('div')!
  // The hook asks the editor for no more than its root and whether it is editable.
  const editor = { getRootElement: () => root, isEditable: () => true } as unknown as LexicalEditor
  const selection = createValueStore<ProsePassage | undefined>(undefined)
  const { result } = renderHook(() => useOfferedPassage(editor, selection))
  const target = document.querySelector(pressed)!
  fireEvent.pointerDown(target)
  fireEvent.pointerUp(target)
  // Focus is in the prose in both cases, so the pressed element alone decides.
  root.focus()
  act(() => {
    // Reported after the release, which must still count as let go.
    selection.set({ text: 'rain', place: { line: 0, start: 0, end: 4 } })
    vi.runAllTimers()
  })
  expect(result.current.offered?.text).toBe(offered)
})
