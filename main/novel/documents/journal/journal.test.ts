/*
 * Runs the chapter journal against a fresh account database: updates are appended, folded by a
 * checkpoint, trimmed or purged, and the rows and counters left behind are compared. Numbering
 * starts at 1 for each new chapter, so an update appended in order gets a sequence number equal to
 * its id. Two marks decide the fate of a row: whether its number lies at or below the checkpoint,
 * and whether it has a sync time.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { type Connection, createEmptyAccountDatabase } from '../../../runtime/index.ts'
import { createChapter } from '../../chapters/index.ts'
import { createProject } from '../../projects/index.ts'
import { sha256 } from '../body/bytes.ts'
import { JOURNAL_MAX_ROWS, JOURNAL_TARGET_ROWS } from '../limits.ts'
import { discardUnpushedFolded, trimChapterJournalToBounds } from './bounds.ts'
import { purgeChapterYjsLocal, writeCheckpoint } from './checkpoint.ts'
import {
  appendJournal,
  type JournalOrigin,
  listChaptersWithUnfoldedJournal,
  listPushPending,
  listReplayJournal,
} from './journal.ts'
import { getBodyRevision } from './revision.ts'
import { getChapterSyncTimes, getSyncState } from './sync-state.ts'

let connection: Connection
let projectId: string
let chapterId: string

beforeEach(() => {
  connection = createEmptyAccountDatabase()
  projectId = createProject(connection, { title: 'Tides', language: 'en-US' }).id
  chapterId = createChapter(connection, { projectId }).id
})
afterEach(() => connection.close())

/**
 * The bytes follow from the id alone, so appending an id twice gives the same hash and counts as a
 * repeat, not as a mismatch. Remote updates carry a sync time from the start and are never owed.
 */
const append = (id: number | string, origin: JournalOrigin = 'local', chapter = chapterId) => {
  const updateBytes = Buffer.from(`update ${id}`)
  return appendJournal(connection, {
    id: String(id),
    chapterId: chapter,
    updateBytes,
    updateHash: sha256(updateBytes),
    origin,
    syncedAt: origin === 'remote' ? 7 : null,
    createdAt: 7,
  })
}
/**
 * The body is the same each time; `targetSeq` alone decides which updates count as folded.
 */
const checkpoint = (targetSeq: number) =>
  writeCheckpoint(connection, {
    chapterId,
    yjsState: new Uint8Array([1]),
    content: '{}',
    plainText: 'text',
    wordCount: 1,
    targetSeq,
  })
const numbers = (rows: { localSeq: number }[]) => rows.map(({ localSeq }) => localSeq)
const rowCount = () => connection.prepare('SELECT count(*) FROM chapter_yjs_journal').pluck().get()

test('a checkpoint forgets what it holds, unless the cloud still needs it', () => {
  for (let id = 1; id <= 8; id++) append(id, id % 2 ? 'local' : 'remote')
  expect(append(3)).toEqual({ localSeq: 3, inserted: false })
  expect(listChaptersWithUnfoldedJournal(connection, projectId)).toEqual([chapterId])
  checkpoint(5)
  expect(numbers(listReplayJournal(connection, chapterId))).toEqual([6, 7, 8])
  // Folded or not, local updates stay owed: 1, 3, 5 and 7 are, and the limit of 3 cuts off the
  // last.
  expect(numbers(listPushPending(connection, chapterId, 3))).toEqual([1, 3, 5])
  expect(rowCount()).toBe(6)
  checkpoint(8)
  expect(listChaptersWithUnfoldedJournal(connection, projectId, [chapterId])).toEqual([])
  expect(getSyncState(connection, chapterId)).toEqual({
    serverCursor: '0',
    checkpointSeq: 8,
    nextLocalSeq: 9,
  })
  // Four local updates are unpushed, and the cursor '0' adds one more, which makes 5.
  expect(getChapterSyncTimes(connection, chapterId)).toEqual({
    lastLocalEditAt: 7,
    lastPushedAt: null,
    pendingPushCount: 5,
  })
})

test('an overgrown journal loses only what the stored text holds, the oldest first', () => {
  const size = JOURNAL_MAX_ROWS + 10
  for (let id = 1; id <= size; id++) append(id)
  // Without a checkpoint no update is folded, so none may go, however long the journal is.
  expect(trimChapterJournalToBounds(connection, chapterId)).toMatchObject({
    withinBounds: false,
    discardedUnpushed: 0,
  })
  checkpoint(size - 5)
  const outcome = trimChapterJournalToBounds(connection, chapterId)
  expect(outcome).toMatchObject({ withinBounds: true, after: { rows: JOURNAL_TARGET_ROWS } })
  expect(numbers(listReplayJournal(connection, chapterId))).toHaveLength(5)
  expect(trimChapterJournalToBounds(connection, chapterId)).toMatchObject({
    withinBounds: true,
    discardedUnpushed: 0,
  })
  // Every unpushed row up to this lower number is gone already, so the call returns early and the
  // mark does not move back.
  discardUnpushedFolded(connection, chapterId, outcome.discardedThroughSeq - 3)
  const mark = 'SELECT discarded_unpushed_through_seq FROM chapter_yjs_sync_state'
  expect(connection.prepare(mark).pluck().get()).toBe(outcome.discardedThroughSeq)
})

test('a deleted chapter loses its body, keeps its revision, and is not filled again', () => {
  append(1)
  const revision = getBodyRevision(connection, chapterId)
  connection.prepare('UPDATE chapters SET deleted_at = 1 WHERE id = ?').run(chapterId)
  purgeChapterYjsLocal(connection, chapterId)
  // The row of a deleted chapter stays untouched, but the sync state is created again with
  // checkpoint 4, which lifts the next number to 5.
  checkpoint(4)
  expect(connection.prepare('SELECT yjs_state FROM chapters').pluck().get()).toBeNull()
  expect(getBodyRevision(connection, chapterId)).toBe(revision)
  // Should the chapter come back, its next update must not count as folded.
  expect(append(2).localSeq).toBe(5)
})
