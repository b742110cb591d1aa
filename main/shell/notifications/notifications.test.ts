/*
 * Runs the notification functions on a new, empty account database for each test, with times
 * passed in as plain numbers so that order, read marks and age can be checked exactly. Rows are
 * written through projecting, which updates the row of a source key, or publishing, which leaves
 * an existing one alone. The results are then read back through the list, which puts the newest
 * first.
 */
import { beforeEach, expect, test } from 'vitest'
import type { NotificationRecord, NotificationSourceKey } from '../../../shared/notifications/requests.ts'
import { type Connection, createEmptyAccountDatabase } from '../../runtime/index.ts'
import { NOTIFICATION_RETENTION_MS } from './limits.ts'
import {
  projectTaskNotification,
  publishNotification,
  readNotificationOf,
  type TaskNotificationInput,
} from './publish.ts'
import { findListedNotification, listNotifications, pruneNotifications, updateNotifications } from './read.ts'
import { displayNotifications, isOutdated, resolveNotification } from './targets.ts'

let connection: Connection
beforeEach(() => {
  connection = createEmptyAccountDatabase()
})

const run = (part: Partial<TaskNotificationInput> = {}): TaskNotificationInput => ({
  sourceKey: 'assistant:r1',
  kind: 'assistant',
  outcome: 'running',
  attention: 'silent',
  count: 0,
  target: { kind: 'session', sessionId: 's1', runId: 'r1' },
  ...part,
})
/**
 * The small default time keeps rows written at 1 or 20 well within the retention.
 */
const list = (input?: Parameters<typeof listNotifications>[1], now = 1000) =>
  listNotifications(connection, input, now)
const only = (): NotificationRecord => list().items[0]!
const revision = () => connection.prepare('SELECT revision FROM notification_revision').pluck().get()

test('a run comes before its author when it ends, and again only when something happened', () => {
  projectTaskNotification(connection, run(), 1)
  // A silent row is listed but counts as neither unread nor in need of attention.
  expect(list()).toMatchObject({ unreadCount: 0, attentionCount: 0 })
  const waiting = { outcome: 'waiting_user', attention: 'action' } as const
  projectTaskNotification(connection, run({ ...waiting, eventKey: 'q1' }), 2)
  // The same event key again is no new event: revision and time stay at 2.
  projectTaskNotification(connection, run({ ...waiting, eventKey: 'q1' }), 3)
  expect(only()).toMatchObject({ revision: 2, occurredAt: 2, readAt: null })

  // Reading empties the unread count, but a run that waits for its author still counts as an
  // action.
  updateNotifications(connection, { action: 'read' }, 4)
  expect(list()).toMatchObject({ unreadCount: 0, actionCount: 1, attentionCount: 1 })
  // With notifyChange false the new event key is stored, while revision, time and read mark stay,
  // so the row does not turn unread again.
  projectTaskNotification(connection, run({ ...waiting, eventKey: 'q2', notifyChange: false }), 5)
  expect(only()).toMatchObject({ revision: 2, occurredAt: 2, readAt: 4, eventKey: 'q2' })

  updateNotifications(connection, { action: 'clear', ids: [only().id] }, 6)
  expect(list().items).toEqual([])
  const failed = { outcome: 'error', attention: 'unread', reasonCode: 'service_busy' } as const
  // A new outcome brings back a cleared row, unread and with the next revision.
  projectTaskNotification(connection, run(failed), 7)
  expect(only()).toMatchObject({ revision: 3, occurredAt: 7, readAt: null, reasonCode: 'service_busy' })
  // Three projections said waiting_user, yet the timeline holds it once: a repeated outcome adds
  // no entry.
  expect(only().timeline.map(({ outcome }) => outcome)).toEqual(['running', 'waiting_user', 'error'])
})

test('an answer that its author has watched is no news, one that they find later stays among the read ones', () => {
  const ended = (id: string) =>
    run({ sourceKey: `assistant:${id}`, outcome: 'completed', attention: 'unread' })
  projectTaskNotification(connection, ended('watched'), 1000)
  projectTaskNotification(connection, ended('found'), 1000)
  // Read 200 ms after the end, the row vanishes from the list; read 59 seconds after, it stays
  // with its read time.
  readNotificationOf(connection, 'assistant:watched', 1200)
  readNotificationOf(connection, 'assistant:found', 60_000)
  expect(list().items).toMatchObject([{ sourceKey: 'assistant:found', readAt: 60_000 }])
})

test('a receipt marks only what its author has seen', () => {
  projectTaskNotification(connection, run({ outcome: 'error', attention: 'unread' }), 1)
  const { id } = only()
  projectTaskNotification(connection, run({ outcome: 'completed', attention: 'unread' }), 2)
  // The second projection moved the row to revision 2, so this receipt speaks of a state that is
  // past and marks nothing.
  updateNotifications(connection, { action: 'read', receipts: [{ id, revision: 1 }] }, 3)
  expect(only().readAt).toBeNull()
  updateNotifications(connection, { action: 'read', receipts: [{ id, revision: 2 }] }, 4)
  expect(only().readAt).toBe(4)
})

test('what was published once never comes back, and no sentence is kept as a reason', () => {
  const update = run({
    sourceKey: 'update:2.0.0',
    kind: 'update',
    outcome: 'downloaded',
    attention: 'unread',
    target: { kind: 'update', version: '2.0.0' },
    reasonCode: 'Disk full at /home/anna',
  })
  publishNotification(connection, update, 1)
  // The second publishing is ignored as a whole: count stays 0 and the time stays 1. The reason
  // was free text and is stored as null, unlike a code such as service_busy.
  publishNotification(connection, { ...update, count: 5 }, 2)
  expect(only()).toMatchObject({ count: 0, occurredAt: 1, reasonCode: null })
  // An empty list of ids clears nothing; leaving ids out, as below, clears everything.
  updateNotifications(connection, { action: 'clear', ids: [] }, 3)
  expect(list().items).toHaveLength(1)
  updateNotifications(connection, { action: 'clear' }, 3)
  // The cleared row still holds its source key, so publishing cannot bring it back.
  publishNotification(connection, update, 4)
  expect(list().items).toEqual([])
})

test('pages follow each other without a gap, also within one millisecond', () => {
  for (let index = 0; index < 7; index++) {
    // Five rows share time 10 and two share 20, so pages of three break between rows of equal
    // time. A cursor of time alone would skip or repeat some there.
    publishNotification(connection, run({ sourceKey: `assistant:${index}` }), index < 5 ? 10 : 20)
  }
  const seen: string[] = []
  for (let cursor = list({ limit: 3 }).nextCursor, page = list({ limit: 3 }); ;) {
    seen.push(...page.items.map(({ sourceKey }) => sourceKey))
    if (!cursor) break
    page = list({ limit: 3, cursor })
    cursor = page.nextCursor
  }
  // Seven distinct keys show that no row was lost, and a length of seven that none came twice.
  expect(new Set(seen).size).toBe(7)
  expect(seen).toHaveLength(7)
  // A page that is exactly full with nothing behind it has no cursor.
  expect(list({ limit: 7 }).nextCursor).toBeNull()
  expect(list({ limit: 0 }).items).toHaveLength(1)
  expect(list({ limit: 500 }).items).toHaveLength(7)
})

test('what is old is neither listed nor kept, and every change moves the revision', () => {
  const before = revision()
  publishNotification(connection, run(), 1)
  expect(revision()).not.toBe(before)
  // The row from time 1 is now one millisecond older than the retention allows.
  const later = 2 + NOTIFICATION_RETENTION_MS
  expect(list({}, later)).toMatchObject({ items: [], attentionCount: 0 })
  const kept = revision()
  pruneNotifications(connection, later)
  expect(revision()).not.toBe(kept)
  // Listed as of time 1000 the row would be young enough again, so an empty list proves that it
  // was deleted and not just hidden.
  expect(list().items).toEqual([])
})

test('a notification shows the titles of what it is about, and knows when that is gone', () => {
  // The chapter's title is a single blank, which displays as no subject. The session exists, but
  // no run is inserted for it.
  connection.exec(`
    INSERT INTO projects (id, title, created_at, updated_at) VALUES ('p', 'Tides', 0, 0);
    INSERT INTO chapters (id, project_id, title, created_at, updated_at) VALUES ('c', 'p', ' ', 0, 0);
    INSERT INTO ai_assistant_sessions (id, scope_type, project_id, title, created_at, updated_at)
      VALUES ('s1', 'project', 'p', 'The storm', 0, 0);`)
  // The hash stands for the text that a review has read; null leaves nothing to compare.
  const chapter = (sourceKey: NotificationSourceKey, reviewInputHash: string | null) =>
    publishNotification(
      connection,
      run({ sourceKey, target: { kind: 'chapter', projectId: 'p', chapterId: 'c', reviewInputHash } }),
      1,
    )
  publishNotification(connection, run(), 3)
  chapter('consistency:1', null)
  chapter('consistency:2', 'what was read')
  const resolved = () =>
    Object.fromEntries(
      list().items.map(({ id, sourceKey }) => [sourceKey, !resolveNotification(connection, id).unavailable]),
    )
  // The session's row is newest and comes first; the two chapters look alike, so their order does
  // not matter.
  expect(displayNotifications(connection, list().items).map(({ display }) => display)).toEqual([
    { subject: 'The storm', context: 'Tides', sourceAt: null },
    { subject: null, context: 'Tides', sourceAt: null },
    { subject: null, context: 'Tides', sourceAt: null },
  ])
  // The run is gone. A chapter opens also when nobody can say that its review still holds.
  expect(resolved()).toEqual({ 'assistant:r1': false, 'consistency:1': true, 'consistency:2': true })
  const tellsOf = (sourceKey: string) => findListedNotification(connection, sourceKey)!
  // Without a hash a chapter is not called outdated; one that does not match the chapter makes it
  // so.
  expect(['consistency:1', 'consistency:2'].map((key) => isOutdated(connection, tellsOf(key)))).toEqual([
    false,
    true,
  ])
  // The project is only marked as deleted and its chapter row remains, yet the chapter's target
  // counts as gone. The newest row, the session's, loses the project title as its context.
  connection.exec('UPDATE projects SET deleted_at = 1')
  expect(resolved()).toMatchObject({ 'consistency:1': false })
  expect(displayNotifications(connection, [only()])[0]!.display).toMatchObject({ context: null })
})
