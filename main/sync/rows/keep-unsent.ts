import { createHash } from 'node:crypto'
import { AUTHOR_WORDS } from '../../../shared/sync/author-words.ts'
import { captureChapterRecovery, captureRecoveryGraph, hasUnsentText } from '../../novel/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import {
  entityIdOf,
  type EntityPayload,
  type EntityTable,
  findNewestOperation,
  getVaultOwner,
  listOwedRowsOf,
  readKnownCopy,
  snapshotEntityPayload,
  tombstoneEntity,
} from '../outbox/index.ts'
import { keepForRecovery, keepLostRow } from './recovery.ts'
import { hasWordsOf } from './words.ts'

/**
 * Keeps what no other computer has of a novel that is about to go without its author having looked at it here: chapters as
 * deleted chapters once their text is here, everything else as texts that sync has replaced.
 */
export function keepUnsentWords(connection: Connection, projectId: string, env: Env = systemEnv): void {
  const owner = getVaultOwner(connection)
  if (owner === null) return
  const deletedAt = connection.prepare('SELECT deleted_at FROM projects WHERE id = ?').pluck().get(projectId)
  for (const { table, localId } of listOwedRowsOf(connection, projectId)) {
    const payload = readUnseen(connection, owner, { table, localId, deletedAt })
    if (payload) keepLostRow(connection, { owner, table, localId, payload }, env)
  }
  keepResumeNote(connection, owner, projectId, env)
  const chapters = connection.prepare('SELECT id FROM chapters WHERE project_id = ? AND deleted_at IS NULL')
  for (const id of chapters.pluck().all(projectId) as string[])
    if (hasUnsentText(connection, id)) captureChapterRecovery(connection, id, 'remote-delete', env)
}

/** A row whose words the cloud has never had. */
function readUnseen(
  connection: Connection,
  owner: string,
  { table, localId, deletedAt }: { table: EntityTable; localId: string; deletedAt: unknown },
): EntityPayload | undefined {
  const payload = readWritten(connection, table, localId, deletedAt)
  const { confirmedWords } = readKnownCopy(connection, owner, table, localId)
  return payload && !hasWordsOf(table, payload, confirmedWords) ? payload : undefined
}

/** A living row with words of its author, or one that went to the trash with its novel, at `deletedAt`. */
function readWritten(
  connection: Connection,
  table: EntityTable,
  localId: string,
  deletedAt: unknown = null,
): EntityPayload | undefined {
  const payload = snapshotEntityPayload(connection, table, localId)
  const isThere = payload?.deleted_at === null || payload?.deleted_at === deletedAt
  return payload && isThere && AUTHOR_WORDS[table].some((column) => payload[column]) ? payload : undefined
}

/**
 * A chapter that goes before its text has come leaves no copy. What was written here about its story is kept by itself, also what
 * was sent: whoever deleted the chapter may not have heard of it.
 */
export function keepOwnFacts(connection: Connection, chapterId: string, env: Env): void {
  const owner = getVaultOwner(connection)
  if (owner === null) return
  const facts = captureRecoveryGraph(connection, chapterId)
  for (const table of Object.keys(facts) as (keyof typeof facts)[])
    for (const fact of facts[table]) {
      const localId = entityIdOf(table, fact)
      const payload = readWritten(connection, table, localId)
      const isOwn =
        findNewestOperation(connection, table, localId) !== undefined ||
        readKnownCopy(connection, owner, table, localId).attemptedVersion === payload?.version
      if (payload && isOwn) keepForRecovery(connection, { owner, table, localId, payload }, env)
    }
}

/**
 * Whoever deletes a skill deletes the references that they know. Those that another computer had added live on, where nobody sees
 * them. They go at the skill's own moment, so that they come back with it. For when nothing more is on its way: until the
 * cloud has taken the skill's deletion, that may still lose.
 */
export function letLostReferencesGo(connection: Connection, owner: string, env: Env): void {
  const table = 'user_skill_reference_contents'
  const lost = statement(
    connection,
    `SELECT one.id AS localId, skill.deleted_at AS deletedAt
     FROM ${table} one JOIN user_skill_contents skill ON skill.id = one.skill_id
     WHERE one.deleted_at IS NULL AND skill.deleted_at IS NOT NULL AND NOT EXISTS (
       SELECT 1 FROM sync_operations WHERE entity_table = 'user_skill_contents' AND entity_id = skill.id)`,
  ).all() as { localId: string; deletedAt: number }[]
  for (const { localId, deletedAt } of lost) {
    const payload = snapshotEntityPayload(connection, table, localId)!
    keepForRecovery(connection, { owner, table, localId, payload }, env)
    tombstoneEntity(connection, table, localId, { ...env, now: () => deletedAt })
  }
}

/** Where its author wanted to go on: that note never leaves this computer. */
function keepResumeNote(connection: Connection, owner: string, projectId: string, env: Env): void {
  const payload = connection
    .prepare(
      `SELECT title, writing_resume_note FROM projects JOIN project_open_state ON project_id = id
       WHERE id = ? AND trim(writing_resume_note) <> ''`,
    )
    .get(projectId) as { title: string; writing_resume_note: string } | undefined
  if (!payload) return
  const hash = createHash('sha256').update(JSON.stringify(payload)).digest('hex')
  keepForRecovery(connection, { owner, table: 'projects', localId: projectId, payload, hash }, env)
}
