import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { TestCloud } from '../../../backend/test-cloud.ts'
import { createChapter, createProject } from '../../novel/index.ts'
import { bindVaultOwner, recordEntityUpdate } from '../outbox/index.ts'
import { SyncedComputer } from '../synced-computer.ts'
import { listSyncConflicts, readSyncConflict, resolveSyncConflict } from './conflicts.ts'
import { exportOfRecovery, listSyncRecovery, previewSyncRecovery } from './recovery-entries.ts'

let cloud: TestCloud
let desk: SyncedComputer
let train: SyncedComputer
let chapterId: string
beforeAll(async () => {
  cloud = await TestCloud.start()
})
afterAll(() => cloud.stop())

/** One chapter, whose outline both computers have rewritten. */
beforeEach(async () => {
  cloud.backend.cloud.beginDataset(cloud.userId)
  desk = new SyncedComputer(cloud)
  train = new SyncedComputer(cloud)
  for (const computer of [desk, train]) await computer.do((db) => bindVaultOwner(db, cloud.userId))
  const projectId = await desk.do((db) => createProject(db, { title: 'Tides', language: 'en-US' }).id)
  chapterId = await desk.do((db) => createChapter(db, { projectId, title: 'One' }).id)
  await sync(desk, train)
  await outline(desk, 'The lamp goes out.')
  await outline(train, 'A ship comes in.')
  await sync(desk, train)
})

async function sync(...computers: SyncedComputer[]): Promise<void> {
  for (const computer of computers) await computer.syncRows()
}

const outline = (computer: SyncedComputer, text: string) =>
  computer.do((db) => {
    db.prepare('UPDATE chapters SET outline_summary = ? WHERE id = ?').run(text, chapterId)
    recordEntityUpdate(db, 'chapters', chapterId)
  })
const outlineIn = (computer: SyncedComputer) =>
  (computer.all('SELECT outline_summary AS text FROM chapters')[0] as { text: string }).text

const openConflict = async () => {
  const { items } = train.db.read((db) => listSyncConflicts(db))
  expect(items).toMatchObject([{ title: 'One', novelTitle: 'Tides' }])
  const view = await train.do((db) => readSyncConflict(db, items[0]!.id))
  return view!
}

test('an author takes a sentence from each, both computers have it, and both old texts can be read', async () => {
  const view = await openConflict()
  expect(view.texts).toEqual([
    { column: 'outline_summary', mine: 'A ship comes in.', theirs: 'The lamp goes out.', isWhole: false },
  ])
  const text = 'A ship comes in. The lamp goes out.'
  const mergedJson = JSON.stringify({ outline_summary: text, order_index: 9 })
  const decision = { id: view.id, evidenceId: view.evidenceId, choice: 'merged' as const, mergedJson }
  await train.do((db) => resolveSyncConflict(db, decision))
  // Pressed twice, it is decided once.
  await train.do((db) => resolveSyncConflict(db, decision))
  await sync(train, desk)
  for (const computer of [train, desk]) expect(outlineIn(computer)).toBe(text)
  expect(train.db.read((db) => listSyncConflicts(db).total)).toBe(0)

  const kept = train.db.read((db) => listSyncRecovery(db).map(({ id }) => previewSyncRecovery(db, id)?.texts))
  expect(kept.flat()).toEqual(
    expect.arrayContaining([
      { column: 'outline_summary', text: 'A ship comes in.' },
      { column: 'outline_summary', text: 'The lamp goes out.' },
    ]),
  )
  const file = train.db.read((db) => exportOfRecovery(db, listSyncRecovery(db)[0]!.id))
  expect(JSON.parse(file!)).toMatchObject({ format: 'larkspindle-recovery-v1', sourceId: chapterId })
})

test.each([
  ['local', 'A ship comes in.', 'The lamp goes out.'],
  ['remote', 'The lamp goes out.', 'A ship comes in.'],
  ['archive', 'The lamp goes out.', 'A ship comes in.'],
] as const)(
  'whoever decides for "%s" has the same on both, and the other text is kept',
  async (choice, text, other) => {
    const { id, evidenceId } = await openConflict()
    await train.do((db) => resolveSyncConflict(db, { id, evidenceId, choice }))
    await sync(train, desk)
    expect([outlineIn(train), outlineIn(desk)]).toEqual([text, text])
    const replaced = train.all("SELECT payload_json ->> 'outline_summary' AS text FROM sync_recovery_entries")
    expect(replaced).toEqual([{ text: other }])
  },
)

test('nobody decides about words that were written since', async () => {
  const { id, evidenceId } = await openConflict()
  await outline(train, 'A ship comes in late.')
  const decide = train.do((db) => resolveSyncConflict(db, { id, evidenceId, choice: 'remote' }))
  await expect(decide).rejects.toThrow()
  expect(outlineIn(train)).toBe('A ship comes in late.')
})
