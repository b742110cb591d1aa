/*
 * Registers the handlers through which computers push, pull, inspect and delete what an account
 * stores: MetadataService for rows, SyncService for chapter texts and pictures. A handler that
 * needs the database finds the caller's copy first and leaves the work on it to the row, text and
 * deletion modules. Pushes and content deletions compare the request's fence with the current one
 * inside the transaction that writes, so the dataset cannot change between the two. Pulls compare
 * it too and cut their answers with `pageOf`. Inspections refuse nobody over the fence; those that
 * read the copy report the current one instead.
 */
import { createHash } from 'node:crypto'
import { Code, ConnectError, type ConnectRouter, type HandlerContext } from '@connectrpc/connect'
import type { Database } from 'better-sqlite3'
import {
  type CompactedSnapshotHeader,
  MetadataFenceViolationSchema,
  MetadataOperationOutcome,
  MetadataService,
  type PushCompactedSnapshotRequest,
  SyncFenceViolationSchema,
  SyncService,
} from '../../proto/index.ts'
import { PULL_BYTES, ROW_BYTES, SNAPSHOT_BYTES } from '../limits.ts'
import type { Pictures } from '../pictures/pictures.ts'
import { beginGeneration, type Copies, fenceOf, shrink } from './copies.ts'
import { deleteContent } from './deletions.ts'
import { assertFence, currentFence, noRoom } from './refusals.ts'
import { findEntity, listEntitiesAfter, takeEntity } from './rows.ts'
import { appendUpdate, heldTextOf, isFreedText, listUpdatesAfter, replaceBeginning } from './texts.ts'

interface CloudParts {
  copies: Copies
  pictures: Pictures
  callerOf: (context: HandlerContext) => string
  storedBytes: (accountId: string) => number
  /**
   * A function and not a number, so that a limit changed while the server runs shows in the next
   * answer.
   */
  storageLimitBytes: () => number
  hasRoom: (accountId: string, bytes: number) => boolean
  now: () => number
}

/** Keeps what the computers of an account send each other. It reads no text and decides nothing about it. */
export function serveCloud(router: ConnectRouter, parts: CloudParts): void {
  const { now } = parts
  const copyFor = (context: HandlerContext) => parts.copies.of(parts.callerOf(context))
  // Throws rather than answers, so it has to come before the first write of a handler.
  const assertRoom = (context: HandlerContext, bytes: number) => {
    if (!parts.hasRoom(parts.callerOf(context), bytes)) throw noRoom('CLOUD_STORAGE_BYTES')
  }

  router.service(MetadataService, {
    pushMetadataOperations(request, context) {
      const { operations } = request
      const bytes = operations.map(({ payload }) => payload.length)
      if (bytes.some((size) => size > ROW_BYTES)) throw noRoom('CLOUD_PAYLOAD_SIZE')
      // Deletions make room.
      if (operations.some(({ deleted }) => !deleted))
        assertRoom(
          context,
          bytes.reduce((sum, size) => sum + size, 0),
        )
      const copy = copyFor(context)
      return copy
        .transaction(() => {
          assertFence(fenceOf(copy), request, MetadataFenceViolationSchema)
          // Operations run in the order sent, and each sees the rows stored by those before it. A
          // new row whose `project_id` names a project that comes later in the batch, and is not
          // stored yet, gets DEFERRED_PARENT. A refused row is only an outcome in its receipt, so
          // the others are still stored.
          const receipts = operations.map((operation) => ({
            entityType: operation.entityType,
            localId: operation.localId,
            version: operation.version,
            outcome: takeEntity(copy, operation, now()),
          }))
          // A row sent again unchanged counts as well: `takeEntity` accepts it without writing it
          // or using up a cursor.
          const isApplied = ({ outcome }: { outcome: MetadataOperationOutcome }) =>
            outcome === MetadataOperationOutcome.ACCEPTED
          return {
            receipts,
            appliedCount: receipts.filter(isApplied).length,
            serverCursor: String(lastCursor(copy)),
            ...currentFence(fenceOf(copy)),
          }
        })
        .immediate()
    },

    pullMetadataChanges(request, context) {
      const copy = copyFor(context)
      // Somebody has put an older copy of this file in its place: nobody's cursor holds any more.
      if (Number(request.afterCursor) > lastCursor(copy)) beginGeneration(copy)
      // The fence is read only now, after a new generation may have begun above, so that
      // generation already counts for this request.
      assertFence(fenceOf(copy), request, MetadataFenceViolationSchema)
      const { page, cursor, hasMore } = pageOf(
        request,
        (after, limit) => listEntitiesAfter(copy, after, limit),
        ({ payload }) => payload.length,
      )
      // On the last page the answer names the last cursor of the dataset, not that of the last
      // row. If the page ends at 7 and the dataset at 9, the caller gets 9; with more to come it
      // gets 7, or it would skip the rows in between.
      return {
        entities: page.map((entity) => ({
          serverCursor: String(entity.cursor),
          entityType: entity.entityType,
          localId: entity.localId,
          version: BigInt(entity.version),
          updatedByDeviceId: entity.deviceId,
          contentHash: entity.contentHash,
          deleted: entity.isDeleted === 1,
          permanentlyDeleted: entity.isGone === 1,
          payload: entity.payload,
          serverUpdatedAt: BigInt(entity.updatedAt),
        })),
        serverCursor: hasMore ? cursor : String(lastCursor(copy)),
        hasMore,
        ...currentFence(fenceOf(copy)),
      }
    },

    // Answers come in the order of the identities, and a row that is not held still gets one, with
    // `exists` false.
    inspectMetadataReplica({ identities }, context) {
      const copy = copyFor(context)
      return {
        entities: identities.map(({ entityType, localId }) => heldOf(copy, entityType, localId)),
        ...currentFence(fenceOf(copy)),
      }
    },

    readConflictEntity({ entityType, localId }, context) {
      const copy = copyFor(context)
      return { entities: [heldOf(copy, entityType, localId)], ...currentFence(fenceOf(copy)) }
    },

    // `historyCount` includes the rows that are marked as deleted, `liveCount` leaves them out.
    getResourceUsage(_, context) {
      const copy = copyFor(context)
      return {
        liveCount: count(copy, 'entities WHERE NOT is_deleted'),
        liveProjectCount: count(copy, "entities WHERE NOT is_deleted AND entity_type = 'projects'"),
        historyCount: count(copy, 'entities'),
        observedAt: BigInt(now()),
        storageUsedBytes: BigInt(parts.storedBytes(parts.callerOf(context))),
        storageLimitBytes: BigInt(parts.storageLimitBytes()),
      }
    },

    startContentDeletion(request, context) {
      const { commandId, entityType, targetId } = request
      if (!commandId || !['projects', 'chapters'].includes(entityType))
        throw new ConnectError('nobody knows what to delete', Code.InvalidArgument)
      const copy = copyFor(context)
      const deleted = copy
        .transaction(() => {
          assertFence(fenceOf(copy), request, MetadataFenceViolationSchema)
          // An empty `seenCursor` falls back to `knownCursor` as well, which `??` would not do.
          const knownCursor = request.seenCursor || request.knownCursor
          return deleteContent(copy, { ...request, knownCursor }, now())
        })
        .immediate()
      // Comes after the commit, because a rollback could not bring a picture back. If the
      // transaction throws, no picture has been touched.
      for (const key of deleted.pictures) parts.pictures.remove(parts.callerOf(context), key)
      if (deleted.freedBytes > 0) shrink(copy)
      return {
        commandId,
        entityType,
        targetId,
        stage: 'complete',
        freedMetadataBytes: BigInt(deleted.freedBytes),
        kept: deleted.isKept,
        ...currentFence(fenceOf(copy)),
      }
    },
  })

  router.service(SyncService, {
    pushChapterYjsUpdate(request, context) {
      const { update: bytes, clientUpdateId: key, clientCreatedAt } = request
      // The key lets a computer send an update again after a lost answer: the same key with the
      // same content gets the cursor of the first time. Empty bytes are refused because a stored
      // update of length 0 counts as lost and is left out of pulls.
      if (!key || bytes.length === 0) throw new ConnectError('an update needs a key', Code.InvalidArgument)
      assertRoom(context, bytes.length)
      return store(copyFor(context), request, (copy) =>
        appendUpdate(
          copy,
          { ...sentBy(request), key, createdAt: Number(clientCreatedAt), bytes },
          parts.now(),
        ),
      )
    },

    async pushCompactedSnapshot(requests, context) {
      // The stream is read to its end before the transaction begins, since a better-sqlite3
      // transaction is synchronous and cannot wait for chunks.
      const { header, bytes } = await snapshotIn(requests)
      assertRoom(context, bytes.length)
      const { clientUpdateId: key, clientCreatedAt, baseCursor } = header
      const snapshot = { ...sentBy(header), key, createdAt: Number(clientCreatedAt), bytes }
      // Base 0 means that there is nothing to replace, so the snapshot goes to the end like any
      // update. With base 12 it takes the place of the chapter's updates up to 12 and keeps cursor
      // 12, so that 13 and later still follow it.
      return store(copyFor(context), header, (copy) =>
        baseCursor === 0n
          ? appendUpdate(copy, snapshot, now())
          : replaceBeginning(copy, snapshot, Number(baseCursor)),
      )
    },

    pullChapterYjsUpdates(request, context) {
      const copy = copyFor(context)
      assertFence(fenceOf(copy), request, SyncFenceViolationSchema)
      const { page, cursor, hasMore } = pageOf(
        request,
        (after, limit) => listUpdatesAfter(copy, request.localChapterId, after, limit),
        ({ bytes }) => bytes.length,
      )
      // Unlike the metadata feed, the cursor here stays at the last update in the page, or at the
      // caller's own when the page is empty.
      return {
        updates: page.map((update) => ({
          serverCursor: String(update.cursor),
          deviceId: update.deviceId,
          update: update.bytes,
          compacted: update.isCompacted === 1,
          serverCreatedAt: BigInt(update.createdAt),
        })),
        serverCursor: cursor,
        hasMore,
        ...currentFence(fenceOf(copy)),
      }
    },

    inspectYjsReplica({ localChapterIds }, context) {
      const copy = copyFor(context)
      return {
        bodies: localChapterIds.map((localChapterId) => {
          // The flags are independent of each other. A chapter with three updates, two of them
          // emptied, exists, has content and misses some of it, all at once.
          const { lastCursor: end, whole, lost } = heldTextOf(copy, localChapterId)
          return {
            localChapterId,
            exists: end > 0,
            deleted: isFreedText(copy, localChapterId),
            hasContent: whole > 0,
            missingSnapshot: lost > 0,
            latestCursor: String(end),
          }
        }),
        ...currentFence(fenceOf(copy)),
      }
    },

    inspectMediaReplica({ storageKeys }, context) {
      const accountId = parts.callerOf(context)
      return {
        objects: storageKeys.map((storageKey) => ({
          storageKey,
          state: parts.pictures.stateOf(accountId, storageKey),
        })),
      }
    },

    deleteMediaObject({ storageKey }, context) {
      return { complete: parts.pictures.remove(parts.callerOf(context), storageKey) }
    },

    // Compaction lowers `historyCount` and leaves `liveCount` alone: of five updates in one
    // chapter, a snapshot based on the fourth leaves two, and still one chapter.
    getResourceUsage(_, context) {
      const copy = copyFor(context)
      return {
        liveCount: count(copy, '(SELECT DISTINCT chapter_id FROM updates)'),
        historyCount: count(copy, 'updates'),
        observedAt: BigInt(now()),
      }
    },
  })
}

/** One transaction, in which the dataset is still the one that the sender goes by. */
function store(copy: Database, request: Parameters<typeof assertFence>[1], task: (copy: Database) => number) {
  // Taking the write lock at the start keeps other writers out between the fence check and the
  // task. Whatever the task throws undoes all that it wrote.
  return copy
    .transaction(() => {
      assertFence(fenceOf(copy), request, SyncFenceViolationSchema)
      return { serverCursor: String(task(copy)), ...currentFence(fenceOf(copy)) }
    })
    .immediate()
}

const sentBy = ({
  deviceId,
  localChapterId,
  localProjectId,
}: Pick<CompactedSnapshotHeader, 'deviceId' | 'localChapterId' | 'localProjectId'>) => ({
  deviceId,
  chapterId: localChapterId,
  projectId: localProjectId,
})

async function snapshotIn(
  requests: AsyncIterable<PushCompactedSnapshotRequest>,
): Promise<{ header: CompactedSnapshotHeader; bytes: Buffer }> {
  let header: CompactedSnapshotHeader | undefined
  const parts: Uint8Array[] = []
  for await (const { payload } of requests) {
    if (payload.case === 'header') header = payload.value
    else if (payload.case === 'chunk') parts.push(payload.value.data)
    if (header && header.totalSize > SNAPSHOT_BYTES) throw noRoom('CLOUD_PAYLOAD_SIZE')
  }
  const bytes = Buffer.concat(parts)
  // A stream may end early without an error, so the joined chunks must match both the size and the
  // lowercase hex hash that the header announced. A missing key fails here too.
  const isWhole =
    header?.clientUpdateId &&
    bytes.length > 0 &&
    BigInt(bytes.length) === header.totalSize &&
    createHash('sha256').update(bytes).digest('hex') === header.sha256
  if (!header || !isWhole) throw new ConnectError('the snapshot is not whole', Code.InvalidArgument)
  return { header, bytes }
}

/** What comes after a cursor, as much as one answer holds; the first always does. */
function pageOf<Item extends { cursor: number }>(
  { afterCursor, limit }: { afterCursor: string; limit: number },
  list: (after: number, limit: number) => Item[],
  sizeOf: (item: Item) => number,
): { page: Item[]; cursor: string; hasMore: boolean } {
  // An empty cursor passes and means the beginning, as `Number('')` is 0. Something like "-1" or
  // "1e3" does not.
  if (!/^\d*$/.test(afterCursor)) throw new ConnectError('the cursor is unknown', Code.InvalidArgument)
  // Asks for one item more than wanted, which shows whether anything is left without a second
  // query. A limit of 0 counts as 1.
  const found = list(Number(afterCursor), Math.max(1, limit) + 1)
  let bytes = 0
  // The sum keeps growing over items that are left out, so the page has no gaps that the cursor
  // would jump over. If 10 bytes were allowed, sizes 6, 5 and 1 would give sums 6, 11 and 12, and
  // only the first item would stay.
  const page = found
    .slice(0, Math.max(1, limit))
    .filter((item, index) => (bytes += sizeOf(item)) <= PULL_BYTES || index === 0)
  return {
    page,
    cursor: String(page.at(-1)?.cursor ?? afterCursor),
    hasMore: page.length < found.length,
  }
}

/**
 * A row that is not held has version 0 and no hash, payload or device; `exists` tells it from a
 * held one.
 */
function heldOf(copy: Database, entityType: string, localId: string) {
  const held = findEntity(copy, entityType, localId)
  return {
    entityType,
    localId,
    exists: held !== undefined,
    deleted: held?.isDeleted === 1,
    permanentlyDeleted: held?.isGone === 1,
    version: BigInt(held?.version ?? 0),
    contentHash: held?.contentHash,
    payload: held?.payload,
    updatedByDeviceId: held?.deviceId,
  }
}

const lastCursor = (copy: Database) => copy.prepare('SELECT last_cursor FROM dataset').pluck().get() as number

/**
 * `rows` becomes part of the SQL as it stands, so it must be text fixed in the code and never come
 * from a request.
 */
const count = (copy: Database, rows: string) =>
  BigInt(copy.prepare(`SELECT count(*) FROM ${rows}`).pluck().get() as number)
