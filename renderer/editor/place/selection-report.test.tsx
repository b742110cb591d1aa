/*
 * Mounts the plugin in a chapter editor and records each word count it reports. The first count
 * comes once the editor turns editable, later ones after a pause in the changes.
 */
import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { act, render } from '@testing-library/react'
import { $getRoot, type LexicalEditor } from 'lexical'
import { expect, test } from 'vitest'
import { ChapterEditorRoot } from '../prose/editor-root.tsx'
import { ChapterEditorSurface } from '../prose/editor-surface.tsx'
import { SelectionReportPlugin } from './selection-report.tsx'

test('words are counted when their chapter is there, and not before, and again in each pause', async () => {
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
  // The first count is told without the pause, even when it is 0, but from a microtask, hence the
  // poll.
  await expect.poll(() => counts).toEqual([0])
  for (const word of ['Rain ', 'fell.'])
    act(() => editor?.update(() => $getRoot().selectEnd().insertText(word), { discrete: true }))
  // The count of 1 after "Rain " is not told: the second update comes within 250 ms and restarts
  // the timer.
  await expect.poll(() => counts).toEqual([0, 2])
})
