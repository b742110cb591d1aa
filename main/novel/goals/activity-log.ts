/*
 * Keeps the log of what happened in the novels. `logActivity` adds a new row with each call, while
 * `upsertEditActivity` folds the checkpoints of an editing session into one row. `listActivities`
 * reads both kinds back by time, so a session that goes on moves up the list again.
 */
import type { Activity, ActivityType } from '../../../shared/novel/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'

/**
 * The aliases give the rows the names of `Activity`, so they can be returned without mapping.
 */
const ACTIVITIES = `
  SELECT id, project_id AS projectId, activity_type AS activityType, title, detail, created_at AS createdAt
  FROM activity_logs`

const DEFAULT_LIST_LENGTH = 20

/** Notes what happened in a novel, or outside any. */
export function logActivity(
  connection: Connection,
  input: { projectId?: string | null; activityType: ActivityType; title: string; detail?: string | null },
  env: Env = systemEnv,
): Activity {
  // A blank project ID is stored as null, which marks an entry outside any novel; an empty detail
  // becomes null too.
  const activity: Activity = {
    id: env.uuid(),
    projectId: input.projectId?.trim() || null,
    activityType: input.activityType,
    title: input.title,
    detail: input.detail || null,
    createdAt: env.now(),
  }
  statement(
    connection,
    `INSERT INTO activity_logs (id, project_id, activity_type, title, detail, created_at)
     VALUES (@id, @projectId, @activityType, @title, @detail, @createdAt)`,
  ).run(activity)
  return activity
}

/** One entry stands for one session of editing one chapter; each further checkpoint moves its time on. */
export function upsertEditActivity(
  connection: Connection,
  input: { projectId: string; chapterId: string; editingSessionId: string; aiTagged: boolean },
  env: Env = systemEnv,
): void {
  // The ID is built from chapter and session, so a second checkpoint meets the first one's row and
  // updates it. The title follows the latest checkpoint, whether tagged or not.
  connection
    .prepare(
      `INSERT INTO activity_logs (id, project_id, activity_type, title, detail, created_at)
       VALUES (?, ?, 'edit_chapter', ?, NULL, ?)
       ON CONFLICT (id) DO UPDATE SET title = excluded.title, created_at = excluded.created_at`,
    )
    .run(
      `edit_${input.chapterId}_${input.editingSessionId}`,
      input.projectId,
      input.aiTagged ? 'AI updated chapter content' : 'Updated chapter content',
      env.now(),
    )
}

/** The newest first, of one novel or of all. */
export function listActivities(connection: Connection, projectId?: string, limit = 0): Activity[] {
  // Zero and negative limits fall back to 20. SQLite would take a negative LIMIT as none and
  // return the whole log.
  const length = limit > 0 ? limit : DEFAULT_LIST_LENGTH
  return projectId
    ? (connection
        .prepare(`${ACTIVITIES} WHERE project_id = ? ORDER BY created_at DESC LIMIT ?`)
        .all(projectId, length) as Activity[])
    : (connection.prepare(`${ACTIVITIES} ORDER BY created_at DESC LIMIT ?`).all(length) as Activity[])
}
