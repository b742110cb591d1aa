/*
 * Checks hosted batches from stored rows to what a page receives, on a fresh in-memory database
 * for each test. The setup stores a novel with one running batch of six units; the tests then add
 * reviews, attempts or further batches and ask through the handlers, or call findHostedBatch and
 * projectHostedNotification directly.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { type HostedBatchOverview, summarizeHostedBatchFacts } from '../../../shared/sync/hosted-batches.ts'
import { askAsPage } from '../../ipc/ask-as-page.ts'
import { clearAccountIpcHandlers } from '../../ipc/index.ts'
import { accountRuntime, type Connection, LocalDatabase } from '../../runtime/index.ts'
import { insertRows, type Rows } from '../../runtime/migrations/database-at.ts'
import { registerHostedBatchHandlers } from './index.ts'
import { projectHostedNotification } from './notification.ts'
import { findHostedBatch } from './overview.ts'

const DAY = 24 * 60 * 60_000
/**
 * By unit index. The first four have prose and three of them are synced, which gives proseDone 4,
 * synced 3 and unsyncedWritten 1; the last two make unwritten 2.
 */
const STATUSES = ['synced', 'synced', 'prose_committed', 'synced', 'blocked', 'pending']

accountRuntime.select('anna')
let database: LocalDatabase
beforeEach(async () => {
  database = new LocalDatabase(':memory:')
  registerHostedBatchHandlers(() => database)
  // Chapters start at c1 although units start at u0 with c0, so the first unit points to a chapter
  // that is not there and its title is null. Units are created at 10, the moment from which
  // reviews count.
  await store({
    projects: [{ id: 'p', title: 'Tides' }],
    chapters: STATUSES.slice(1).map((_, index) => ({
      id: `c${index + 1}`,
      project_id: 'p',
      title: `Part ${index + 1}`,
      order_index: index + 1,
    })),
    hosted_batches: [batch('b', { updated_at: Date.now() })],
    hosted_batch_units: STATUSES.map((status, index) => ({
      id: `u${index}`,
      batch_id: 'b',
      chapter_id: `c${index}`,
      unit_index: index,
      status,
      word_count: index < 5 ? 1000 : null,
      created_at: 10,
    })),
  })
})
afterEach(() => {
  clearAccountIpcHandlers()
  database.close()
})

/**
 * The setup above uses store and batch, but runs only after the whole module has been evaluated.
 */
const store = (rows: Rows) => database.writeTransaction((db) => insertRows(db, rows))
const batch = (id: string, fields: object = {}) => ({
  id,
  project_id: 'p',
  approved_plan_hash: 'h',
  status: 'running',
  plan_snapshot_json: '{}',
  provider_id: 'm',
  model_id: 'm',
  ...fields,
})
const review = (chapterId: string, status: string, createdAt = 20, detail: string | null = null) => ({
  id: `${chapterId} ${status} ${createdAt}`,
  project_id: 'p',
  chapter_id: chapterId,
  status,
  created_at: createdAt,
  failure_detail: detail,
})
const overview = async () =>
  (await askAsPage('hostedBatchGetOverviewByBatch', { batchId: 'b' })) as HostedBatchOverview

test('a batch tells what was written, which chapters are gone, and what their newest reviews say', async () => {
  // Of c1, the review from 5 predates the unit and the one from 30 is superseded, so the failure
  // from 20 counts. For c3 the newer completed review wins, and already_scanned leaves it
  // completed; skipped_empty turns that of c4 into skipped. The one review of c5 is too old.
  await store({
    consistency_review_jobs: [
      review('c1', 'completed', 5),
      review('c1', 'review_failed', 20),
      review('c1', 'superseded', 30),
      review('c2', 'pending'),
      review('c3', 'missing_credential', 20),
      review('c3', 'completed', 21, 'already_scanned'),
      review('c4', 'completed', 20, 'skipped_empty'),
      review('c5', 'completed', 5),
    ],
    hosted_batch_unit_attempts: Array.from({ length: 7 }, (_, index) => ({
      id: `a${index}`,
      unit_id: 'u1',
      attempt_index: index,
      mode: 'full',
      child_run_id: `r${index}`,
      synced: index === 6 ? 1 : 0,
    })),
  })
  const found = await overview()
  expect(found.units.map(({ chapterTitle, reviewStatus }) => [chapterTitle, reviewStatus])).toEqual([
    [null, 'none'],
    ['Part 1', 'failed'],
    ['Part 2', 'pending'],
    ['Part 3', 'completed'],
    ['Part 4', 'skipped'],
    ['Part 5', 'none'],
  ])
  expect(summarizeHostedBatchFacts(found)).toEqual({
    total: 6,
    proseDone: 4,
    synced: 3,
    unsyncedWritten: 1,
    unwritten: 2,
    words: 5000,
    reviewPending: 1,
    reviewCompleted: 1,
    reviewFailed: 1,
    reviewNone: 1,
  })
  // Seven attempts are counted, but only the newest five reach the page.
  expect(found.units[1]).toMatchObject({ attemptCount: 7 })
  expect(found.units[1]!.attempts.map(({ id, synced }) => [id, synced])).toEqual([
    ['a2', false],
    ['a3', false],
    ['a4', false],
    ['a5', false],
    ['a6', true],
  ])
  const written = (chapterId: string, runId: string) =>
    database.read((db) => findHostedBatch(db, { chapterId, runId }))
  // Chapter and run have to meet in one unit: r3 belongs to c1, not to c2.
  expect([written('c1', 'r3'), written('c2', 'r3'), written('c1', 'another')]).toEqual(['b', null, null])
})

test('a novel shows the batch that was worked on last, for a week', async () => {
  const recent = async () => (await askAsPage('hostedBatchGetProjectBatch', { projectId: 'p' }))?.id
  const now = Date.now()
  // The end of a batch counts before its last update: the older one is dated two days back, behind
  // b, although it was updated just now. Eight days is beyond the week, so the third batch is not
  // shown even when it is the last one left.
  await store({
    hosted_batches: [
      batch('older', { finished_at: now - 2 * DAY, updated_at: now }),
      batch('long ago', { finished_at: now - 8 * DAY }),
    ],
  })
  expect(await recent()).toBe('b')
  await change("DELETE FROM hosted_batches WHERE id = 'b'")
  expect(await recent()).toBe('older')
  await change("DELETE FROM hosted_batches WHERE id = 'older'")
  expect(await recent()).toBeUndefined()
})

const change = (sql: string) => database.writeTransaction((db) => void db.exec(sql))

test('a finished batch tells of its reviews in one notification, an abandoned one leaves that to them', async () => {
  const project = () => database.writeTransaction((db) => projectHostedNotification(db, 'b', Date.now()))
  const told = () =>
    database.read((db: Connection) =>
      db.prepare('SELECT outcome, attention, item_count FROM notifications').raw().all(),
    )
  expect([await project(), told()]).toEqual([false, []])
  await change("UPDATE hosted_batches SET status = 'completed'")
  await store({ consistency_review_jobs: [review('c1', 'pending')] })
  // Four chapters have prose, hence the count of 4, and one review is pending.
  expect([await project(), told()]).toEqual([true, [['completed_review_pending', 'unread', 4]]])
  await change("UPDATE consistency_review_jobs SET status = 'completed'")
  // Telling again changes the row that is there: the outcome moves on and still one notification
  // is stored.
  expect([await project(), told()]).toEqual([true, [['completed', 'unread', 4]]])
})
