/*
 * Checks what a chapter starts from: the chapter before it, and ledger records that outlived a
 * change of its own text. The steps build on each other, since the dangling report needs a
 * recorded state, then a sync, then the emptied text.
 */
import { expect, test } from 'vitest'
import { markChapterSynced } from '../../novel/index.ts'
import { recordStateDelta } from '../ledger/index.ts'
import { StoryOnPaper } from '../story-on-paper.ts'
import { resolveEntrySceneState } from './index.ts'

test('a chapter begins with the one before it, and says what its own record still holds of an older text', () => {
  const story = new StoryOnPaper()
  const { connection, projectId, env } = story
  const [first, second] = [story.chapter('The tide 🌊 rose.'), story.chapter()]
  const sceneOf = (chapterId: string) => resolveEntrySceneState(connection, projectId, { chapterId })
  expect(sceneOf(first!)).toMatchObject({
    target: { orderIndex: 1 },
    previousChapter: null,
    danglingLedger: null,
  })

  const state = { assetId: story.asset('Lin'), facet: 'Place', action: 'set', value: 'quay' } as const
  recordStateDelta(connection, projectId, { ...state, sourceChapterId: second }, env)
  markChapterSynced(connection, projectId, second!, env)
  // Length is in UTF-16 units, where the wave emoji takes two: 9 + 2 + 6 = 17, not the 16 code
  // points a database would count.
  expect(sceneOf(second!)).toMatchObject({
    previousChapter: { chapterId: first, totalChars: 17 },
    danglingLedger: null,
  })
  story.write(second!, '')
  expect(sceneOf(second!).danglingLedger).toMatchObject({ reason: 'emptied', recordCount: 1 })
  expect(() => sceneOf('nowhere')).toThrow('目标章节不存在或不属于当前作品：nowhere。')
})
