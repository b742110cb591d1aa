import { parsedRecord } from '../../../shared/json.ts'
import { type Connection, type Env, noteChange, statement } from '../../runtime/index.ts'
import { type EntityPayload, type EntityTable, snapshotEntityPayload } from '../outbox/index.ts'
import { noteNoConflict } from '../runs/run-state.ts'
import { forgetKeptWords, forgetStandingWords, keepForRecovery } from './recovery.ts'
import { followWords, hasSameWords } from './words.ts'

// Two computers have written the same version of a row, each in other words, and the author decides. Until then each side keeps
// its words, while all else in the row goes on as ever.

/** What a row says here and in the cloud. */
interface Sides {
  mine: EntityPayload
  theirs: EntityPayload
}

interface ConflictingRow extends Sides {
  owner: string
  table: EntityTable
  localId: string
}

const OF_ROW = 'entity_table = ? AND entity_id = ? AND resolved_at IS NULL'

/** Both sides as they were when one of them last changed. */
export function findConflict(connection: Connection, table: EntityTable, localId: string): Sides | undefined {
  const found = statement(
    connection,
    `SELECT local_payload_json AS mine, remote_payload_json AS theirs FROM sync_conflicts WHERE ${OF_ROW}`,
  ).get(table, localId) as Record<keyof Sides, string> | undefined
  return found && { mine: parsedRecord(found.mine), theirs: parsedRecord(found.theirs) }
}

export function openConflict(connection: Connection, row: ConflictingRow, env: Env): void {
  const { table, localId, mine, theirs } = row
  if (findConflict(connection, table, localId)) {
    askAnew(connection, row, env)
    return
  }
  keepBoth(connection, row, env)
  statement(
    connection,
    `INSERT INTO sync_conflicts (
       id, entity_table, entity_id, conflict_type, local_payload_json, remote_payload_json, created_at
     ) VALUES (?, ?, ?, 'content-hash', ?, ?, ?)`,
  ).run(env.uuid(), table, localId, JSON.stringify(mine), JSON.stringify(theirs), env.now())
  noteChange(connection, null, 'conflicts')
}

function keepBoth(connection: Connection, row: ConflictingRow, env: Env): void {
  for (const payload of [row.mine, row.theirs]) keepForRecovery(connection, { ...row, payload }, env)
}

/** Somebody has written on who had the words of one side before their eyes. It is still one question, about what both say now. */
export function askAnew(connection: Connection, row: ConflictingRow, env: Env): void {
  const { table, localId } = row
  const before = findConflict(connection, table, localId)
  if (!before) return
  for (const words of [before.mine, before.theirs]) forgetKeptWords(connection, table, localId, words)
  keepBoth(connection, row, env)
  noteSides(connection, row, env)
}

/** As soon as both say the same, by the author's hand or another's, there is nothing left to decide. */
export function noteSides(
  connection: Connection,
  { table, localId, mine, theirs }: Omit<ConflictingRow, 'owner'>,
  env: Env,
): void {
  if (hasSameWords(table, mine, theirs)) {
    closeConflicts(connection, table, localId, env)
    return
  }
  const { changes } = statement(
    connection,
    `UPDATE sync_conflicts SET local_payload_json = ?, remote_payload_json = ? WHERE ${OF_ROW}`,
  ).run(JSON.stringify(mine), JSON.stringify(theirs), table, localId)
  if (changes > 0) noteChange(connection, null, 'conflicts')
}

export function closeConflicts(connection: Connection, table: EntityTable, localId: string, env: Env): void {
  const { changes } = statement(connection, `UPDATE sync_conflicts SET resolved_at = ? WHERE ${OF_ROW}`).run(
    env.now(),
    table,
    localId,
  )
  if (changes === 0) return
  forgetStandingWords(connection, table, localId)
  if (countUnresolvedConflicts(connection) === 0) noteNoConflict(connection)
  noteChange(connection, null, 'conflicts')
}

export interface OpenConflict extends Sides {
  id: string
  table: EntityTable
  localId: string
  createdAt: number
}

/**
 * What the author has to decide, the latest first. A deleted row is no question. Should it live again, as what a chapter told does
 * with that chapter, it is one as before.
 */
export function listOpenConflicts(connection: Connection): OpenConflict[] {
  const rows = statement(
    connection,
    `SELECT id, entity_table AS "table", entity_id AS localId, created_at AS createdAt,
       local_payload_json AS before, remote_payload_json AS theirs
     FROM sync_conflicts WHERE resolved_at IS NULL ORDER BY created_at DESC, id`,
  ).all() as (Omit<OpenConflict, keyof Sides> & { before: string; theirs: string })[]
  return rows.flatMap(({ before, theirs: stored, ...row }) => {
    const mine = snapshotEntityPayload(connection, row.table, row.localId)
    if (mine?.deleted_at !== null) return []
    // What both sides said alike has been changed here since, and is on its way.
    const theirs = followWords(row.table, parsedRecord(stored), { before: parsedRecord(before), after: mine })
    return [{ ...row, mine, theirs }]
  })
}

export const countUnresolvedConflicts = (connection: Connection): number =>
  listOpenConflicts(connection).length
