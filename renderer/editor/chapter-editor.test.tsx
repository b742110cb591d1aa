/*
 * Mounts the whole chapter editor over a mocked main process and checks what its author sees when
 * the chapter is deleted or an update arrives that cannot be shown. Connecting registers the
 * editor's listeners, which the mock stores in `pushes`; a test then plays the main process by
 * calling `close` or `write`. Each test therefore waits until the chapter is open before it pushes
 * anything.
 */
import { render, screen, waitFor } from '@testing-library/react'
import { createRef } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import * as Y from 'yjs'
import { bodyOf, insertNodes, paragraphOf } from '../../shared/document/index.ts'
import { useAppStore } from '../shell/index.ts'
import { ChapterEditor } from './chapter-editor.tsx'
import type { ChapterEditorHandle } from './place/editor-handle.tsx'

/**
 * Vitest lifts `vi.mock` above the imports, so what its factory uses must be hoisted too.
 */
const pushes = vi.hoisted(() => ({
  close: undefined as (() => void) | undefined,
  write: undefined as ((updateBytes: Uint8Array) => void) | undefined,
  isDeleted: false,
}))
vi.mock('../shell/quill-vane.ts', () => ({
  quillVane: {
    connectChapterYjs: async () => {
      if (pushes.isDeleted) throw new Error('It is deleted.')
      const doc = new Y.Doc()
      insertNodes(bodyOf(doc), 0, [paragraphOf('Rain.')])
      return { connectionToken: 'token', stateUpdate: Y.encodeStateAsUpdate(doc) }
    },
    // This code ends staging without a retry delay and makes the outbox ask for a new connection
    // at once.
    stageChapterYjsUpdate: () =>
      Promise.reject(Object.assign(new Error('It has ended.'), { code: 'CHAPTER_CONNECTION_STALE' })),
    // The same id comes back, so a failed run does not abandon the chapter by itself; only `close`
    // does.
    getChapter: async () => ({ id: 'lamp' }),
    disconnectChapterYjs: async () => {},
    onChapterYjsDocEvent: (listener: (event: { chapterId: string; updateBytes: Uint8Array }) => void) => {
      pushes.write = (updateBytes) => listener({ chapterId: 'lamp', updateBytes })
      return () => {}
    },
    onChapterYjsDocClosed: (listener: (event: { chapterId: string }) => void) => {
      pushes.close = () => listener({ chapterId: 'lamp' })
      return () => {}
    },
  },
}))

test('a chapter that was deleted while it was open is no longer told of once its author has left it', async () => {
  const closed = () => useAppStore.getState().remoteChapterClosure?.chapterId
  const editor = render(<ChapterEditor chapterId="lamp" manuscriptLanguage="en-US" />)
  await waitFor(() => expect(editor.container.textContent).toContain('Rain.'))
  pushes.close!()
  expect(closed()).toBe('lamp')
  editor.unmount()
  expect(closed()).toBeUndefined()
})

test('whoever types while their chapter is deleted can read what they wrote, and hears of nothing to open again', async () => {
  const editorRef = createRef<ChapterEditorHandle>()
  const { container } = render(
    <ChapterEditor chapterId="lamp" manuscriptLanguage="en-US" editorRef={editorRef} />,
  )
  await waitFor(() => expect(container.textContent).toContain('Rain.'))
  // Set after the first connection: typing leads to a stale stage, the reconnect throws, and the
  // button appears.
  pushes.isDeleted = true
  // Reset even if an assertion fails, or the next test could not connect.
  onTestFinished(() => void (pushes.isDeleted = false))
  editorRef.current!.insertTextAtCursor('Wren')
  await screen.findByRole('button', { name: '重新打开' })
  pushes.close!()
  await waitFor(() => expect(screen.queryByRole('button', { name: '重新打开' })).toBeNull())
  // Deletion leaves the editor's key unchanged, so it is not remounted and its text stays.
  expect(container.textContent).toContain('Wren')
})

test('an editor that cannot show what comes closes, so that nobody writes where nothing is saved', async () => {
  const { container } = render(<ChapterEditor chapterId="lamp" manuscriptLanguage="en-US" />)
  const isEditable = () => container.querySelector('[data-chapter-prose]')?.getAttribute('contenteditable')
  // Until it is connected, a pushed update would be held back and merged with the opening state.
  await waitFor(() => expect(isEditable()).toBe('true'))
  const newer = new Y.Doc()
  const verse = new Y.XmlText()
  verse.setAttribute('__type', 'verse')
  bodyOf(newer).insertEmbed(0, verse)
  pushes.write!(Y.encodeStateAsUpdate(newer))
  await waitFor(() => expect(isEditable()).toBe('false'))
  await screen.findByRole('button', { name: '重新打开' })
})
