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
  /** How far the cloud's feed had been read: what was written since is not meant. */
  knownCursor?: string
  texts: KnownTexts
}

/** What was known of the texts that go. */
interface KnownTexts {
  /** How far each had been read in the cloud, by its chapter. */
  textCursors: Record<string, string>
  /** What this computer has sent itself and not read back. */
  ownUpdateIds: string[]
}

/** One unfinished deletion of the same thing is enough. */
function enqueueContentDeletion(connection: Connection, owner: string, content: Content, env: Env): void {
  const { kind, id, title, texts, ...rest } = content
  const payload = { ...rest, ...texts }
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
  const texts = readKnownTexts(connection, [chapterId])
  enqueueContentDeletion(connection, owner, { kind: 'chapter', id: chapterId, projectId, title, texts }, env)
}

function readKnownTexts(connection: Connection, chapterIds: readonly string[]): KnownTexts {
  const ids = JSON.stringify(chapterIds)
  const cursors = statement(
    connection,
    `SELECT value, coalesce(server_cursor, '0') FROM json_each(?)
     LEFT JOIN chapter_yjs_sync_state ON chapter_id = value`,
  )
  const own = statement(
    connection,
    'SELECT id FROM chapter_unsettled_updates WHERE chapter_id IN (SELECT value FROM json_each(?))',
  )
  return {
    textCursors: Object.fromEntries(cursors.raw().all(ids) as [string, string][]),
    ownUpdateIds: own.pluck().all(ids) as string[],
  }
}

/** Of a novel. What was known of chapters that were deleted just before it stands with their own deletions. */
function readKnownTextsOf(connection: Connection, projectId: string): KnownTexts {
  const chapterIds = connection
    .prepare('SELECT id FROM chapters WHERE project_id = ? AND deleted_at IS NULL')
    .pluck()
    .all(projectId) as string[]
  const deleted = connection
    .prepare(
      `SELECT payload_json FROM cloud_deletion_outbox
       WHERE kind = 'chapter' AND cloud_stage <> 'complete' AND payload_json ->> 'projectId' = ?`,
    )
    .pluck()
    .all(projectId) as string[]
  const known = deleted.map((payload) => JSON.parse(payload) as Partial<KnownTexts>)
  const live = readKnownTexts(connection, chapterIds)
  return {
    textCursors: Object.assign(live.textCursors, ...known.map(({ textCursors }) => textCursors)),
    ownUpdateIds: [...live.ownUpdateIds, ...known.flatMap(({ ownUpdateIds = [] }) => ownUpdateIds)],
  }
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
  const known = { knownCursor: readSeenCursor(connection), texts: readKnownTextsOf(connection, projectId) }
  enqueueContentDeletion(
    connection,
    owner,
    { kind: 'project', id: projectId, projectId, title, ...known },
    env,
  )
}

/** A deletion that the cloud has not finished. */
export interface CloudDeletion extends KnownTexts {
  id: string
  kind: DeletedKind
  targetId: string
  knownCursor: string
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
    `SELECT id, kind, dedupe_key AS targetId, payload_json AS payload, attempts FROM ${DUE}
     ORDER BY next_attempt_at, created_at, id LIMIT ?`,
  ).all(owner, now, limit) as (Pick<CloudDeletion, 'id' | 'kind' | 'targetId' | 'attempts'> & {
    payload: string
  })[]
  return deletions.map(({ payload, ...deletion }) => {
    const known = JSON.parse(payload) as Partial<CloudDeletion>
    return {
      ...deletion,
      knownCursor: known.knownCursor ?? '0',
      textCursors: known.textCursors ?? {},
      ownUpdateIds: known.ownUpdateIds ?? [],
    }
  })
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

/** From one look whether a chapter's text may go to the next. */
const UNREAD_MS = 60_000

/** There is something to do first. */
export function postponeCloudDeletion(connection: Connection, id: string, now: number): void {
  statement(connection, 'UPDATE cloud_deletion_outbox SET next_attempt_at = ? WHERE id = ?').run(
    now + UNREAD_MS,
    id,
  )
}

/** The text of a chapter that was deleted here and is still in the cloud. */
export interface TextToFree {
  chapterId: string
  /** How far it has been read. */
  cursor: string
}

export function listTextsToFree(connection: Connection, owner: string, limit: number): TextToFree[] {
  return statement(
    connection,
    `SELECT dedupe_key AS chapterId, coalesce(payload_json -> 'textCursors' ->> dedupe_key, '0') AS cursor
     FROM cloud_deletion_outbox WHERE owner_user_id = ? AND kind = 'chapter' AND cloud_stage <> 'complete'
     ORDER BY created_at, id LIMIT ?`,
  ).all(owner, limit) as TextToFree[]
}

/** More of the text has been read, so its deletion may be tried again at once. */
export function noteTextRead(connection: Connection, { chapterId, cursor }: TextToFree): void {
  statement(
    connection,
    `UPDATE cloud_deletion_outbox SET
       payload_json = json_set(payload_json, '$.textCursors', json_object(dedupe_key, ?)), next_attempt_at = 0
     WHERE kind = 'chapter' AND dedupe_key = ? AND cloud_stage <> 'complete'`,
  ).run(cursor, chapterId)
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

/** Whoever wants all that is in the cloud wants these novels, too: it has not heard yet that they were deleted. */
export function callOffProjectDeletions(connection: Connection, owner: string): void {
  connection
    .prepare(
      "DELETE FROM cloud_deletion_outbox WHERE owner_user_id = ? AND kind = 'project' AND cloud_stage = 'queued'",
    )
    .run(owner)
}

/** In another dataset no cursor holds: whatever others have written there is wanted. */
export function forgetKnownCursors(connection: Connection, owner: string): void {
  connection
    .prepare(
      `UPDATE cloud_deletion_outbox SET
         payload_json = json_remove(payload_json, '$.knownCursor', '$.textCursors', '$.ownUpdateIds'),
         next_attempt_at = 0
       WHERE owner_user_id = ? AND kind <> 'media_object'`,
    )
    .run(owner)
}

/** A deletion that takes no longer than this is worth no word. */
const LATE_MS = 60_000

/** What is still in the cloud although it was deleted a while ago, the latest first; nothing while sync is off. */
export function listLateCloudDeletions(
  connection: Connection,
  env: Env = systemEnv,
  { offset = 0, limit = 20 } = {},
): CloudCleanup[] {
  if (!isSyncOn(connection)) return []
  const deletions = connection
    .prepare(
      `SELECT id, display_title AS title, cloud_stage AS stage, last_error_code AS failure, created_at AS createdAt
       FROM cloud_deletion_outbox
       WHERE owner_user_id = ? AND kind <> 'media_object' AND cloud_stage <> 'complete' AND created_at < ?
       ORDER BY created_at DESC, id LIMIT ? OFFSET ?`,
    )
    .all(getVaultOwner(connection) ?? '', env.now() - LATE_MS, limit, offset) as (Omit<
    CloudCleanup,
    'isUnderway'
  > & {
    stage: string
  })[]
  return deletions.map(({ stage, ...deletion }) => ({ ...deletion, isUnderway: stage !== 'queued' }))
}

/** The author does not want to wait for the next attempt. Answers whether there is such a deletion. */
export function retryCloudDeletion(connection: Connection, id: string): boolean {
  const { changes } = connection
    .prepare(
      'UPDATE cloud_deletion_outbox SET next_attempt_at = 0, attempts = 0 WHERE id = ? AND owner_user_id = ?',
    )
    .run(id, getVaultOwner(connection))
  return changes > 0
}
