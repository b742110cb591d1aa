import { type Connection, type Env, noteChange, statement } from '../../runtime/index.ts'
import type { EntityPayload, EntityTable } from '../outbox/index.ts'
import { forgetStandingWords } from './recovery.ts'

interface Conflict {
  table: EntityTable
  localId: string
  operationId: string
  mine: EntityPayload
  /** The cloud's side: the next edit may replace it there before the author looks. */
  theirs: unknown
}

/** Two computers have written the same version of a row, each in other words. The author decides. */
export function openConflict(
  connection: Connection,
  { table, localId, operationId, mine, theirs }: Conflict,
  env: Env,
): void {
  statement(
    connection,
    `INSERT INTO sync_conflicts (
       id, entity_table, entity_id, local_operation_id, conflict_type, local_payload_json, remote_payload_json,
       created_at
     ) VALUES (?, ?, ?, ?, 'content-hash', ?, ?, ?)`,
  ).run(env.uuid(), table, localId, operationId, JSON.stringify(mine), JSON.stringify(theirs), env.now())
  noteChange(connection, null, 'conflicts')
}

/** The row has moved on, by the author's hand or another's: there is nothing left to decide. */
export function closeConflicts(connection: Connection, table: EntityTable, localId: string, env: Env): void {
  const { changes } = statement(
    connection,
    'UPDATE sync_conflicts SET resolved_at = ? WHERE entity_table = ? AND entity_id = ? AND resolved_at IS NULL',
  ).run(env.now(), table, localId)
  if (changes === 0) return
  forgetStandingWords(connection, table, localId)
  noteChange(connection, null, 'conflicts')
}

export function countUnresolvedConflicts(connection: Connection): number {
  return statement(connection, 'SELECT count(*) FROM sync_conflicts WHERE resolved_at IS NULL')
    .pluck()
    .get() as number
}
