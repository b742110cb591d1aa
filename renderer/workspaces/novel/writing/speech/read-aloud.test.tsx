/*
 * Checks that reading aloud tells the author when it fails, both in the middle of a sentence and
 * when no voice fits the language. The browser's speech service is replaced by a stub that records
 * utterances and lets a test end them.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { ChapterEditorHandle } from '../../../../editor/index.ts'
import { ReadAloud } from './read-aloud.tsx'

// An empty object is enough, because a Thai novel is read without language detection.
vi.mock('../../../../shell/quill-vane.ts', () => ({ quillVane: { tts: {} } }))

afterEach(cleanup)

function readThai(voice: { name: string; lang: string }) {
  const said: EventTarget[] = []
  const speak = (utterance: EventTarget) => said.push(utterance)
  vi.stubGlobal('speechSynthesis', {
    getVoices: () => [{ ...voice, localService: true }],
    speak,
    cancel: () => {},
  })
  // A real EventTarget, so that a test can dispatch the error a browser would send.
  vi.stubGlobal('SpeechSynthesisUtterance', class extends EventTarget {})
  const getReadingText = () => ({ paragraphs: ['น้ำขึ้น'], selectionText: '', caretParagraphIndex: 0 })
  const editorRef = { current: { getReadingText } as unknown as ChapterEditorHandle }
  render(<ReadAloud language="th-TH" editorRef={editorRef} />)
  fireEvent.click(screen.getByRole('button'))
  return said
}

test('a voice that fails in the middle of a sentence says so', async () => {
  const said = readThai({ name: 'Thai', lang: 'th' })
  await expect.poll(() => said).toHaveLength(1)
  // Without this check, a dialog that was open from the start would pass as well.
  expect(screen.queryByRole('dialog')).toBeNull()
  act(() => void said[0]!.dispatchEvent(new Event('error')))
  expect(await screen.findByRole('dialog')).toBeTruthy()
})

test('a text is read by no voice of another language, and the missing one is named', async () => {
  const said = readThai({ name: 'Daniel', lang: 'en-GB' })
  expect((await screen.findByRole('dialog')).textContent).toContain('Thai')
  expect(said).toEqual([])
})
