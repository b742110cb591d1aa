import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { TestCloud } from '../../backend/test-cloud.ts'
import {
  createChapter,
  createProject,
  deleteChaptersInTransaction,
  deleteProject,
  listDeletedProjects,
  listProjects,
  restoreProject,
} from '../novel/index.ts'
import { SyncedComputer } from './synced-computer.ts'

let cloud: TestCloud
beforeAll(async () => {
  cloud = await TestCloud.start()
})
afterAll(() => cloud.stop())
beforeEach(() => cloud.backend.cloud.beginDataset(cloud.userId))

async function sync(...computers: SyncedComputer[]): Promise<void> {
  for (const computer of computers) {
    await computer.syncRows()
    await computer.syncTexts()
  }
}

async function writeNovel(computer: SyncedComputer, title: string) {
  const projectId = await computer.do((db) => createProject(db, { title, language: 'en-US' }).id)
  const chapterIds = []
  for (const chapter of ['One', 'Two']) {
    const id = await computer.do((db) => createChapter(db, { projectId, title: chapter }).id)
    await computer.edit(id, (editor) => editor.write(`${title}, ${chapter}.`))
    chapterIds.push(id)
  }
  return { projectId, chapterIds }
}

const titles = (computer: SyncedComputer) => ({
  shelf: computer.db.read(listProjects).map(({ title }) => title),
  bin: computer.db.read(listDeletedProjects).map(({ title }) => title),
})

test('what was deleted before sync was switched on stays deleted elsewhere, and comes out of the bin with its text', async () => {
  const desk = new SyncedComputer(cloud)
  const { chapterIds } = await writeNovel(desk, 'Tides')
  const old = await writeNovel(desk, 'Old')
  await desk.do((db) => deleteChaptersInTransaction(db, [chapterIds[0]!]))
  await desk.do((db) => deleteProject(db, old.projectId))
  await sync(desk)

  const train = new SyncedComputer(cloud)
  await sync(train)
  expect(titles(train)).toEqual({ shelf: ['Tides'], bin: ['Old'] })
  expect(
    train.all('SELECT id FROM chapters WHERE deleted_at IS NULL AND project_id <> ?', old.projectId),
  ).toEqual([{ id: chapterIds[1] }])
  await train.do((db) => restoreProject(db, old.projectId))
  expect(await train.read(old.chapterIds[1]!)).toContain('Old, Two.')
  await sync(train, desk)
  expect(titles(desk).bin).toEqual([])
})

test('a cloud that has lost everything gets all of it again, from whoever has it', async () => {
  const [desk, train] = [new SyncedComputer(cloud), new SyncedComputer(cloud)]
  const { projectId, chapterIds } = await writeNovel(desk, 'Tides')
  await sync(desk, train)
  await train.edit(chapterIds[0]!, (editor) => editor.write('From the train.'))
  cloud.backend.cloud.beginDataset(cloud.userId)
  await sync(train, desk)

  const late = new SyncedComputer(cloud)
  await sync(late)
  expect(titles(late).shelf).toEqual(['Tides'])
  for (const id of chapterIds) expect(await late.read(id)).toBe(await train.read(id))
  expect(await desk.read(chapterIds[0]!)).toContain('From the train.')
  expect(late.all('SELECT 1 FROM chapters WHERE project_id = ?', projectId)).toHaveLength(2)
})

test('text from elsewhere counts toward nobody’s day, and moves no revision that is known already', async () => {
  const [desk, train] = [new SyncedComputer(cloud), new SyncedComputer(cloud)]
  const { chapterIds } = await writeNovel(desk, 'Tides')
  const revision = async () => (await desk.documents.getLiveBody(chapterIds[0]!)).bodyRevision
  const before = await revision()
  await sync(desk, train, desk)
  expect(await revision()).toBe(before)
  await train.documents.flushAll()
  const words = (computer: SyncedComputer) =>
    (
      computer.all('SELECT coalesce(sum(net_word_count), 0) AS words FROM daily_word_goals')[0] as {
        words: number
      }
    ).words
  expect([words(desk), words(train)]).toEqual([4, 0])
})
