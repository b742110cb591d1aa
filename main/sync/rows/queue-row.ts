import type { Connection, Env } from '../../runtime/index.ts'
import {
  computeSyncContentHash,
  type EntityPayload,
  type EntityTable,
  queueSyncOperation,
} from '../outbox/index.ts'

interface WholeRow {
  entityTable: EntityTable
  entityId: string
  payload: EntityPayload
  deviceId: string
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
