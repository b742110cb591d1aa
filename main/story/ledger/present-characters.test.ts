/*
 * Checks who is taken to be in a chapter, from ids that the caller, the plan or the text names.
 */
import { expect, test } from 'vitest'
import { StoryOnPaper } from '../story-on-paper.ts'
import { inferPresentCharacters } from './present-characters.ts'

test('present is who was named, and the main characters only when nobody was', () => {
  const story = new StoryOnPaper()
  const { connection, projectId } = story
  const chapterId = story.chapter()
  for (const name of ['Ada', 'Bo', 'Cy']) story.asset(name)
  story.asset('Lamp', 'item')
  story.asset('Stranger', 'character', null)
  connection.prepare("UPDATE assets SET importance = 5 WHERE id = 'Bo'").run()
  const present = (given: Omit<Parameters<typeof inferPresentCharacters>[1], 'projectId'>) =>
    inferPresentCharacters(connection, { projectId, ...given }).map(({ name }) => name)
  // Nobody is named, so importance decides: Bo leads, and the tie between Ada and Cy falls to the
  // id.
  expect(present({ mentionChapterId: chapterId })).toEqual(['Bo', 'Ada', 'Cy'])
  connection
    .prepare(
      `INSERT INTO asset_mentions (id, project_id, asset_id, chapter_id, created_at) VALUES ('m', ?, 'Ada', ?, 0)`,
    )
    .run(projectId, chapterId)
  // The lamp is no character and drops out. Ada, both planned and mentioned, appears once, in her
  // place in the plan.
  expect(present({ mentionChapterId: chapterId, planRequiredAssetIds: ['Lamp', 'Cy', 'Ada'] })).toEqual([
    'Cy',
    'Ada',
  ])
  // Ids were named, though none fits, so the main characters do not step in.
  expect(present({ explicitAssetIds: ['nobody', 'Stranger'] })).toEqual([])
})
