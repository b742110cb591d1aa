import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { act, render } from '@testing-library/react'
import type { LexicalEditor } from 'lexical'
import { expect, test } from 'vitest'
import { ChapterEditorRoot } from '../prose/editor-root.tsx'
import { ChapterEditorSurface } from '../prose/editor-surface.tsx'
import { SelectionReportPlugin } from './selection-report.tsx'

test('a chapter without words is counted when it is there, and not before', async () => {
  const counts: number[] = []
  let editor: LexicalEditor | undefined
  const Take = () => {
    ;[editor] = useLexicalComposerContext()
    return null
  }
  render(
    <ChapterEditorRoot namespace="chapter" editorState={null}>
      <ChapterEditorSurface fontFamily="system-ui" fontSize="16" label="Prose" />
      <Take />
      <SelectionReportPlugin onSelectionChange={() => {}} onWordCountChange={(count) => counts.push(count)} />
    </ChapterEditorRoot>,
  )
  expect(counts).toEqual([])
  act(() => editor?.setEditable(true))
  await expect.poll(() => counts).toEqual([0])
})
