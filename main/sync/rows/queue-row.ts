import { wentWithChapter } from '../../novel/index.ts'
import type { Connection, Env } from '../../runtime/index.ts'
import {
  computeSyncContentHash,
  type EntityPayload,
  type EntityTable,
  queueSyncOperation,
  snapshotEntityPayload,
} from '../outbox/index.ts'

interface WholeRow {
  entityTable: EntityTable
  entityId: string
  payload: EntityPayload
  deviceId: string
}

/**
 * The row as the cloud is to have it. What only went with its chapter lives there: every device takes it back by itself, and has it
 * again should the chapter live on.
 */
export function readRowToSend(
  connection: Connection,
  table: EntityTable,
  localId: string,
): EntityPayload | null {
  const row = snapshotEntityPayload(connection, table, localId)
  const isOwed = row && row.deleted_at !== null && wentWithChapter(connection, table, localId)
  return isOwed ? { ...row, deleted_at: null } : row
}

/** What a row of which the cloud's dataset has never heard goes as: what lives here is wanted, whoever has deleted it. */
export const firstOperationOf = ({ deleted_at }: EntityPayload): 'restore' | 'delete' =>
  deleted_at === null ? 'restore' : 'delete'

/** Queues a row that has not changed, for a cloud that lacks it. */
export function queueWholeRow(
  connection: Connection,
  { entityTable, entityId, payload, deviceId }: WholeRow,
  env: Env,
): void {
  const operationType = firstOperationOf(payload)
  const contentHash = operationType === 'delete' ? null : computeSyncContentHash(entityTable, payload)
  const nextVersion = payload.version as number
  queueSyncOperation(
    connection,
    { entityTable, entityId, operationType, nextVersion, payload, deviceId, contentHash },
    env,
  )
}
