import { act, render } from '@testing-library/react'
import { useLayoutEffect } from 'react'
import { expect, test } from 'vitest'
import { ChapterEditorRoot } from '../prose/editor-root.tsx'
import { ChapterEditorSurface } from '../prose/editor-surface.tsx'
import { type ChapterEditorHandle, SelectionReplacePlugin } from './editor-handle.tsx'

test('dictated words reach the chapter while its author writes elsewhere, and when they leave it', () => {
  const editorRef: { current: ChapterEditorHandle | null } = { current: null }
  /** Says the rest when it goes. */
  function Dictation() {
    useLayoutEffect(() => () => editorRef.current?.insertDictatedText('It took'), [])
    return null
  }
  const { container, unmount } = render(
    <>
      <Dictation />
      <ChapterEditorRoot namespace="chapter" editorState={null}>
        <ChapterEditorSurface fontFamily="system-ui" fontSize="16" label="Prose" />
        <SelectionReplacePlugin editorRef={editorRef} chapterId="one" />
      </ChapterEditorRoot>
      <textarea />
    </>,
  )
  const message = container.querySelector('textarea')!
  message.focus()
  const handle = editorRef.current!
  act(() => handle.insertDictatedText('The tide came.'))
  expect(handle.getPlainText()).toBe('The tide came.')
  expect(document.activeElement).toBe(message)
  expect(getSelection()?.anchorNode?.textContent ?? '').not.toContain('tide')

  unmount()
  expect(handle.getPlainText()).toBe('The tide came. It took')
})
