/*
 * Plays the main process: `main.push` sends a request to the hook, and `main.ready` records the
 * answer about whether the editors were saved.
 */
import { renderHook, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'

type Listener = (push: { requestId: string; phase: 'prepare' | 'resume' }) => void

/**
 * Hoisted because vi.mock runs before the rest of the module and its factory needs this object.
 * `push` does nothing until the hook subscribes and puts its own listener there.
 */
const main = vi.hoisted(() => ({ push: (() => {}) as Listener, ready: vi.fn(async (_answer: object) => {}) }))
vi.mock('../quill-vane.ts', () => ({
  quillVane: {
    updateEditorsReady: (answer: object) => main.ready(answer),
    onUpdatePrepareEditors: (listener: Listener) => ((main.push = listener), () => {}),
  },
}))
const { registerEditorSave } = await import('../account/editor-saves.ts')
const { useSaveBeforeClosing } = await import('./use-save-before-closing.ts')

test('a window that stays after all gives the keyboard back to where it was', async () => {
  const prose = document.body.appendChild(document.createElement('textarea'))
  renderHook(() => useSaveBeforeClosing())
  prose.focus()
  // Closing the window and ending the program may both ask.
  for (const requestId of ['close', 'quit']) main.push({ requestId, phase: 'prepare' })
  // The second request found the page already inert and so didn't replace the remembered textarea.
  // Otherwise the body would be remembered, and "resume" would not bring the focus back to the
  // text.
  expect(document.activeElement).toBe(document.body)
  await waitFor(() => expect(main.ready).toHaveBeenCalledWith({ requestId: 'quit', saved: true }))
  main.push({ requestId: 'quit', phase: 'resume' })
  expect(document.activeElement).toBe(prose)
})

test('a text that can’t be saved holds up the end of its window', async () => {
  // A rejected save must still be answered, with `saved: false`, instead of leaving the request
  // open.
  const forget = registerEditorSave(() => Promise.reject(new Error('The disk is full')))
  renderHook(() => useSaveBeforeClosing())
  main.push({ requestId: 'full', phase: 'prepare' })
  await waitFor(() => expect(main.ready).toHaveBeenCalledWith({ requestId: 'full', saved: false }))
  forget()
})

test('while the page takes no keys, a question of the program beside it does', () => {
  renderHook(() => useSaveBeforeClosing())
  main.push({ requestId: 'quit', phase: 'prepare' })
  const question = document.documentElement.appendChild(document.createElement('host-dialog'))
  const press = (place: Element) =>
    place.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }))
  // dispatchEvent returns false when the default was prevented. The question hangs on the root
  // element, outside the body, so its key keeps its default action.
  expect([press(document.body), press(question)]).toEqual([false, true])
  question.remove()
})
