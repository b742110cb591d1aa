import { renderHook, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { lastLinesOf } from './last-lines.ts'
import { useResume } from './use-resume.ts'

/** What the novel remembers, and its chapters with the times at which they were written. */
const novel = vi.hoisted(() => ({
  openState: {} as object,
  chapters: [
    { id: 'tide', writtenAt: 10, wordCount: 900 },
    { id: 'ebb', writtenAt: 20, wordCount: 0 },
    { id: 'harbour', writtenAt: 30, wordCount: 0 },
  ],
}))
vi.mock('../../../shell/quill-vane.ts', () => ({
  quillVane: {
    onDataChanged: () => () => {},
    getProjectOpenState: async () => novel.openState,
    listOutlineNodes: async () => [],
    getNovelContents: async () => ({ loose: novel.chapters, volumes: [] }),
    listLatestChapters: async () => novel.chapters.toSorted((one, other) => other.writtenAt - one.writtenAt),
    getChapter: async ({ id }: { id: string }) => {
      const chapter = novel.chapters.find((one) => one.id === id)
      return chapter ? { ...chapter, projectId: 'sea', content: '{"root":{}}' } : null
    },
  },
}))
const cursor = (chapterId: string) => ({ chapterId, paragraphIndex: 0, updatedAt: 1 })

test.each([
  ['the remembered chapter, at its paragraph', 'tide', cursor('tide'), ['tide', 0]],
  ['not at the paragraph of another chapter', 'tide', cursor('harbour'), ['tide', null]],
  ['the latest chapter when the remembered one is gone', 'lost', cursor('lost'), ['harbour', null]],
  ['the first one without text before any was opened', null, null, ['ebb', null]],
])('writing goes on in %s', async (_, lastOpenChapterId, lastCursorPosition, expected) => {
  novel.openState = { lastOpenChapterId, lastCursorPosition }
  const { result } = renderHook(() => useResume('sea'))
  await waitFor(() => {
    const { target } = result.current.value!
    expect([target.chapterId, target.paragraphIndex]).toEqual(expected)
  })
})

test('the card quotes the lines before the place where the author stopped', () => {
  const block = (...texts: string[]) => ({ type: 'paragraph', children: texts.map((text) => ({ text })) })
  const children = [block('First.'), block('Sec', 'ond.'), block(), block('Third.'), block('Last.')]
  const content = JSON.stringify({ root: { children } })
  expect(lastLinesOf(content, 3)).toEqual(['Second.', 'Third.'])
  expect(lastLinesOf(content, 0)).toEqual(['First.'])
  expect(lastLinesOf(content, null)).toEqual(['Third.', 'Last.'])
})
