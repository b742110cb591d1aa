/*
 * Tells where notifications lead and by which titles to show them. Whether a target still exists
 * is asked of the database on each call, by its kind, and whether a chapter's review still holds
 * is asked through the port. Titles are fetched for the entire list at once and matched to the
 * records in memory, so a longer list needs no more queries.
 */
import type {
  DisplayedNotification,
  NotificationRecord,
  NotificationTarget,
} from '../../../shared/notifications/requests.ts'
import type { Connection } from '../../runtime/index.ts'
import { notificationPorts } from './ports.ts'
import { getNotification } from './read.ts'

/** Where a notification leads now; what it was about may be gone. */
export function resolveNotification(
  connection: Connection,
  id: string,
): { target: NotificationTarget | null; unavailable: boolean } {
  const notification = getNotification(connection, id)
  const isAvailable = notification !== null && isTargetAvailable(connection, notification)
  return { target: isAvailable ? notification.target : null, unavailable: !isAvailable }
}

/**
 * A null target is unavailable. Chapters and batches also need their project undeleted, and the
 * project id in the target must be the one they belong to.
 */
export function isTargetAvailable(
  connection: Connection,
  { target }: Pick<NotificationRecord, 'target'>,
): boolean {
  // EXISTS gives exactly one row with 0 or 1, and pluck returns that number bare. Values bind by
  // position, so each case lists its ids in the order of the question marks.
  const exists = (sql: string, ...values: string[]) =>
    connection.prepare(`SELECT EXISTS (${sql})`).pluck().get(values) === 1
  switch (target?.kind) {
    case undefined:
      return false
    case 'chapter':
      return exists(
        `SELECT 1 FROM chapters JOIN projects ON projects.id = chapters.project_id
         WHERE chapters.id = ? AND projects.id = ?
           AND chapters.deleted_at IS NULL AND projects.deleted_at IS NULL`,
        target.chapterId,
        target.projectId,
      )
    // The run must belong to the named session. No project is consulted, so a session stays
    // available after its project is deleted.
    case 'session':
      return exists(
        'SELECT 1 FROM ai_assistant_runs WHERE id = ? AND session_id = ?',
        target.runId,
        target.sessionId,
      )
    case 'batch':
      return exists(
        `SELECT 1 FROM hosted_batches JOIN projects ON projects.id = hosted_batches.project_id
         WHERE hosted_batches.id = ? AND projects.id = ? AND projects.deleted_at IS NULL`,
        target.batchId,
        target.projectId,
      )
    // These point at no row that could be gone.
    case 'update':
    case 'release-notes':
      return true
  }
}

/** Whether a chapter, or what the story says before it, has changed since the review of which this tells. */
export function isOutdated(
  connection: Connection,
  { target, sourceKey }: Pick<NotificationRecord, 'target' | 'sourceKey'>,
): boolean {
  // Only a chapter target with an input hash can be outdated. The hash is not compared here; the
  // port decides.
  if (target?.kind !== 'chapter' || target.reviewInputHash === null) return false
  // The port wants the bare job id: 'consistency:42' becomes '42', and a key without that prefix
  // passes unchanged. Until the port is connected it answers false, so such a notification counts
  // as outdated.
  return !notificationPorts.isReviewCurrent(connection, sourceKey.replace(/^consistency:/, ''))
}

/**
 * The row shape common to the three title queries; a batch query fills sourceAt, the other two
 * fill context.
 */
interface Titles {
  id: string
  subject: string | null
  context?: string | null
  sourceAt?: number
}

/** Adds the titles that an author knows the subjects by, with one query for each kind of target. */
export function displayNotifications(
  connection: Connection,
  records: readonly NotificationRecord[],
): DisplayedNotification[] {
  // Records of other kinds give an empty array, which flatMap drops. The check for a deleted
  // project sits in the join, not in WHERE, so a session without a live project keeps its own
  // title and merely has no context.
  const sessions = titlesFor(
    connection,
    records.flatMap(({ target }) => (target?.kind === 'session' ? target.sessionId : [])),
    `SELECT ai_assistant_sessions.id, ai_assistant_sessions.title AS subject, projects.title AS context
     FROM ai_assistant_sessions
     LEFT JOIN projects ON projects.id = ai_assistant_sessions.project_id AND projects.deleted_at IS NULL
     WHERE ai_assistant_sessions.id`,
  )
  // Unlike sessions, chapters need a live project: the inner join leaves out those whose project
  // is deleted, and they get no titles.
  const chapters = titlesFor(
    connection,
    records.flatMap(({ target }) => (target?.kind === 'chapter' ? target.chapterId : [])),
    `SELECT chapters.id, chapters.title AS subject, projects.title AS context
     FROM chapters JOIN projects ON projects.id = chapters.project_id
     WHERE chapters.deleted_at IS NULL AND projects.deleted_at IS NULL AND chapters.id`,
  )
  // A batch is shown by the title of its project, together with its creation time.
  const batches = titlesFor(
    connection,
    records.flatMap(({ target }) => (target?.kind === 'batch' ? target.batchId : [])),
    `SELECT hosted_batches.id, projects.title AS subject, hosted_batches.created_at AS sourceAt
     FROM hosted_batches JOIN projects ON projects.id = hosted_batches.project_id
     WHERE projects.deleted_at IS NULL AND hosted_batches.id`,
  )
  const titlesOf = (target: NotificationTarget | null): Omit<Titles, 'id'> | undefined => {
    switch (target?.kind) {
      case 'session':
        return sessions.get(target.sessionId)
      case 'chapter':
        return chapters.get(target.chapterId)
      case 'batch':
        return batches.get(target.batchId)
      case 'update':
      case 'release-notes':
        return { subject: target.version }
      case undefined:
        return undefined
    }
  }
  return records.map((record) => {
    // A record whose subject is not found stays in the list, with null in all three display
    // fields.
    const { subject, context, sourceAt } = titlesOf(record.target) ?? {}
    return {
      ...record,
      display: {
        subject: subject?.trim() || null,
        context: context?.trim() || null,
        sourceAt: sourceAt ?? null,
      },
    }
  })
}

/** `query` ends with the column that holds the id. */
function titlesFor(connection: Connection, ids: readonly string[], query: string): Map<string, Titles> {
  // Without ids of this kind the query is skipped altogether.
  if (ids.length === 0) return new Map()
  // All ids travel as one JSON parameter, so the statement text is the same for any number of
  // them. Repeated ids do no harm, since IN returns a row once.
  const rows = connection
    .prepare(`${query} IN (SELECT value FROM json_each(?))`)
    .all(JSON.stringify(ids)) as Titles[]
  return new Map(rows.map((row) => [row.id, row]))
}
