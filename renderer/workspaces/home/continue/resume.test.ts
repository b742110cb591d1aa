import { renderHook, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { lastLinesOf } from './last-lines.ts'
import { useResume } from './use-resume.ts'

/** What the novel remembers, its chapters, and the one that was written last. */
const novel = vi.hoisted(() => ({
  openState: {} as object,
  chapters: [
    { id: 'harbour', orderIndex: 1 },
    { id: 'tide', orderIndex: 2 },
    { id: 'ebb', orderIndex: 3 },
  ],
  latest: { id: 'ebb', isWritten: true },
}))
vi.mock('../../../shell/quill-vane.ts', () => ({
  quillVane: {
    onDataChanged: () => () => {},
    getProjectOpenState: async () => novel.openState,
    listOutlineNodes: async () => [],
    getNovelContents: async () => ({ loose: novel.chapters, volumes: [] }),
    listLatestChapters: async () => [novel.latest],
    // An unknown id gives null, which is how the chapter called lost counts as gone. The project
    // id must match the one given to the hook, or the remembered chapter would be passed over. A
    // root without children yields no lines.
    getChapter: async ({ id }: { id: string }) => {
      const chapter = novel.chapters.find((one) => one.id === id)
      return chapter
        ? { ...chapter, projectId: `sea ${novel.latest.isWritten}`, content: '{"root":{}}' }
        : null
    },
  },
}))
const cursor = (chapterId: string) => ({ chapterId, paragraphIndex: 0, updatedAt: 1 })

test.each([
  ['the remembered chapter, at its paragraph', 'tide', cursor('tide'), ['tide', 0]],
  ['not at the paragraph of another chapter', 'tide', cursor('harbour'), ['tide', null]],
  [
    'the chapter that was written last when the remembered one is gone',
    'lost',
    cursor('lost'),
    ['ebb', null],
  ],
  ['the same where none was opened yet, as on a second computer', null, null, ['ebb', null]],
  ['the first one while the novel has no words', null, null, ['harbour', null], false],
])('writing goes on in %s', async (_, lastOpenChapterId, lastCursorPosition, expected, isWritten = true) => {
  novel.latest.isWritten = isWritten
  novel.openState = { lastOpenChapterId, lastCursorPosition }
  const { result } = renderHook(() => useResume(`sea ${isWritten}`))
  // While the value is still undefined, taking target from it throws, and waitFor tries again.
  await waitFor(() => {
    const { target } = result.current.value!
    expect([target.chapterId, target.paragraphIndex]).toEqual(expected)
  })
})

test('the card quotes the lines before the place where the author stopped', () => {
  // Each text becomes a node of its own, so 'Sec' and 'ond.' must be joined into one line. Without
  // texts the block is empty.
  const block = (...texts: string[]) => ({ type: 'paragraph', children: texts.map((text) => ({ text })) })
  const children = [block('First.'), block('Sec', 'ond.'), block(), block('Third.'), block('Last.')]
  const content = JSON.stringify({ root: { children } })
  // Index 3 is 'Third.', counting the empty block, which is then dropped before the last two are
  // taken.
  expect(lastLinesOf(content, 3)).toEqual(['Second.', 'Third.'])
  expect(lastLinesOf(content, 0)).toEqual(['First.'])
  expect(lastLinesOf(content, null)).toEqual(['Third.', 'Last.'])
})
