import { createHash } from 'node:crypto'
import { isRecord, parsedJson } from '../../../shared/json.ts'
import { IPC_ERROR_TOKENS } from '../../../shared/requests/index.ts'
import { AUTHOR_WORDS } from '../../../shared/sync/author-words.ts'
import type { ConflictRequests, NamedRow, SyncConflictView } from '../../../shared/sync/conflicts.ts'
import { AppIpcError } from '../../ipc/index.ts'
import { novelPorts } from '../../novel/index.ts'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { joinSkillReferences } from '../../skills/index.ts'
import { type EntityPayload, type EntityTable, getVaultOwner, recordEntityUpdate } from '../outbox/index.ts'
import { closeConflicts, listOpenConflicts, type OpenConflict } from '../rows/conflicts.ts'
import { forgetKeptWords, keepForRecovery } from '../rows/recovery.ts'
import { hasSameWords, sentWordsOf } from '../rows/words.ts'
import { writeJoinedRow } from '../rows/write-row.ts'
import { isStructured, nameOf, readableText } from './texts-of.ts'

const PAGE_LENGTH = 20

const findOpen = (connection: Connection, wanted: string) =>
  listOpenConflicts(connection).find(({ id }) => id === wanted)

const named = (connection: Connection, { id, table, mine, createdAt }: OpenConflict): NamedRow => ({
  id,
  ...nameOf(connection, table, mine),
  createdAt,
})

export function listSyncConflicts(
  connection: Connection,
  offset = 0,
): ConflictRequests['syncConflictList']['result'] {
  const open = listOpenConflicts(connection)
  const shown = open.slice(offset, offset + PAGE_LENGTH)
  return { items: shown.map((conflict) => named(connection, conflict)), total: open.length }
}

/** The texts that differ. Where none does, nobody has to be asked: the cloud's row stands. */
export function readSyncConflict(
  connection: Connection,
  id: string,
  env: Env = systemEnv,
): SyncConflictView | null {
  const conflict = findOpen(connection, id)
  if (!conflict) return null
  const { table, mine, theirs } = conflict
  const texts = AUTHOR_WORDS[table]
    .map((column) => ({
      column,
      mine: readableText(column, mine[column]),
      theirs: readableText(column, theirs[column]),
      isWhole: isStructured(column),
    }))
    .filter((text) => text.mine !== text.theirs)
  if (texts.length > 0) return { ...named(connection, conflict), evidenceId: evidenceOf(conflict), texts }
  decide(connection, conflict, sentWordsOf(table, theirs), env)
  return null
}

/** Changes with either side: nobody decides about words that they have not seen. */
const evidenceOf = ({ id, table, mine, theirs }: OpenConflict): string =>
  createHash('sha256')
    .update(JSON.stringify([id, ...[mine, theirs].map((row) => sentWordsOf(table, row))]))
    .digest('hex')

export function resolveSyncConflict(
  connection: Connection,
  { id, evidenceId, choice, mergedJson }: ConflictRequests['syncConflictResolve']['input'],
  env: Env = systemEnv,
): void {
  const conflict = findOpen(connection, id)
  // Pressed twice, it is decided already.
  if (!conflict) return
  if (evidenceOf(conflict) !== evidenceId) throw new AppIpcError('CONFLICT', IPC_ERROR_TOKENS.conflict)
  const { table, mine, theirs } = conflict
  if (choice !== 'merged') {
    decide(connection, conflict, sentWordsOf(table, choice === 'local' ? mine : theirs), env)
    return
  }
  const merged = parsedJson(mergedJson ?? '')
  if (!isRecord(merged)) throw new AppIpcError('VALIDATION_FAILED', IPC_ERROR_TOKENS.validation)
  decide(connection, conflict, mergedWords(conflict, merged), env)
}

function mergedWords({ table, mine, theirs }: OpenConflict, merged: EntityPayload): EntityPayload {
  const columns: readonly string[] = AUTHOR_WORDS[table]
  const chosen = columns.map((column): [string, unknown] => {
    const text = merged[column]
    const side = [mine, theirs].find((row) => readableText(column, row[column]) === text)
    if (side) return [column, side[column]]
    return [column, typeof text === 'string' && !isStructured(column) ? text : mine[column]]
  })
  const words = Object.fromEntries(chosen.filter(([, value]) => value !== undefined))
  if (mine.action === undefined) return words
  // Whoever takes over that something has ended, ends it; whoever writes something of their own says that it holds.
  const side = [mine, theirs].find((row) => columns.every((column) => row[column] === words[column]))
  return { ...words, action: side?.action ?? 'set' }
}

/**
 * Writes what the author has chosen over both sides, as any other change of theirs. What was not chosen stays in the trash.
 * Merely closing the question would leave the computers with different words.
 */
function decide(
  connection: Connection,
  { table, localId, mine, theirs }: OpenConflict,
  words: EntityPayload,
  env: Env,
): void {
  const payload = { ...mine, ...words }
  const owner = getVaultOwner(connection) ?? ''
  for (const side of [mine, theirs])
    if (!hasSameWords(table, side, payload)) {
      // They were kept when the question came up, and for another reason.
      forgetKeptWords(connection, table, localId, side)
      if (!holdsAllOf(table, payload, side))
        keepForRecovery(connection, { owner, table, localId, payload: side, reason: 'conflict-deleted' }, env)
    }
  const version = Math.max(mine.version as number, theirs.version as number)
  writeJoinedRow(connection, { entityType: table, localId, payload, version }, env)
  recordEntityUpdate(connection, table, localId, env)
  closeConflicts(connection, table, localId, env)
  // What holds at the end of the book follows from these rows.
  if (table === 'asset_relation_changes' || table === 'asset_state_deltas')
    novelPorts.rebuildStoryProjections(connection, payload.project_id as string)
  // The assistant follows what was chosen at once, also while the cloud is out of reach.
  if (table === 'user_skill_reference_contents') joinSkillReferences(connection, env)
}

/** Whether each paragraph of a side stands in what was chosen, in its order, as it does where both are joined. */
function holdsAllOf(table: EntityTable, chosen: EntityPayload, side: EntityPayload): boolean {
  const { action, ...words } = sentWordsOf(table, side)
  if (action !== chosen.action) return false
  return Object.entries(words).every(([column, value]) => {
    if (isStructured(column)) return !value || value === chosen[column]
    const lines = readableText(column, chosen[column]).split('\n')
    let at = 0
    return readableText(column, value)
      .split('\n')
      .filter((line) => line.trim() !== '')
      .every((line) => (at = lines.indexOf(line, at) + 1) > 0)
  })
}

export function pruneResolvedConflicts(connection: Connection, maxAgeMs: number, now: number): void {
  connection.prepare('DELETE FROM sync_conflicts WHERE resolved_at < ?').run(now - maxAgeMs)
}
