/*
 * Serves stored notifications to their readers and records what the author has done with them. A
 * page and its counts share one filter, uncleared and within the retention time, while lookups by
 * id or subject apply no age limit. Reading and clearing fill only empty timestamps, so a repeated
 * call keeps the first time.
 */
import type {
  NotificationCursor,
  NotificationPage,
  NotificationRecord,
  NotificationUpdate,
} from '../../../shared/notifications/requests.ts'
import { type Connection, systemEnv } from '../../runtime/index.ts'
import { DEFAULT_PAGE_LENGTH, MAX_PAGE_LENGTH, NOTIFICATION_RETENTION_MS } from './limits.ts'
import { notificationFromRow, type NotificationRow } from './notification-row.ts'

const LISTED = 'cleared_at IS NULL AND occurred_at >= @since'

export function listNotifications(
  connection: Connection,
  { limit = DEFAULT_PAGE_LENGTH, cursor = null }: { limit?: number; cursor?: NotificationCursor | null } = {},
  now: number = systemEnv.now(),
): NotificationPage<NotificationRecord> {
  // A limit of 0 or less becomes 1, so a page has at least one row whenever one matches.
  const length = Math.min(Math.max(limit, 1), MAX_PAGE_LENGTH)
  const since = now - NOTIFICATION_RETENTION_MS
  // One row more than the page is fetched to learn whether another page follows: with length 2,
  // three rows mean that two are shown and the cursor names the second. Comparing time and id as a
  // pair, in the order of the sort, keeps rows of the same moment from being skipped or repeated.
  const rows = connection
    .prepare(
      `SELECT * FROM notifications
       WHERE ${LISTED} ${cursor ? 'AND (occurred_at, id) < (@occurredAt, @id)' : ''}
       ORDER BY occurred_at DESC, id DESC LIMIT @length + 1`,
    )
    .all({ since, length, ...cursor }) as NotificationRow[]
  // The cursor is left out here, so each page carries the counts of the entire list. An action
  // counts towards attention even when read; an unread one stops counting once it is read.
  const counts = connection
    .prepare(
      `SELECT count(*) FILTER (WHERE attention <> 'silent' AND read_at IS NULL) AS unreadCount,
         count(*) FILTER (WHERE attention = 'action') AS actionCount,
         count(*) FILTER (
           WHERE attention = 'action' OR (attention = 'unread' AND read_at IS NULL)
         ) AS attentionCount
       FROM notifications WHERE ${LISTED}`,
    )
    .get({ since }) as Pick<NotificationPage, 'unreadCount' | 'actionCount' | 'attentionCount'>
  const items = rows.slice(0, length).map(notificationFromRow)
  const last = items.at(-1)
  const nextCursor = last && rows.length > length ? { occurredAt: last.occurredAt, id: last.id } : null
  return { items, ...counts, nextCursor }
}

export function getNotification(connection: Connection, id: string): NotificationRecord | null {
  const row = connection.prepare('SELECT * FROM notifications WHERE id = ?').get(id)
  return row ? notificationFromRow(row as NotificationRow) : null
}

/** The notification of one subject, unless the author has cleared it. */
export function findListedNotification(connection: Connection, sourceKey: string): NotificationRecord | null {
  const row = connection
    .prepare('SELECT * FROM notifications WHERE source_key = ? AND cleared_at IS NULL')
    .get(sourceKey)
  return row ? notificationFromRow(row as NotificationRow) : null
}

/** What the author saw or cleared. What is cleared already stays as it is. */
export function updateNotifications(
  connection: Connection,
  input: NotificationUpdate,
  now: number = systemEnv.now(),
): void {
  // A receipt holds the revision that was seen. If an important change has raised it since, the
  // row no longer matches and stays unread.
  if ('receipts' in input) {
    const read = connection.prepare(
      `UPDATE notifications SET read_at = ?
       WHERE id = ? AND revision = ? AND read_at IS NULL AND cleared_at IS NULL`,
    )
    for (const { id, revision } of input.receipts) read.run(now, id, revision)
    return
  }
  // The column is one of two fixed names, so it can stand in the SQL text. An empty list of ids
  // matches no row, while leaving ids out covers every uncleared one.
  const column = input.action === 'read' ? 'read_at' : 'cleared_at'
  connection
    .prepare(
      `UPDATE notifications SET ${column} = @now
       WHERE cleared_at IS NULL AND ${column} IS NULL
         ${input.ids ? 'AND id IN (SELECT value FROM json_each(@ids))' : ''}`,
    )
    .run({ now, ...(input.ids && { ids: JSON.stringify(input.ids) }) })
}

export function pruneNotifications(connection: Connection, now: number = systemEnv.now()): void {
  connection.prepare('DELETE FROM notifications WHERE occurred_at < ?').run(now - NOTIFICATION_RETENTION_MS)
}
