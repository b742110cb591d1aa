import { beforeEach, expect, test } from 'vitest'
import {
  deleteProject,
  listChapterRecovery,
  restoreChapterRecovery,
  restoreProject,
} from '../../novel/index.ts'
import { readRelationsAtOrder, recordRelationChange, retractRelationRef } from '../ledger/index.ts'
import { deleteKnowledge, listKnowledge } from '../ledger/knowledge.ts'
import { endOfNumber, StoryOnPaper } from '../story-on-paper.ts'
import {
  applyChapterStorySync,
  chapterStoryChangeset,
  prepareChapterStorySync,
  resolveChapterStorySync,
} from './index.ts'

let story: StoryOnPaper
let first: string
let later: string

const prepared = () => prepareChapterStorySync(story.connection, story.projectId, first)
const eventRef = () => prepared().events[0]!.eventRef
const believes = { disposition: 'create', characterRef: 'Lin', newClaim: 'Wen is dead', stance: 'believes' }

function resolve(given: object) {
  const settled = { projectId: story.projectId, chapter: prepared() }
  const empty = { events: [], states: [], knowledge: [], awareness: [], plotlines: [] }
  const changeset = chapterStoryChangeset.parse({ ...empty, ...given })
  const nameOf = (_kind: string, _id: string, name: string) => name
  return {
    settled,
    settlement: resolveChapterStorySync(story.connection, settled, changeset, nameOf, story.env),
  }
}

function throughTheTrash(): void {
  story.deleteChapter(first)
  const [copy] = listChapterRecovery(story.connection)
  first = restoreChapterRecovery(story.connection, copy!.id).chapterId
}

const readRelations = () => readRelationsAtOrder(story.connection, story.projectId, endOfNumber(9))
const relate = (change: object) =>
  recordRelationChange(
    story.connection,
    story.projectId,
    change as Parameters<typeof recordRelationChange>[2],
    story.env,
  )

/** In the first of two chapters Lin swears an oath, and believes that Wen is dead. */
beforeEach(() => {
  story = new StoryOnPaper()
  first = story.chapter()
  later = story.chapter()
  for (const name of ['Lin', 'Wen']) story.asset(name)
  const links = [{ assetId: 'Lin', role: 'involved', description: 'swears it' }]
  const oath = { disposition: 'create', name: 'The oath', summary: 'Lin swears.', links }
  const { settled, settlement } = resolve({ events: [oath], knowledge: [believes] })
  applyChapterStorySync(story.connection, settled, settlement, story.env)
})

test('a chapter comes back although its author has noted one relation of its event twice', () => {
  const cause = { sourceAssetId: eventRef(), targetAssetId: 'Wen', relationType: 'caused by' }
  for (const description of ['a lie', 'a letter'])
    relate({ action: 'set', ...cause, sourceChapterId: first, description })
  throughTheTrash()
  const said = new Set(readRelations().map(({ description }) => description))
  expect(said).toEqual(new Set(['a letter', 'a lie', 'swears it']))
})

test.each([
  ['ended', { action: 'clear' }, []],
  ['changed', { action: 'set', relationType: 'breaks', description: 'breaks it' }, ['breaks it']],
])(
  'what a later chapter has %s of who took part still holds, in whatever order both come back',
  (_, change, left) => {
    const [{ relationRef, sourceAssetId, targetAssetId } = {} as never] = readRelations()
    const ends = change.action === 'set' ? { sourceAssetId, targetAssetId } : {}
    relate({ ...change, ...ends, relationRef, sourceChapterId: later })
    const read = () => readRelations().map(({ description }) => description)
    expect(read()).toEqual(left)
    throughTheTrash()
    expect(read()).toEqual(left)
    for (const isFirst of [true, false]) {
      const chapters = [first, later]
      story.deleteChapter(...chapters)
      const restore = (id: string) => restoreChapterRecovery(story.connection, id).chapterId
      if (isFirst) [first, later] = chapters.map(restore) as [string, string]
      else [later, first] = chapters.toReversed().map(restore) as [string, string]
      expect(read()).toEqual(left)
    }
  },
)

test('a settlement asks before it makes again what the author took back before the chapter was in the trash', () => {
  const [entry] = listKnowledge(story.connection, { assetId: 'Lin' })
  deleteKnowledge(story.connection, entry!.id, story.env)
  throughTheTrash()
  const events = [{ disposition: 'keep', eventRef: eventRef() }]
  expect(resolve({ events, knowledge: [believes] }).settlement.needsAuthor).toBe(true)
})

test('an event from which the author has taken somebody is still theirs after the trash', () => {
  retractRelationRef(story.connection, story.projectId, readRelations()[0]!.relationRef, story.env)
  throughTheTrash()
  expect(prepared().events).toMatchObject([{ links: [], changedByAuthor: true }])
})

test('a settlement asks for nothing only because the novel was in the trash with its cast', () => {
  const { connection, projectId, env } = story
  deleteProject(connection, { id: projectId, deleteAssociatedAssets: true }, env)
  restoreProject(connection, projectId, env)
  expect(prepared().events).toMatchObject([{ name: 'The oath' }])
  expect(prepared().events[0]).not.toHaveProperty('changedByAuthor')
})
