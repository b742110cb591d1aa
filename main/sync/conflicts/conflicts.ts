import { createHash } from 'node:crypto'
import { isRecord, parsedJson } from '../../../shared/json.ts'
import { IPC_ERROR_TOKENS } from '../../../shared/requests/index.ts'
import { AUTHOR_WORDS } from '../../../shared/sync/author-words.ts'
import type { ConflictRequests, NamedRow, SyncConflictView } from '../../../shared/sync/conflicts.ts'
import { AppIpcError } from '../../ipc/index.ts'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import {
  computeSyncContentHash,
  type EntityPayload,
  type EntityTable,
  getVaultOwner,
  recordEntityUpdate,
  snapshotEntityPayload,
} from '../outbox/index.ts'
import { closeConflicts } from '../rows/conflicts.ts'
import { keepForRecovery } from '../rows/recovery.ts'
import { replaceRow, writeJoinedRow } from '../rows/take-in.ts'
import { hasSameWords } from '../rows/words.ts'
import { isStructured, novelTitleOf, readableText, titleOf } from './texts-of.ts'

interface OpenConflict {
  id: string
  table: EntityTable
  localId: string
  createdAt: number
  mine: EntityPayload
  theirs: EntityPayload
}

const PAGE_LENGTH = 20

/** A row that was deleted since is no question any more: its deletion goes to the cloud. */
function listOpen(connection: Connection, id?: string): OpenConflict[] {
  const rows = connection
    .prepare(
      `SELECT id, entity_table AS "table", entity_id AS localId, created_at AS createdAt,
         remote_payload_json AS theirs
       FROM sync_conflicts WHERE resolved_at IS NULL AND (@id IS NULL OR id = @id) ORDER BY created_at DESC, id`,
    )
    .all({ id: id ?? null }) as (Omit<OpenConflict, 'mine' | 'theirs'> & { theirs: string })[]
  return rows.flatMap((row) => {
    const mine = snapshotEntityPayload(connection, row.table, row.localId)
    const theirs = parsedJson(row.theirs)
    return mine && mine.deleted_at === null && isRecord(theirs) ? [{ ...row, mine, theirs }] : []
  })
}

const nameOf = (connection: Connection, { id, table, mine, createdAt }: OpenConflict): NamedRow => ({
  id,
  title: titleOf(connection, table, mine),
  novelTitle: novelTitleOf(connection, mine),
  createdAt,
})

export function listSyncConflicts(
  connection: Connection,
  offset = 0,
): ConflictRequests['syncConflictList']['result'] {
  const open = listOpen(connection)
  const shown = open.slice(offset, offset + PAGE_LENGTH)
  return { items: shown.map((conflict) => nameOf(connection, conflict)), total: open.length }
}

/** The texts that differ. Where none does, nobody has to be asked: the cloud's row stands. */
export function readSyncConflict(
  connection: Connection,
  id: string,
  env: Env = systemEnv,
): SyncConflictView | null {
  const [conflict] = listOpen(connection, id)
  if (!conflict) return null
  const { table, localId, mine, theirs } = conflict
  const texts = AUTHOR_WORDS[table]
    .map((column) => ({
      column,
      mine: readableText(column, mine[column]),
      theirs: readableText(column, theirs[column]),
      isWhole: isStructured(column),
    }))
    .filter((text) => text.mine !== text.theirs)
  if (texts.length > 0) return { ...nameOf(connection, conflict), evidenceId: evidenceOf(conflict), texts }
  const remote = { entityType: table, localId, payload: theirs, version: theirs.version as number }
  const contentHash = computeSyncContentHash(table, theirs)
  replaceRow(connection, { ...remote, contentHash, deleted: false, permanentlyDeleted: false }, mine, env)
  return null
}

/** Changes with either side: nobody decides about words that they have not seen. */
const evidenceOf = ({ id, table, mine, theirs }: OpenConflict): string =>
  createHash('sha256')
    .update([id, ...[mine, theirs].map((row) => computeSyncContentHash(table, row))].join())
    .digest('hex')

/**
 * Writes what the author has chosen over both sides, as any other change of theirs. What was not chosen stays in the trash.
 * Merely closing the question would leave the computers with different words.
 */
export function resolveSyncConflict(
  connection: Connection,
  { id, evidenceId, choice, mergedJson }: ConflictRequests['syncConflictResolve']['input'],
  env: Env = systemEnv,
): void {
  const [conflict] = listOpen(connection, id)
  // Pressed twice, it is decided already.
  if (!conflict) return
  if (evidenceOf(conflict) !== evidenceId) throw new AppIpcError('CONFLICT', IPC_ERROR_TOKENS.conflict)
  const { table, localId, mine, theirs } = conflict
  const merged = choice === 'merged' ? parsedJson(mergedJson ?? '') : {}
  const chosen = AUTHOR_WORDS[table].map((column): [string, unknown] => {
    if (choice !== 'merged') return [column, choice === 'local' ? mine[column] : theirs[column]]
    const text = isRecord(merged) ? merged[column] : undefined
    const side = [mine, theirs].find((row) => readableText(column, row[column]) === text)
    if (side) return [column, side[column]]
    return [column, typeof text === 'string' && !isStructured(column) ? text : mine[column]]
  })
  const payload = { ...mine, ...Object.fromEntries(chosen.filter(([, value]) => value !== undefined)) }
  const owner = getVaultOwner(connection) ?? ''
  for (const side of [mine, theirs])
    if (!hasSameWords(table, side, payload))
      keepForRecovery(connection, { owner, table, localId, payload: side, reason: 'conflict-deleted' }, env)
  const version = Math.max(mine.version as number, theirs.version as number)
  writeJoinedRow(connection, { entityType: table, localId, payload, version }, env)
  recordEntityUpdate(connection, table, localId, env)
  closeConflicts(connection, table, localId, env)
}

export function pruneResolvedConflicts(connection: Connection, maxAgeMs: number, now: number): void {
  connection.prepare('DELETE FROM sync_conflicts WHERE resolved_at < ?').run(now - maxAgeMs)
}
