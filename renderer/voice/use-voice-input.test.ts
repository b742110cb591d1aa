/*
 * Checks when dictated words are written down, when the capture stops and who gets the microphone.
 * The mocked bridge keeps the hook's listeners in sets, and `say` and `hear` push phases and
 * transcripts through them. Each test begins with `dictate`, which renders the hook, starts it and
 * reports `listening`, the one phase in which partial words are shown. What the hook hands over
 * lands in `written`.
 */
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { VoiceState } from '../../shared/voice/voice-state.ts'
import { registerEditorSave, useSaveBeforeClosing } from '../shell/index.ts'
import { hush } from './hush.ts'
import { useVoiceInput } from './use-voice-input.ts'

type Transcript = { text: string; final: boolean }
type Prepare = (push: { requestId: string; phase: 'prepare' }) => void

/**
 * `vi.mock` is lifted above the imports, so its factory can only use what `vi.hoisted` has made
 * before it.
 */
const main = vi.hoisted(() => ({
  say: new Set<(state: VoiceState) => void>(),
  hear: new Set<(transcript: Transcript) => void>(),
  prepare: (() => {}) as Prepare,
  ready: vi.fn(async (_answer: object) => {}),
  start: vi.fn(async (_language: string) => {}),
  stop: vi.fn(async () => {}),
}))
const listenTo =
  <Listener>(listeners: Set<Listener>) =>
  (listener: Listener) => {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  }
vi.mock('../shell/quill-vane.ts', () => ({
  quillVane: {
    voice: {
      start: (language: string) => main.start(language),
      stop: () => main.stop(),
      // `listenTo` is looked up when the hook subscribes: while the factory runs, that constant
      // has no value yet.
      onState: (listener: (state: VoiceState) => void) => listenTo(main.say)(listener),
      onTranscript: (listener: (transcript: Transcript) => void) => listenTo(main.hear)(listener),
      onLevel: () => () => {},
    },
    updateEditorsReady: (answer: object) => main.ready(answer),
    onUpdatePrepareEditors: (listener: Prepare) => ((main.prepare = listener), () => {}),
  },
}))
const say = (state: VoiceState) => act(() => main.say.forEach((listener) => listener(state)))
const hear = (text: string, final = false) =>
  act(() => main.hear.forEach((listener) => listener({ text, final })))

const written: string[] = []
beforeEach(() => {
  written.length = 0
  vi.clearAllMocks()
})
// The owner of the microphone is kept by the module, not by the hook. Unmounting gives it back;
// otherwise `start` in the next test would return at once.
afterEach(cleanup)

async function dictate() {
  const dictation = renderHook(() => useVoiceInput('en-US', (text) => written.push(text)))
  await act(() => dictation.result.current.start())
  say({ phase: 'listening' })
  return dictation
}

// The finished sentence empties what is pending, so the end adds 'It took' alone and does not
// repeat 'The tide came.'
test.each([
  ['its text is left', (leave: () => void) => leave()],
  ['the program that listens has died', () => say({ phase: 'error', reason: 'crashed' })],
])('a sentence that is not over is kept as far as it was shown when %s', async (_, end) => {
  const { unmount } = await dictate()
  hear('The tide came.', true)
  hear('It took')
  end(unmount)
  expect(written).toEqual(['The tide came.', 'It took'])
})

test.each([
  ['another', () => new BroadcastChannel('quillVane_hush').postMessage(null)],
  ['its own', hush],
])('it ends when %s window begins to read aloud', async (_, begin) => {
  await dictate()
  // `start` calls `hush` itself, but before it owns the microphone, so that call must not have
  // stopped it.
  expect(main.stop).not.toHaveBeenCalled()
  begin()
  // A broadcast arrives later, hence the polling. It stops once, as a channel does not hear its
  // own messages.
  await expect.poll(() => main.stop).toHaveBeenCalledTimes(1)
})

test.each([
  ['is waited for', 20, 'It took the boats.'],
  ['that does not come is saved as far as it was shown', 1500, 'It took'],
])('before a window closes, a last sentence %s', async (_, ms, last) => {
  await dictate()
  renderHook(() => useSaveBeforeClosing())
  const saved: string[] = []
  const forget = registerEditorSave(async () => void saved.push(...written))
  // The hook waits 1000 ms for the last words. After 20 ms the whole sentence is in time; at 1500
  // ms 'It took' has already been saved.
  main.stop.mockImplementationOnce(async () => {
    await new Promise((resolve) => setTimeout(resolve, ms))
    for (const listener of main.hear) listener({ text: 'It took the boats.', final: true })
  })
  hear('It took')
  main.prepare({ requestId: 'close', phase: 'prepare' })
  await expect.poll(() => main.ready.mock.calls).toEqual([[{ requestId: 'close', saved: true }]])
  forget()
  expect(saved).toEqual([last])
  // The window may stay after all, and hear the rest.
  await main.stop.mock.results[0]?.value
  // By now the late sentence has arrived as well. It must not be written after its own beginning.
  expect(written).toEqual([last])
})

test('whoever leaves before the microphone is free does not get it', async () => {
  const { result, unmount } = await dictate()
  let free = () => {}
  main.stop.mockImplementationOnce(() => new Promise<void>((resolve) => (free = resolve)))
  // The order matters: `start` waits for the running stop, the hook unmounts, and only then is the
  // microphone free. The one call that is counted comes from `dictate`.
  await act(async () => {
    void result.current.stop()
    const starting = result.current.start()
    unmount()
    free()
    await starting
  })
  expect(main.start).toHaveBeenCalledTimes(1)
})
