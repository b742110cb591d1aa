/*
 * Runs ledger, timeline, chapter and asset calls against one novel in the trash, and tells the
 * writes that still succeed from those that are refused.
 */
import { expect, test } from 'vitest'
import { createChapter, deleteProject } from '../novel/index.ts'
import { createAsset } from './assets/index.ts'
import { recordStateDelta } from './ledger/index.ts'
import { StoryOnPaper } from './story-on-paper.ts'
import { listStoryEras, setStoryEras } from './timeline/index.ts'

test('what is written of a novel in the trash is kept, and what is new has to wait until it is restored', () => {
  const story = new StoryOnPaper()
  const { connection, projectId, env } = story
  // Made before the deletion, because creating an asset afterwards is refused, as the last
  // expectation shows.
  const assetId = story.asset('Ada')
  deleteProject(connection, projectId, env)

  recordStateDelta(connection, projectId, { assetId, facet: 'place', action: 'set', value: 'Harbour' })
  setStoryEras(connection, projectId, [{ name: 'Ebb' }], env)
  expect(listStoryEras(connection, projectId)).toMatchObject([{ name: 'Ebb' }])

  // The string given to toThrow only has to occur in the message.
  expect(() => createChapter(connection, { projectId })).toThrow('restored first')
  expect(() => createAsset(connection, { projectId, type: 'item', name: 'Oar' })).toThrow('restored first')
})
