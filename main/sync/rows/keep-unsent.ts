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
import { wordsDigest } from './words.ts'

/**
 * Keeps what no other computer has of a novel that is about to go without its author having looked at it here: chapters as
 * deleted chapters once their text is here, everything else as texts that sync has replaced.
 */
export function keepUnsentWords(connection: Connection, projectId: string, env: Env = systemEnv): void {
  const owner = getVaultOwner(connection)
  if (owner === null) return
  for (const { table, localId } of listOwedRowsOf(connection, projectId)) {
    const payload = readUnseen(connection, owner, table, localId)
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
  table: EntityTable,
  localId: string,
): EntityPayload | undefined {
  const payload = snapshotEntityPayload(connection, table, localId)
  if (payload?.deleted_at !== null || !AUTHOR_WORDS[table].some((column) => payload[column])) return undefined
  const { confirmedWords } = readKnownCopy(connection, owner, table, localId)
  return wordsDigest(table, payload) === confirmedWords ? undefined : payload
}

/** A chapter that goes before its text has come leaves no copy. What was written here about its story is kept by itself. */
export function keepUnsentFacts(connection: Connection, chapterId: string, env: Env): void {
  const owner = getVaultOwner(connection)
  if (owner === null) return
  const facts = captureRecoveryGraph(connection, chapterId)
  for (const table of Object.keys(facts) as (keyof typeof facts)[])
    for (const fact of facts[table])
      keepOwedWords(connection, { owner, table, localId: entityIdOf(table, fact) }, env)
}

/** A skill was deleted elsewhere. Nobody there knew of the references that were added here, and so nobody else deletes them. */
export function letNewReferencesGo(connection: Connection, skillId: string, env: Env): void {
  const owner = getVaultOwner(connection)
  if (owner === null) return
  const table = 'user_skill_reference_contents'
  const ids = statement(connection, `SELECT id FROM ${table} WHERE skill_id = ? AND deleted_at IS NULL`)
  for (const localId of ids.pluck().all(skillId) as string[])
    if (keepOwedWords(connection, { owner, table, localId }, env))
      tombstoneEntity(connection, table, localId, env)
}

/** Answers whether the cloud is still owed words of this row. */
function keepOwedWords(
  connection: Connection,
  { owner, table, localId }: { owner: string; table: EntityTable; localId: string },
  env: Env,
): boolean {
  const isOwed = findNewestOperation(connection, table, localId) !== undefined
  const payload = isOwed && readUnseen(connection, owner, table, localId)
  if (!payload) return false
  keepForRecovery(connection, { owner, table, localId, payload }, env)
  return true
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
