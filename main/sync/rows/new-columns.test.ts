/*
 * Runs two computers, desk and train, against one test cloud to check how a program that has
 * learned a new column catches up on it. Each test starts with the train holding the desk's
 * chapter without its note and with author_note struck from its list of synced columns. Its next
 * sync must then fetch the note before it sends any row, or its empty one would overwrite the
 * desk's. The last test stands apart and reads the column list of a migrated database.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { TestCloud } from '../../../backend/test-cloud.ts'
import { createChapter, createProject, updateChapter } from '../../novel/index.ts'
import { readSetting, SETTING_KEYS, writeSetting } from '../../runtime/index.ts'
import { databaseAt } from '../../runtime/migrations/database-at.ts'
import { type EntityTable, METADATA_ENTITY_REGISTRY } from '../outbox/index.ts'
import { SyncedComputer } from '../synced-computer.ts'

let cloud: TestCloud
let desk: SyncedComputer
let train: SyncedComputer
let id: string
beforeAll(async () => {
  cloud = await TestCloud.start()
})
afterAll(() => cloud.stop())

/** A chapter with a note, which the train has taken in with a program that knows no notes. */
beforeEach(async () => {
  cloud.backend.cloud.beginDataset(cloud.userId)
  desk = SyncedComputer.withSyncOn(cloud)
  train = SyncedComputer.withSyncOn(cloud)
  id = await desk.do((db) => {
    const { id: projectId } = createProject(db, { title: 'Tides', language: 'en-US' })
    return createChapter(db, { projectId, title: 'One' }).id
  })
  await write(desk, { authorNote: 'She lies.' })
  // The train has to pull the chapter before its list is cut: with no confirmed row it would skip
  // the walk through the feed and simply note the columns as known.
  await sync(desk, train, desk)
  await train.do((db) => {
    const columns = readSetting(db, SETTING_KEYS.syncedColumns) as { chapters: string[] }
    const chapters = columns.chapters.filter((column) => column !== 'author_note')
    writeSetting(db, SETTING_KEYS.syncedColumns, { ...columns, chapters })
    // A column is filled only while it holds its default, so a note left standing here would count
    // as written since.
    db.exec('UPDATE chapters SET author_note = NULL')
  })
})

/**
 * Reads id when called, so the cases below, built before any chapter exists, still reach the
 * current one.
 */
const write = (computer: SyncedComputer, words: { title?: string; authorNote?: string }) =>
  computer.do((db) => updateChapter(db, { id, ...words }))
async function sync(...computers: SyncedComputer[]): Promise<void> {
  // One after another, as each computer must find what the one before it has sent.
  for (const computer of computers) await computer.syncRows()
}
const chapterIn = (computer: SyncedComputer) =>
  computer.all('SELECT title, author_note AS note FROM chapters')[0]

test.each([
  ['an untouched chapter', async () => {}, { title: 'One', note: 'She lies.' }],
  [
    'one that was renamed here with the earlier program',
    () => write(train, { title: 'The lamp' }),
    { title: 'The lamp', note: 'She lies.' },
  ],
  [
    'one whose note was rewritten elsewhere since',
    () => write(desk, { authorNote: 'She lied.' }),
    { title: 'One', note: 'She lied.' },
  ],
  [
    'one that was renamed here and whose note was rewritten elsewhere',
    async () => {
      // The desk syncs first, so the walk meets a newer version than the train has confirmed: it
      // takes the note but leaves the confirmed version alone.
      await write(train, { title: 'The lamp' })
      await write(desk, { authorNote: 'She lied.' })
    },
    { title: 'The lamp', note: 'She lied.' },
  ],
])('a column that a new program knows is not emptied in %s', async (_name, change, expected) => {
  await change()
  await sync(desk, train, desk)
  for (const computer of [train, desk]) expect(chapterIn(computer)).toEqual(expected)
  // A later rename sends the whole row again, which shows that the train now carries the note
  // itself.
  await write(train, { title: 'Ebb' })
  await sync(train, desk)
  for (const computer of [train, desk]) expect(chapterIn(computer)).toEqual({ ...expected, title: 'Ebb' })
})

test('a note that its author wrote anew before the earlier one came stands, and the earlier one is kept', async () => {
  await write(train, { authorNote: 'She is silent.' })
  await sync(train, desk)
  for (const computer of [train, desk])
    expect(chapterIn(computer)).toEqual({ title: 'One', note: 'She is silent.' })
  // The train keeps the cloud's payload, not its own, since its own note is the one that stands.
  const kept = train.all("SELECT payload_json ->> 'author_note' AS note FROM sync_recovery_entries")
  expect(kept).toEqual([{ note: 'She lies.' }])
})

test('a database from before columns were noted has those that travelled then', () => {
  const noted = readSetting(databaseAt(214), SETTING_KEYS.syncedColumns) as Record<string, string[]>
  const neverTravelled = Object.entries(noted).flatMap(([table, columns]) => {
    const known = METADATA_ENTITY_REGISTRY[table as EntityTable]
    return known ? columns.filter((column) => !known.columns.includes(column)) : []
  })
  expect(neverTravelled).toEqual([])
  // An empty list would pass the check above.
  expect(noted.chapters).toContain('author_note')
})
