import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import type { ChapterEditorHandle } from '../../../../editor/index.ts'
import { ReadAloud } from './read-aloud.tsx'

vi.mock('../../../../shell/quill-vane.ts', () => ({ quillVane: { tts: {} } }))

test('a voice that fails in the middle of a sentence says so', async () => {
  const said: EventTarget[] = []
  const voice = { name: 'Thai', lang: 'th', voiceURI: 'thai', localService: true }
  const speak = (utterance: EventTarget) => said.push(utterance)
  vi.stubGlobal('speechSynthesis', { getVoices: () => [voice], speak, cancel: () => {} })
  vi.stubGlobal('SpeechSynthesisUtterance', class extends EventTarget {})
  const getReadingText = () => ({ paragraphs: ['น้ำขึ้น'], selectionText: '', caretParagraphIndex: 0 })
  const editorRef = { current: { getReadingText } as unknown as ChapterEditorHandle }
  render(<ReadAloud language="th-TH" editorRef={editorRef} />)
  fireEvent.click(screen.getByRole('button'))
  await vi.waitFor(() => expect(said).toHaveLength(1))
  expect(screen.queryByRole('dialog')).toBeNull()
  act(() => void said[0]!.dispatchEvent(new Event('error')))
  expect(await screen.findByRole('dialog')).toBeTruthy()
})
