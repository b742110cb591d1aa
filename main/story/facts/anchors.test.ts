/*
 * Checks where reading starts when no chapter is named, and which named chapters are accepted. The
 * expected numbers rely on chapters being counted from 1 and closing up when one is deleted.
 */
import { expect, test } from 'vitest'
import { StoryOnPaper } from '../story-on-paper.ts'
import {
  findChapterAnchorRow,
  getWritingFrontierOrder,
  resolveChapterAnchor,
  resolveFrontierChapter,
  resolveRecordAnchor,
} from './anchors.ts'

test('the writing frontier is the last chapter with text, wherever planned ones stand', () => {
  const story = new StoryOnPaper()
  const { connection, projectId } = story
  const frontier = () => getWritingFrontierOrder(connection, projectId).orderIndex
  story.chapter('')
  // Line breaks and the ideographic space count as no text, so the frontier stays at the
  // beginning, 0.
  const blank = story.chapter(' \n\u3000 ')
  expect([frontier(), resolveFrontierChapter(connection, projectId)]).toEqual([0, null])
  const written = story.chapter()
  const silent = story.chapter('……')
  story.chapter('')
  // Of five chapters the fourth is the last with text: dots alone are text, the empty fifth is
  // not.
  expect(frontier()).toBe(4)
  story.deleteChapter(silent)
  expect(resolveFrontierChapter(connection, projectId)).toMatchObject({ id: written, orderIndex: 3 })
  story.deleteChapter(blank)
  // With one chapter in front of it gone, the written one moves from 3 to 2.
  expect(frontier()).toBe(2)
})

test('one reads from a live chapter of the same novel, or from the frontier', () => {
  const story = new StoryOnPaper()
  const { connection, projectId } = story
  const [first, gone, last] = [story.chapter(), story.chapter(), story.chapter()]
  story.deleteChapter(gone)
  expect(resolveChapterAnchor(connection, projectId, ` ${first} `)).toMatchObject({
    chapterId: first,
    place: { orderIndex: 1 },
    source: 'explicit',
  })
  expect(resolveChapterAnchor(connection, projectId, ' ')).toMatchObject({
    chapterId: null,
    place: { orderIndex: 2 },
    source: 'frontier',
  })
  expect(findChapterAnchorRow(connection, projectId, last)).toMatchObject({ orderIndex: 2 })
  const read = (project: string, chapter: string) => () => resolveChapterAnchor(connection, project, chapter)
  expect(read(projectId, gone)).toThrow(expect.objectContaining({ code: 'CHAPTER_ANCHOR_NOT_FOUND' }))
  expect(read('another', first)).toThrow(first)
  // The frontier is handed in here, and counts only when no chapter is given.
  const record = (chapter?: string) => resolveRecordAnchor(connection, projectId, chapter, { id: last })
  expect([record(), record(first)]).toEqual([last, first])
  expect(() => record(gone)).toThrow(`章节不存在或已删除：${gone}`)
})
