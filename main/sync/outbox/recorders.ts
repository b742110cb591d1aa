import { type Connection, definePorts, type Env, statement, systemEnv } from '../../runtime/index.ts'
import { findNewestOperation, type SyncOperationType } from './delivery.ts'
import { type EntityTable, keyConditionOf, keyValuesOf } from './entity-registry.ts'
import { recordEntityOrigin } from './evidence.ts'
import { ensureLocalDevice } from './identity.ts'
import { noteEntityChange } from './news.ts'
import { computeSyncContentHash, type EntityPayload, snapshotEntityPayload } from './snapshot.ts'

interface LocalChange {
  entityTable: EntityTable
  entityId: string
  operationType: SyncOperationType
  baseVersion?: number | null
  nextVersion: number
  /** Travels only when the row itself can no longer be read. */
  payload: EntityPayload
}

/** The caller has just inserted the row. */
export const recordEntityCreate = (
  connection: Connection,
  entityTable: EntityTable,
  entityId: string,
  env: Env = systemEnv,
): void => recordEntityCreates(connection, entityTable, [entityId], env)

/** The same for many rows of a table. */
export function recordEntityCreates(
  connection: Connection,
  entityTable: EntityTable,
  entityIds: readonly string[],
  env: Env = systemEnv,
): void {
  const deviceId = ensureLocalDevice(connection, env)
  for (const entityId of entityIds) {
    const payload = snapshotEntityPayload(connection, entityTable, entityId)
    if (!payload) continue
    const nextVersion = payload.version as number
    const contentHash = computeSyncContentHash(entityTable, payload)
    const change = { entityTable, entityId, nextVersion, payload, deviceId, contentHash }
    recordSyncOperation(connection, { ...change, operationType: 'create' }, env)
  }
}

/** The caller has changed the row; its version rises here. */
export function recordEntityUpdate(
  connection: Connection,
  entityTable: EntityTable,
  entityId: string,
  env: Env = systemEnv,
): void {
  raiseVersion(connection, entityTable, entityId, 'update', env)
}

/** The caller has revived a deleted row; its version rises here. */
export function recordEntityRestore(
  connection: Connection,
  entityTable: EntityTable,
  entityId: string,
  env: Env = systemEnv,
): void {
  raiseVersion(connection, entityTable, entityId, 'restore', env)
}

/** Deletes a live row, which stays as a tombstone so that other devices hear of it. */
export function tombstoneEntity(
  connection: Connection,
  entityTable: EntityTable,
  entityId: string,
  env: Env = systemEnv,
): void {
  const { changes } = statement(
    connection,
    `UPDATE ${entityTable} SET deleted_at = ?, version = version + 1
     WHERE ${keyConditionOf(entityTable)} AND deleted_at IS NULL`,
  ).run(env.now(), ...keyValuesOf(entityTable, entityId))
  if (changes > 0) recordRaisedVersion(connection, entityTable, entityId, 'delete', env)
}

function raiseVersion(
  connection: Connection,
  entityTable: EntityTable,
  entityId: string,
  operationType: SyncOperationType,
  env: Env,
): void {
  const { changes } = statement(
    connection,
    `UPDATE ${entityTable} SET version = version + 1 WHERE ${keyConditionOf(entityTable)}`,
  ).run(...keyValuesOf(entityTable, entityId))
  if (changes > 0) recordRaisedVersion(connection, entityTable, entityId, operationType, env)
}

/** For writers that raise the version in the same statement as the change itself. */
export function recordRaisedVersion(
  connection: Connection,
  entityTable: EntityTable,
  entityId: string,
  operationType: SyncOperationType,
  env: Env = systemEnv,
): void {
  const version = readVersion(connection, entityTable, entityId)
  if (version === undefined) return
  recordLocalSyncOperation(
    connection,
    { entityTable, entityId, operationType, baseVersion: version - 1, nextVersion: version, payload: {} },
    env,
  )
}

function readVersion(connection: Connection, table: EntityTable, entityId: string): number | undefined {
  const select = `SELECT version FROM ${table} WHERE ${keyConditionOf(table)}`
  const row = statement(connection, select).get(...keyValuesOf(table, entityId))
  return (row as { version: number } | undefined)?.version
}

/**
 * Queues one change for the cloud copy, in the write task that made it: both are kept, or neither. Every
 * operation carries the whole row, so the newest one of an entity says everything the older ones did.
 */
export function recordLocalSyncOperation(
  connection: Connection,
  change: LocalChange,
  env: Env = systemEnv,
): string {
  const { entityTable, entityId, operationType } = change
  const payload = snapshotEntityPayload(connection, entityTable, entityId) ?? change.payload
  return recordSyncOperation(
    connection,
    {
      ...change,
      payload,
      deviceId: ensureLocalDevice(connection, env),
      contentHash: operationType === 'delete' ? null : computeSyncContentHash(entityTable, payload),
    },
    env,
  )
}

const outboxPorts = definePorts({
  /** Something has been written that other computers are to have. */
  changeRecorded: (): void => {},
})
export const connectOutboxPorts = outboxPorts.connect

type QueuedChange = LocalChange & { deviceId: string; contentHash?: string | null }

export function recordSyncOperation(
  connection: Connection,
  change: QueuedChange,
  env: Env = systemEnv,
): string {
  noteEntityChange(connection, change.entityTable, change.payload)
  outboxPorts.ports.changeRecorded()
  return queueSyncOperation(connection, change, env)
}

/** Queues what the cloud is owed of a row that has not changed just now, so that no window hears of it. */
export function queueSyncOperation(
  connection: Connection,
  change: QueuedChange,
  env: Env = systemEnv,
): string {
  const { entityTable, entityId } = change
  recordEntityOrigin(connection, entityTable, entityId, change.operationType === 'create')
  const id = env.uuid()
  statement(
    connection,
    `INSERT INTO sync_operations (
       id, device_id, entity_table, entity_id, operation_type, base_version, next_version, payload_json,
       content_hash, created_at
     ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(
    id,
    change.deviceId,
    entityTable,
    entityId,
    deliveredAs(connection, change),
    change.baseVersion ?? null,
    change.nextVersion,
    JSON.stringify(change.payload),
    change.contentHash ?? null,
    env.now(),
  )
  return id
}

/**
 * Only the newest operation of an entity is sent, and the backend lets nothing but a restore overwrite a
 * deletion. An update that follows an unsent restore therefore restores too; as a plain update it would be
 * refused, and the deletion would come back to this device.
 */
function deliveredAs(connection: Connection, change: LocalChange): SyncOperationType {
  if (change.operationType !== 'update') return change.operationType
  const newest = findNewestOperation(connection, change.entityTable, change.entityId)
  return newest === 'restore' ? 'restore' : 'update'
}
