/*
 * Stands between the app's own row types and the generated metadata client and translates both
 * ways: versions and fence counters go out as bigints and come back as numbers. Each call runs
 * through the `request` function handed in, which supplies the call options. Every call but the
 * one for usage returns the fence from its answer, so that the caller can compare it with the one
 * it went by. No cursor or fence is kept here between calls.
 */
import { create, type MessageInitShape, toBinary } from '@bufbuild/protobuf'
import { createClient, type Transport } from '@connectrpc/connect'
import {
  MetadataOperationOutcome,
  MetadataService,
  PushMetadataOperationsRequestSchema,
} from '../../../proto/index.ts'
import { setAuthoritativeUsage } from '../../shell/index.ts'
import { CLOUD_DELETION_STAGES, type CloudDeletion, type CloudDeletionReceipt } from '../outbox/index.ts'
import type { CloudRequest } from '../session/lease.ts'
import { firstCursor } from './cursor.ts'
import { type DatasetFence, fenceFields, fenceOf } from './fence.ts'

/** A row on its way to the cloud. */
export interface PushedRow {
  entityType: string
  localId: string
  version: number
  contentHash: string | null
  deleted: boolean
  restore: boolean
  /** The version over which the cloud may take it: 0 when it should have none. */
  expectedVersion: number
  payloadJson: string
  clientUpdatedAt: number
}

/** A row as the cloud holds it. */
export interface CloudRow {
  entityType: string
  localId: string
  version: number
  contentHash: string | null
  deleted: boolean
  permanentlyDeleted: boolean
  updatedByDeviceId: string
  payloadJson: string
}

/**
 * Each member of the enum needs an entry: `PushOutcome` is looked up by the whole enum, so a
 * member left out here fails to compile.
 */
const OUTCOMES = {
  [MetadataOperationOutcome.UNSPECIFIED]: 'unknown',
  [MetadataOperationOutcome.ACCEPTED]: 'accepted',
  [MetadataOperationOutcome.SKIPPED_UNKNOWN_TYPE]: 'skipped_unknown_type',
  [MetadataOperationOutcome.REJECTED]: 'rejected',
  [MetadataOperationOutcome.SKIPPED_STALE]: 'skipped_stale',
  [MetadataOperationOutcome.SKIPPED_TOMBSTONE]: 'skipped_tombstone',
  [MetadataOperationOutcome.CONFLICT]: 'conflict',
  [MetadataOperationOutcome.DEFERRED_PARENT]: 'deferred_parent',
} as const
export type PushOutcome = (typeof OUTCOMES)[MetadataOperationOutcome]

export interface PushReceipt {
  entityType: string
  localId: string
  version: number
  outcome: PushOutcome
}

export type RowCalls = ReturnType<typeof createRowCalls>

/** The service that keeps the rows, in our own terms. */
export function createRowCalls(transport: Transport, request: CloudRequest) {
  const client = createClient(MetadataService, transport)
  return {
    async push(deviceId: string, rows: readonly PushedRow[], fence: DatasetFence) {
      const answer = await request((options) =>
        client.pushMetadataOperations(pushRequest(deviceId, rows, fence), options),
      )
      // Receipts keep the order of the answer and carry type, id and version; match them to the
      // sent rows by these, not by position.
      return {
        fence: fenceOf(answer),
        receipts: answer.receipts.map(({ entityType, localId, version, outcome }): PushReceipt => ({
          entityType,
          localId,
          version: Number(version),
          // A newer backend may have further words.
          outcome: OUTCOMES[outcome] ?? 'unknown',
        })),
      }
    },

    /** What has changed after a cursor, which is empty at the beginning. */
    async pull(deviceId: string, afterCursor: string, limit: number, fence: DatasetFence) {
      const answer = await request((options) =>
        client.pullMetadataChanges({ deviceId, afterCursor, limit, ...fenceFields(fence) }, options),
      )
      // An answer without a usable cursor leaves the reader where it was. After '7', an empty
      // cursor gives '7' again, and `hasMore` then turns false whatever the server says, since
      // asking from the same place could go round forever.
      const cursor = firstCursor(answer.serverCursor, afterCursor)
      return {
        fence: fenceOf(answer),
        rows: answer.entities.map(rowFrom),
        cursor,
        hasMore: answer.hasMore && cursor !== afterCursor,
      }
    },

    /** Which dataset there is, and whether the backend is taking it down. */
    async probe() {
      const answer = await request((options) => client.inspectMetadataReplica({}, options))
      return { fence: fenceOf(answer), isDisposing: answer.disposing }
    },

    /** Of these rows, which the cloud does not have at all, and which version it has of the others. */
    async inspect(entityType: string, localIds: readonly string[]) {
      const identities = localIds.map((localId) => ({ entityType, localId }))
      const answer = await request((options) => client.inspectMetadataReplica({ identities }, options))
      // A row of which nothing is said is not lost.
      const asked = new Set(localIds)
      const found = answer.entities.filter(({ localId }) => asked.has(localId))
      // An id asked for lands in `missing`, in `held` or in neither. One that exists with
      // `deleted` set is still held, marked `isDeleted`. One that exists but is deleted for good,
      // or is not mentioned, is in neither, so absence from `held` alone does not mean that the
      // cloud lacks it.
      return {
        fence: fenceOf(answer),
        isDisposing: answer.disposing,
        missing: found.filter(({ exists }) => !exists).map(({ localId }) => localId),
        held: new Map(
          found
            // Of a novel that was deleted for good the feed tells.
            .filter(({ exists, permanentlyDeleted }) => exists && !permanentlyDeleted)
            .map(({ localId, version, deleted }) => [
              localId,
              { version: Number(version), isDeleted: deleted },
            ]),
        ),
      }
    },

    /** One row as it is now; undefined when there is none. */
    async read(entityType: string, localId: string) {
      const answer = await request((options) => client.readConflictEntity({ entityType, localId }, options))
      const [entity] = answer.entities
      return { fence: fenceOf(answer), row: entity?.exists ? rowFrom(entity) : undefined }
    },

    /** Deletes something for good, or says how far that has come. */
    async delete(deviceId: string, deletion: CloudDeletion, fence: DatasetFence) {
      const { id: commandId, kind, targetId, knownCursor, textCursors, ownUpdateIds } = deletion
      const entityType = kind === 'chapter' ? 'chapters' : 'projects'
      // `seenCursor` carries the deletion's own cursor unchanged, while `knownCursor` is lowered
      // to the least of it and the text cursors, so a service that reads only that field goes by
      // the text read least.
      const answer = await request((options) =>
        client.startContentDeletion(
          {
            deviceId,
            commandId,
            entityType,
            targetId,
            knownCursor: leastCursor([knownCursor, ...Object.values(textCursors)]),
            seenCursor: knownCursor,
            textCursors,
            ownUpdateIds: [...ownUpdateIds],
            ...fenceFields(fence),
          },
          options,
        ),
      )
      // Looking the stage up narrows a plain string to a known stage. An unfamiliar one gives
      // undefined and ends in the error below, as does an answer about another command, type or
      // target.
      const stage = CLOUD_DELETION_STAGES.find((known) => known === answer.stage)
      const isReceipt =
        answer.commandId === commandId && answer.entityType === entityType && answer.targetId === targetId
      if (!isReceipt || !stage) throw new Error('Deletion receipt identity mismatch')
      const receipt: CloudDeletionReceipt = {
        commandId,
        stage,
        freedBytes: Number(answer.freedMetadataBytes),
        isKept: answer.kept,
      }
      return { fence: fenceOf(answer), receipt }
    },

    /** How much the account has in the cloud. */
    async usage() {
      const answer = await request((options) => client.getResourceUsage({}, options))
      const storageUsedBytes = Number(answer.storageUsedBytes)
      const storageLimitBytes = Number(answer.storageLimitBytes)
      // Asking for the usage has a side effect: the shell is told both figures before the caller
      // gets them.
      setAuthoritativeUsage(storageUsedBytes, storageLimitBytes)
      return {
        liveProjectCount: Number(answer.liveProjectCount),
        storageUsedBytes,
        storageLimitBytes,
        /** What the cloud's clock says. */
        observedAt: Number(answer.observedAt),
      }
    },
  }
}

function pushRequest(
  deviceId: string,
  rows: readonly PushedRow[],
  fence: DatasetFence,
): MessageInitShape<typeof PushMetadataOperationsRequestSchema> {
  return { deviceId, operations: rows.map((row) => operationOf(deviceId, row)), ...fenceFields(fence) }
}

/**
 * Shared with `pushedBytes`, so a field added here is counted in the size too. BigInt throws on a
 * fraction, so versions and times must be whole numbers.
 */
const operationOf = (deviceId: string, row: PushedRow) => ({
  entityType: row.entityType,
  localId: row.localId,
  version: BigInt(row.version),
  updatedByDeviceId: deviceId,
  contentHash: row.contentHash ?? '',
  deleted: row.deleted,
  restore: row.restore,
  compareVersion: true,
  expectedVersion: BigInt(row.expectedVersion),
  payload: row.payloadJson,
  clientUpdatedAt: BigInt(row.clientUpdatedAt),
})

/** What a row adds to a request. */
export function pushedBytes(deviceId: string, row: PushedRow): number {
  // The one operation is wrapped in a request so that its tag and length prefix are counted.
  // Encoded list entries simply follow one another, so the results for several rows can be added
  // up; the request's own device id and fence come on top.
  const request = create(PushMetadataOperationsRequestSchema, { operations: [operationOf(deviceId, row)] })
  return toBinary(PushMetadataOperationsRequestSchema, request).length
}

/**
 * An empty hash becomes null, the reverse of what `operationOf` does, so a row without a hash
 * reads the same in both directions.
 */
const rowFrom = (entity: {
  entityType: string
  localId: string
  version: bigint
  contentHash: string
  deleted: boolean
  permanentlyDeleted: boolean
  updatedByDeviceId: string
  payload: string
}): CloudRow => ({
  entityType: entity.entityType,
  localId: entity.localId,
  version: Number(entity.version),
  contentHash: entity.contentHash || null,
  deleted: entity.deleted,
  permanentlyDeleted: entity.permanentlyDeleted,
  updatedByDeviceId: entity.updatedByDeviceId,
  payloadJson: entity.payload,
})

/**
 * Compares as numbers but returns the cursor as it was spelled. Reduce has no starting value here
 * and would throw on an empty list; `delete` puts its own cursor first, so there is at least one.
 */
const leastCursor = (cursors: readonly string[]): string =>
  cursors.reduce((least, cursor) => (BigInt(cursor) < BigInt(least) ? cursor : least))
