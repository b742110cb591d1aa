import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import { type EntityTable, METADATA_ENTITY_REGISTRY } from './entity-registry.ts'
import { BACKOFF_BASE_MS, BACKOFF_MAX_MS, MAX_ATTEMPTS, MAX_DUE_BYTES, MAX_DUE_ROWS } from './limits.ts'

export type SyncOperationType = 'create' | 'update' | 'delete' | 'restore'

/** One row of the outbox. */
export interface SyncOperation {
  id: string
  device_id: string
  /** A registry name; an older or newer program may have left one that this build does not know. */
  entity_table: string
  entity_id: string
  operation_type: SyncOperationType
  base_version: number | null
  next_version: number
  payload_json: string
  content_hash: string | null
  created_at: number
  attempt_count: number
  next_attempt_at: number
  failure_code: string | null
  dead_at: number | null
  dead_reason: string | null
}

const NEWER_THAN_THIS = `
  newer.entity_table = operation.entity_table AND newer.entity_id = operation.entity_id
  AND (newer.next_version, newer.created_at, newer.id)
    > (operation.next_version, operation.created_at, operation.id)`

/**
 * Selects what may be sent now; its parameters are the current time and a row limit. Only the newest
 * operation of an entity is ever due, and while that one waits or is dead all older ones hold still: sent
 * alone, they would bring back a state that the author has left.
 */
export function dueOperationQuery(columns: string): string {
  return `
    SELECT ${columns} FROM sync_operations AS operation
    WHERE dead_at IS NULL AND next_attempt_at <= ?
      AND NOT EXISTS (SELECT 1 FROM sync_operations AS newer WHERE ${NEWER_THAN_THIS})
    ORDER BY operation_type <> 'delete', next_attempt_at, created_at, id
    LIMIT ?`
}

/** The due rows in the order of sending, cut where their payloads pass `maxBytes`; the first always comes. */
export function listDueOperations(
  connection: Connection,
  limit: number,
  now: number = systemEnv.now(),
  maxBytes: number = MAX_DUE_BYTES,
): SyncOperation[] {
  const candidates = connection
    .prepare(dueOperationQuery('id, octet_length(payload_json) AS bytes'))
    .all(now, Math.min(Math.max(limit, 1), MAX_DUE_ROWS)) as { id: string; bytes: number }[]
  const whole = connection.prepare('SELECT * FROM sync_operations WHERE id = ?')
  const due: SyncOperation[] = []
  let total = 0
  for (const { id, bytes } of candidates) {
    if (due.length > 0 && total + bytes > maxBytes) break
    const row = whole.get(id) as SyncOperation | undefined
    if (!row) continue
    total += bytes
    due.push(row)
  }
  return due
}

export function hasDueMetadataOperations(connection: Connection, env: Env = systemEnv): boolean {
  return connection.prepare(dueOperationQuery('1')).get(env.now(), 1) !== undefined
}

/** What was last done to an entity and is still owed to the cloud. */
export function findNewestOperation(
  connection: Connection,
  entityTable: EntityTable,
  entityId: string,
): SyncOperationType | undefined {
  return statement(
    connection,
    `SELECT operation_type FROM sync_operations WHERE entity_table = ? AND entity_id = ?
     ORDER BY next_version DESC, created_at DESC, id DESC LIMIT 1`,
  )
    .pluck()
    .get(entityTable, entityId) as SyncOperationType | undefined
}

/** What a push of this due row settles: itself and every older change of the same entity, dead ones too. */
export function coveredOperationIds(connection: Connection, row: SyncOperation): string[] {
  return statement(
    connection,
    `SELECT id FROM sync_operations WHERE entity_table = ? AND entity_id = ?
       AND (next_version, created_at, id) <= (?, ?, ?)`,
  )
    .pluck()
    .all(row.entity_table, row.entity_id, row.next_version, row.created_at, row.id) as string[]
}

export function deleteOperations(connection: Connection, ids: readonly string[]): void {
  const remove = statement(connection, 'DELETE FROM sync_operations WHERE id = ?')
  for (const id of ids) remove.run(id)
}

const TIDIED_ROWS = 500

/**
 * Every operation carries the whole row, so the newest one says it all. While sync is off nobody takes the older ones away, and
 * each chapter that is deleted numbers all behind it anew. Goes on behind a row; answers where the next time begins.
 */
export function dropSupersededOperations(connection: Connection, afterRow: number): number | undefined {
  const last = statement(
    connection,
    `SELECT max(rowid) FROM (SELECT rowid FROM sync_operations WHERE rowid > ? ORDER BY rowid LIMIT ${TIDIED_ROWS})`,
  )
    .pluck()
    .get(afterRow) as number | null
  if (last === null) return undefined
  statement(
    connection,
    `DELETE FROM sync_operations AS operation WHERE rowid > ? AND rowid <= ?
       AND EXISTS (SELECT 1 FROM sync_operations AS newer WHERE ${NEWER_THAN_THIS})`,
  ).run(afterRow, last)
  return last
}

/** Puts rows off after a failure, for a time that doubles with every attempt already made. */
export function deferOperations(
  connection: Connection,
  rows: readonly Pick<SyncOperation, 'id' | 'attempt_count'>[],
  failure: string,
  now: number = systemEnv.now(),
): void {
  const defer = connection.prepare(
    `UPDATE sync_operations
     SET attempt_count = min(attempt_count + 1, ${MAX_ATTEMPTS}), next_attempt_at = ?, failure_code = ?
     WHERE id = ?`,
  )
  for (const { id, attempt_count } of rows) {
    defer.run(now + Math.min(BACKOFF_MAX_MS, BACKOFF_BASE_MS * 2 ** attempt_count), failure, id)
  }
}

const PICTURE_AWAITED = 'picture-awaited'

/** Puts rows off until the picture that they show is in the cloud: elsewhere nothing could be seen of it. */
export function holdOperations(
  connection: Connection,
  rows: readonly Pick<SyncOperation, 'id'>[],
  until: number,
): void {
  const hold = connection.prepare(
    'UPDATE sync_operations SET next_attempt_at = ?, failure_code = ? WHERE id = ?',
  )
  for (const { id } of rows) hold.run(until, PICTURE_AWAITED, id)
}

export function releaseHeldOperations(connection: Connection): void {
  connection
    .prepare('UPDATE sync_operations SET next_attempt_at = 0, failure_code = NULL WHERE failure_code = ?')
    .run(PICTURE_AWAITED)
}

/** Retires rows that the backend will never take; they stay for inspection and can be revived. */
export function markOperationsDead(
  connection: Connection,
  ids: readonly string[],
  deadAt: number,
  reason: string,
): void {
  const retire = connection.prepare('UPDATE sync_operations SET dead_at = ?, dead_reason = ? WHERE id = ?')
  for (const id of ids) retire.run(deadAt, reason, id)
}

/** The author asked to try again: dead rows start over, due at once. */
export function reviveDeadOperations(connection: Connection): void {
  connection
    .prepare(
      `UPDATE sync_operations SET dead_at = NULL, dead_reason = NULL, attempt_count = 0, next_attempt_at = 0,
         failure_code = NULL
       WHERE dead_at IS NOT NULL`,
    )
    .run()
}

export function countDeadOperations(connection: Connection): number {
  return connection
    .prepare('SELECT count(*) FROM sync_operations WHERE dead_at IS NOT NULL')
    .pluck()
    .get() as number
}

/** Forgets an entity altogether, where no device needs to hear of its changes any more. */
export function forgetEntityOperations(
  connection: Connection,
  entityTable: EntityTable,
  entityId: string,
): void {
  connection
    .prepare('DELETE FROM sync_operations WHERE entity_table = ? AND entity_id = ?')
    .run(entityTable, entityId)
}

/** By their tables, what selects the ids of a novel's rows; its parameter is the novel's id. */
const ROWS_OF_PROJECT = Object.values(METADATA_ENTITY_REGISTRY).flatMap(({ table, columns, pkColumns }) => {
  const isOfProject =
    table === 'projects'
      ? 'id = ?'
      : columns.includes('project_id')
        ? 'project_id = ?'
        : pkColumns.join() === 'asset_id' && 'asset_id IN (SELECT id FROM assets WHERE project_id = ?)'
  if (!isOfProject) return []
  const ids = `SELECT ${pkColumns.join(" || ':' || ")} FROM ${table} WHERE ${isOfProject}`
  return [{ table: table as EntityTable, ids }]
})

/**
 * Forgets a novel with everything in it, just before its rows are deleted: its own deletion says it all. Should it come back,
 * every row of it is new.
 */
export function forgetProjectRows(connection: Connection, projectId: string): void {
  for (const { table, ids } of ROWS_OF_PROJECT) {
    for (const [store, type, id] of [
      ['sync_operations', 'entity_table', 'entity_id'],
      ['sync_conflicts', 'entity_table', 'entity_id'],
      ['sync_entity_evidence', 'entity_type', 'local_id'],
    ])
      connection.prepare(`DELETE FROM ${store} WHERE ${type} = ? AND ${id} IN (${ids})`).run(table, projectId)
  }
}

/** To a cloud that has deleted a novel everything in it is new, should it live on. */
export function forgetKnownRowsOf(connection: Connection, projectId: string): void {
  for (const { table, ids } of ROWS_OF_PROJECT)
    connection
      .prepare(`DELETE FROM sync_entity_evidence WHERE entity_type = ? AND local_id IN (${ids})`)
      .run(table, projectId)
}

const owedIn = (table: 'chapters' | 'outline_nodes') =>
  `SELECT 1 FROM sync_operations JOIN ${table} AS placed ON placed.id = entity_id
   WHERE entity_table = '${table}' AND placed.project_id = @projectId`

/** Whether the cloud is owed a chapter or a volume of the novel: the numbers of its chapters follow from these. */
export const owesPlaces = (connection: Connection, projectId: string): boolean =>
  statement(connection, `${owedIn('chapters')} UNION ALL ${owedIn('outline_nodes')} LIMIT 1`).get({
    projectId,
  }) !== undefined

/** The rows of a novel of which the cloud is owed something. */
export function listOwedRowsOf(
  connection: Connection,
  projectId: string,
): { table: EntityTable; localId: string }[] {
  return ROWS_OF_PROJECT.flatMap(({ table, ids }) => {
    const owed = connection
      .prepare(
        `SELECT DISTINCT entity_id FROM sync_operations WHERE entity_table = ? AND entity_id IN (${ids})`,
      )
      .pluck()
      .all(table, projectId) as string[]
    return owed.map((localId) => ({ table, localId }))
  })
}
