import type { CloudCleanup } from '../../../shared/sync/health.ts'
import { type Connection, type Env, noteChange, statement, systemEnv } from '../../runtime/index.ts'
import { readFeedAnew, readSeenCursor } from './cursors.ts'
import { getVaultOwner, isSyncOn } from './identity.ts'
import { BACKOFF_BASE_MS, BACKOFF_MAX_MS, MAX_ATTEMPTS } from './limits.ts'

type DeletedKind = 'chapter' | 'project'

interface Content {
  kind: DeletedKind
  id: string
  projectId: string
  title: unknown
  /** How far the cloud's feed had been read: what others have written since is not meant. */
  knownCursor?: string
  /** The same for the texts of its chapters, which are read by themselves. */
  textCursors?: Record<string, string>
}

/** One unfinished deletion of the same thing is enough. */
function enqueueContentDeletion(connection: Connection, owner: string, content: Content, env: Env): void {
  const { kind, id, title, ...payload } = content
  statement(
    connection,
    `INSERT INTO cloud_deletion_outbox (id, owner_user_id, kind, dedupe_key, payload_json, display_title, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?)
     ON CONFLICT (owner_user_id, kind, dedupe_key) WHERE cloud_stage <> 'complete' DO NOTHING`,
  ).run(env.uuid(), owner, kind, id, JSON.stringify(payload), title ?? '', env.now())
}

/** Queues the deletion of a chapter's text in the cloud, in the write that deletes the chapter here. */
export function enqueueChapterDeletion(
  connection: Connection,
  { chapterId, projectId }: { chapterId: string; projectId: string },
  env: Env = systemEnv,
): void {
  const owner = getVaultOwner(connection)
  if (owner === null) return
  const title = statement(connection, 'SELECT title FROM chapters WHERE id = ?').pluck().get(chapterId)
  enqueueContentDeletion(connection, owner, { kind: 'chapter', id: chapterId, projectId, title }, env)
}

/**
 * Queues the deletion of a novel in the cloud, in the write that deletes it here for good. While sync is off that concerns
 * this computer alone: whoever stops syncing an old one and empties its trash wants the novels elsewhere. Once sync is on
 * again, the cloud's copy comes back.
 */
export function enqueueProjectDeletion(
  connection: Connection,
  projectId: string,
  env: Env = systemEnv,
): void {
  const owner = getVaultOwner(connection)
  if (owner === null) return
  if (!isSyncOn(connection)) {
    readFeedAnew(connection)
    return
  }
  const title = statement(connection, 'SELECT title FROM projects WHERE id = ?').pluck().get(projectId)
  const texts = connection
    .prepare(
      `SELECT chapters.id, coalesce(state.server_cursor, '0') FROM chapters
       LEFT JOIN chapter_yjs_sync_state AS state ON state.chapter_id = chapters.id
       WHERE chapters.project_id = ? AND chapters.deleted_at IS NULL`,
    )
    .raw()
    .all(projectId) as [string, string][]
  const known = { knownCursor: readSeenCursor(connection), textCursors: Object.fromEntries(texts) }
  enqueueContentDeletion(
    connection,
    owner,
    { kind: 'project', id: projectId, projectId, title, ...known },
    env,
  )
}

/** A deletion that the cloud has not finished. */
export interface CloudDeletion {
  id: string
  kind: DeletedKind
  targetId: string
  knownCursor: string
  textCursors: ReadonlyMap<string, string>
  attempts: number
}

const DUE = `cloud_deletion_outbox AS deletion
  WHERE owner_user_id = ? AND kind <> 'media_object' AND cloud_stage <> 'complete' AND next_attempt_at <= ?
    -- The cloud first hears that the chapter is deleted at all.
    AND NOT EXISTS (SELECT 1 FROM sync_operations WHERE entity_table = 'chapters' AND entity_id = deletion.dedupe_key)`

export function listDueCloudDeletions(
  connection: Connection,
  { owner, now, limit }: { owner: string; now: number; limit: number },
): CloudDeletion[] {
  const deletions = statement(
    connection,
    `SELECT id, kind, dedupe_key AS targetId, coalesce(payload_json ->> 'knownCursor', '0') AS knownCursor,
       coalesce(payload_json -> 'textCursors', '{}') AS textCursors, attempts FROM ${DUE}
     ORDER BY next_attempt_at, created_at, id LIMIT ?`,
  ).all(owner, now, limit) as (Omit<CloudDeletion, 'textCursors'> & { textCursors: string })[]
  return deletions.map((deletion) => ({
    ...deletion,
    textCursors: new Map(Object.entries(JSON.parse(deletion.textCursors) as Record<string, string>)),
  }))
}

export function hasDueCloudDeletions(connection: Connection, owner: string, now: number): boolean {
  return statement(connection, `SELECT 1 FROM ${DUE} LIMIT 1`).get(owner, now) !== undefined
}

export const CLOUD_DELETION_STAGES = ['rehome', 'metadata', 'resources', 'complete'] as const

/** What the cloud says of a deletion that it has taken. */
export interface CloudDeletionReceipt {
  commandId: string
  stage: (typeof CLOUD_DELETION_STAGES)[number]
  freedBytes: number
  /** It lives on elsewhere. */
  isKept: boolean
}

/** From one question how far a deletion has come to the next. */
const POLL_MS = 2_000

export function recordCloudDeletionReceipt(
  connection: Connection,
  id: string,
  { commandId, stage, freedBytes }: CloudDeletionReceipt,
  now: number,
): void {
  noteChange(connection, null, 'conflicts')
  statement(
    connection,
    `UPDATE cloud_deletion_outbox SET cloud_command_id = ?, cloud_stage = ?, freed_metadata_bytes = ?,
       last_error_code = NULL, next_attempt_at = ?, completed_at = ? WHERE id = ?`,
  ).run(commandId, stage, freedBytes, now + POLL_MS, stage === 'complete' ? now : null, id)
}

export function recordCloudDeletionFailure(
  connection: Connection,
  { id, attempts }: Pick<CloudDeletion, 'id' | 'attempts'>,
  failure: string,
  now: number,
): void {
  noteChange(connection, null, 'conflicts')
  const delay = Math.min(BACKOFF_MAX_MS, BACKOFF_BASE_MS * 2 ** attempts)
  statement(
    connection,
    'UPDATE cloud_deletion_outbox SET attempts = ?, next_attempt_at = ?, last_error_code = ? WHERE id = ?',
  ).run(Math.min(attempts + 1, MAX_ATTEMPTS), now + delay, failure, id)
}

/** How far the deletion of a novel has come that was deleted here for good; undefined when it never was. */
export function findPurgeStage(connection: Connection, projectId: string): string | undefined {
  return statement(
    connection,
    `SELECT cloud_stage FROM cloud_deletion_outbox WHERE kind = 'project' AND dedupe_key = ?
     ORDER BY cloud_stage = 'complete' LIMIT 1`,
  )
    .pluck()
    .get(projectId) as string | undefined
}

/** What was deleted lives on elsewhere. */
export function forgetCloudDeletion(connection: Connection, kind: DeletedKind, id: string): void {
  statement(connection, 'DELETE FROM cloud_deletion_outbox WHERE kind = ? AND dedupe_key = ?').run(kind, id)
}

/** In another dataset no cursor holds: whatever others have written there is wanted. */
export function forgetKnownCursors(connection: Connection, owner: string): void {
  connection
    .prepare(
      `UPDATE cloud_deletion_outbox SET payload_json = json_remove(payload_json, '$.knownCursor'), next_attempt_at = 0
       WHERE owner_user_id = ? AND kind = 'project'`,
    )
    .run(owner)
}

/** A deletion that takes no longer than this is worth no word. */
const LATE_MS = 60_000

/** What is still in the cloud although it was deleted a while ago, the latest first; nothing while sync is off. */
export function listLateCloudDeletions(connection: Connection, env: Env = systemEnv): CloudCleanup[] {
  if (!isSyncOn(connection)) return []
  const deletions = connection
    .prepare(
      `SELECT id, display_title AS title, cloud_stage AS stage, last_error_code AS failure, created_at AS createdAt
       FROM cloud_deletion_outbox
       WHERE owner_user_id = ? AND kind <> 'media_object' AND cloud_stage <> 'complete' AND created_at < ?
       ORDER BY created_at DESC, id LIMIT 100`,
    )
    .all(getVaultOwner(connection) ?? '', env.now() - LATE_MS) as (Omit<CloudCleanup, 'isUnderway'> & {
    stage: string
  })[]
  return deletions.map(({ stage, ...deletion }) => ({ ...deletion, isUnderway: stage !== 'queued' }))
}

/** The author does not want to wait for the next attempt. */
export function retryCloudDeletion(connection: Connection, id: string): void {
  connection
    .prepare('UPDATE cloud_deletion_outbox SET next_attempt_at = 0, attempts = 0 WHERE id = ?')
    .run(id)
}
