import { createHash } from 'node:crypto'
import { createClient, type Transport } from '@connectrpc/connect'
import { SyncService } from '../../../proto/index.ts'
import type { CloudRequest } from '../session/lease.ts'
import { SYNC_SNAPSHOT_TIMEOUT_MS } from '../session/limits.ts'
import { firstCursor } from './cursor.ts'
import { type DatasetFence, fenceFields, fenceOf } from './fence.ts'
import { CLIENT_UPDATE_ID_MAX_BYTES, SNAPSHOT_CHUNK_MAX_BYTES, SNAPSHOT_MAX_TOTAL_BYTES } from './limits.ts'

/** An update of a chapter's text on its way to the cloud. */
export interface SentUpdate {
  deviceId: string
  chapterId: string
  projectId: string
  /**
   * The backend knows an update by its key, with everything else here: whoever sends it again sends the same. Then
   * it is answered as it was before.
   */
  key: string
  createdAt: number
  bytes: Uint8Array
}

/** An update in the order in which the cloud got it. */
export interface StreamedUpdate {
  cursor: string
  bytes: Uint8Array
  /** Stands for all updates up to its cursor. */
  isCompacted: boolean
  serverCreatedAt: number
}

/** What the cloud has of a chapter's text. */
export interface CloudBody {
  chapterId: string
  exists: boolean
  isDeleted: boolean
  /** Of its last update; "0" before any. */
  lastCursor: string
}

export type TextCalls = ReturnType<typeof createTextCalls>

/** The service that keeps the texts of chapters, in our own terms. */
export function createTextCalls(transport: Transport, request: CloudRequest) {
  const client = createClient(SyncService, transport)
  return {
    /** Puts an update at the end of its chapter's stream. */
    async push(update: SentUpdate, fence: DatasetFence) {
      assertClientUpdateId(update.key)
      const answer = await request((options) =>
        client.pushChapterYjsUpdate(
          { ...keyedFields(update), update: update.bytes, ...fenceFields(fence) },
          options,
        ),
      )
      return { fence: fenceOf(answer), cursor: answer.serverCursor }
    },

    /**
     * Sends a whole text as one update. It takes the place of all up to `baseCursor`; with "0" it stands at the end and
     * replaces nothing.
     */
    async pushSnapshot(update: SentUpdate, baseCursor: string, fence: DatasetFence) {
      assertClientUpdateId(update.key)
      assertSnapshotSize(update.bytes.length)
      const answer = await request(
        // A stream is used up by the first try.
        (options) => client.pushCompactedSnapshot(snapshotParts(update, baseCursor, fence), options),
        SYNC_SNAPSHOT_TIMEOUT_MS,
      )
      return { fence: fenceOf(answer), cursor: answer.serverCursor }
    },

    /** One page of a chapter's stream, after a cursor that is "0" at the beginning. */
    async pull(deviceId: string, chapterId: string, afterCursor: string, limit: number, fence: DatasetFence) {
      const answer = await request((options) =>
        client.pullChapterYjsUpdates(
          { deviceId, localChapterId: chapterId, afterCursor, limit, ...fenceFields(fence) },
          options,
        ),
      )
      const cursor = firstCursor(answer.serverCursor, answer.updates.at(-1)?.serverCursor, afterCursor)
      return {
        fence: fenceOf(answer),
        updates: answer.updates.map((update): StreamedUpdate => ({
          cursor: firstCursor(update.serverCursor, '0'),
          bytes: update.update,
          isCompacted: update.compacted,
          serverCreatedAt: Number(update.serverCreatedAt),
        })),
        cursor,
        hasMore: answer.hasMore && cursor !== afterCursor,
      }
    },

    /** What there is of these chapters; without any it only tells which dataset there is. */
    async inspect(chapterIds: readonly string[]) {
      const answer = await request((options) =>
        client.inspectYjsReplica({ localChapterIds: [...chapterIds] }, options),
      )
      return {
        fence: fenceOf(answer),
        isDisposing: answer.disposing,
        bodies: answer.bodies.map((body): CloudBody => ({
          chapterId: body.localChapterId,
          exists: body.exists && body.hasContent && !body.missingSnapshot,
          isDeleted: body.deleted,
          lastCursor: firstCursor(body.latestCursor, '0'),
        })),
      }
    },
  }
}

const keyedFields = ({ deviceId, chapterId, projectId, key, createdAt }: SentUpdate) => ({
  deviceId,
  localChapterId: chapterId,
  localProjectId: projectId,
  clientUpdateId: key,
  clientCreatedAt: BigInt(createdAt),
})

async function* snapshotParts(update: SentUpdate, baseCursor: string, fence: DatasetFence) {
  const { bytes } = update
  const header = {
    ...keyedFields(update),
    baseCursor: BigInt(baseCursor),
    totalSize: BigInt(bytes.length),
    sha256: createHash('sha256').update(bytes).digest('hex'),
    ...fenceFields(fence),
  }
  yield { payload: { case: 'header' as const, value: header } }
  for (let at = 0; at < bytes.length; at += SNAPSHOT_CHUNK_MAX_BYTES) {
    const data = bytes.subarray(at, at + SNAPSHOT_CHUNK_MAX_BYTES)
    yield { payload: { case: 'chunk' as const, value: { data } } }
  }
}

function assertClientUpdateId(id: string): void {
  const bytes = Buffer.byteLength(id)
  if (bytes === 0) throw new Error('clientUpdateId must be a non-empty idempotency key')
  if (bytes > CLIENT_UPDATE_ID_MAX_BYTES) {
    throw new Error(`clientUpdateId must be at most ${CLIENT_UPDATE_ID_MAX_BYTES} bytes (got ${bytes})`)
  }
}

function assertSnapshotSize(bytes: number): void {
  if (bytes === 0) throw new Error('compacted snapshot must contain at least 1 byte')
  if (bytes > SNAPSHOT_MAX_TOTAL_BYTES) {
    throw new Error(
      `compacted snapshot must be at most ${SNAPSHOT_MAX_TOTAL_BYTES} bytes (64 MiB); got ${bytes}`,
    )
  }
}
