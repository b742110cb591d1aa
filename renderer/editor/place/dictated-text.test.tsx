/*
 * Runs a real editor beside another editable element and dictates into it twice: once while the
 * focus is in the other element, and once from a cleanup while the whole tree is being unmounted.
 * Focus and the browser's selection have to stay outside the prose the first time.
 */
import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { act, render } from '@testing-library/react'
import { useEffect, useLayoutEffect } from 'react'
import { expect, test } from 'vitest'
import { ChapterEditorRoot } from '../prose/editor-root.tsx'
import { ChapterEditorSurface } from '../prose/editor-surface.tsx'
import { type ChapterEditorHandle, SelectionReplacePlugin } from './editor-handle.tsx'

function Open() {
  const [editor] = useLexicalComposerContext()
  useEffect(() => editor.setEditable(true), [editor])
  return null
}

test('dictated words reach the chapter while its author writes elsewhere, and when they leave it', () => {
  const editorRef: { current: ChapterEditorHandle | null } = { current: null }
  /** Says the rest when it goes. */
  function Dictation() {
    // React runs layout cleanups before those of `useEffect`, so the plugin has not yet emptied
    // `editorRef` when this one reads it.
    useLayoutEffect(() => () => editorRef.current?.insertDictatedText('It took'), [])
    return null
  }
  const { container, unmount } = render(
    <>
      <Dictation />
      <ChapterEditorRoot namespace="chapter" editorState={null}>
        <ChapterEditorSurface fontFamily="system-ui" fontSize="16" label="Prose" />
        <Open />
        <SelectionReplacePlugin editorRef={editorRef} chapterId="one" />
      </ChapterEditorRoot>
      <div contentEditable suppressContentEditableWarning tabIndex={0} data-message="" />
    </>,
  )
  const message = container.querySelector<HTMLElement>('[data-message]')!
  message.focus()
  // Kept in a variable because the plugin sets the ref to null on unmount, while the text is still
  // read afterwards.
  const handle = editorRef.current!
  act(() => handle.insertDictatedText('The tide came.'))
  expect(handle.getPlainText()).toBe('The tide came.')
  expect(document.activeElement).toBe(message)
  expect(getSelection()?.anchorNode?.textContent ?? '').not.toContain('tide')

  unmount()
  expect(handle.getPlainText()).toBe('The tide came. It took')
})
