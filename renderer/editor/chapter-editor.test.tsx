import { render, screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { bodyOf, insertNodes, paragraphOf } from '../../shared/document/index.ts'
import { useAppStore } from '../shell/index.ts'
import { ChapterEditor } from './chapter-editor.tsx'

const pushes = vi.hoisted(() => ({
  close: undefined as (() => void) | undefined,
  write: undefined as ((updateBytes: Uint8Array) => void) | undefined,
}))
vi.mock('../shell/quill-vane.ts', () => ({
  quillVane: {
    connectChapterYjs: async () => {
      const doc = new Y.Doc()
      insertNodes(bodyOf(doc), 0, [paragraphOf('Rain.')])
      return { connectionToken: 'token', stateUpdate: Y.encodeStateAsUpdate(doc) }
    },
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

test('an editor that cannot show what comes closes, so that nobody writes where nothing is saved', async () => {
  const { container } = render(<ChapterEditor chapterId="lamp" manuscriptLanguage="en-US" />)
  const isEditable = () => container.querySelector('[data-chapter-prose]')?.getAttribute('contenteditable')
  await waitFor(() => expect(isEditable()).toBe('true'))
  const newer = new Y.Doc()
  const verse = new Y.XmlText()
  verse.setAttribute('__type', 'verse')
  bodyOf(newer).insertEmbed(0, verse)
  pushes.write!(Y.encodeStateAsUpdate(newer))
  await waitFor(() => expect(isEditable()).toBe('false'))
  await screen.findByRole('button', { name: '重新打开' })
})
