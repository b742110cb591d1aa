/*
 * Mounts the plugin in a bare Lexical editor over a mocked bridge and checks two moments at which
 * work could be lost. Early keys typed before the chapter opens must block the flush that precedes
 * an update, and a `pagehide` must store the caret's paragraph at once.
 */
import { LexicalComposer } from '@lexical/react/LexicalComposer'
import { EditorRefPlugin } from '@lexical/react/LexicalEditorRefPlugin'
import { render } from '@testing-library/react'
import { $createParagraphNode, $getRoot, type LexicalEditor } from 'lexical'
import { expect, test, vi } from 'vitest'
import { flushEditorsForUpdate } from '../../../../shell/index.ts'
import { PlacePlugin } from './place-plugin.tsx'

const api = vi.hoisted(() => ({ updateProjectOpenState: vi.fn(async () => {}) }))
vi.mock('../../../../shell/quill-vane.ts', () => ({ quillVane: api }))

function openChapter(): LexicalEditor {
  // Not editable is how a chapter waits for its text: the plugin takes the change to editable as
  // the opening, and keeps no place before it.
  const config = { namespace: 'prose', editable: false, onError: () => {} }
  const editor: { current: LexicalEditor | null } = { current: null }
  render(
    <LexicalComposer initialConfig={config}>
      <EditorRefPlugin editorRef={editor} />
      <PlacePlugin projectId="novel" chapterId="chapter" />
    </LexicalComposer>,
  )
  return editor.current!
}

test('no window closes over words that wait for their chapter', async () => {
  openChapter()
  await expect(flushEditorsForUpdate()).resolves.toBeUndefined()
  document.querySelector('textarea')!.value = 'It rained.'
  await expect(flushEditorsForUpdate()).rejects.toThrow('EDITOR_SAVE_FAILED')
})

test('a page that reloads in the middle of typing leaves the caret in its paragraph', () => {
  const editor = openChapter()
  editor.setEditable(true)
  // The chapter opens at its start.
  editor.update(() => void $getRoot().append($createParagraphNode()), {
    discrete: true,
  })
  editor.update(() => void $getRoot().selectEnd(), { discrete: true })
  // Nothing waits out the second of rest here. The handler reaches the bridge before its first
  // pause, so the call can be checked right after the event.
  window.dispatchEvent(new Event('pagehide'))
  expect(api.updateProjectOpenState).toHaveBeenCalledWith({
    projectId: 'novel',
    lastCursorPosition: expect.objectContaining({ chapterId: 'chapter', paragraphIndex: 1 }),
  })
})
