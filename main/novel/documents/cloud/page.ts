import * as Y from 'yjs'
import { bodyOf, readBody } from '../../../../shared/document/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../../runtime/index.ts'
import { bringsUnknownKind, documentOf } from '../body/states.ts'
import { getSyncState, noteInStream, type StreamGrowth } from '../journal/sync-state.ts'
import { type CloudUpdate, holds, mayTakeWords, takeInCloudUpdates } from './take-in.ts'
import {
  dropSettledText,
  hasUnsettled,
  listUnsettled,
  readSettledText,
  settleUpdate,
  writeSettledText,
} from './unsettled.ts'

/** One answer of the cloud about a chapter's stream. */
export interface CloudPage {
  updates: readonly CloudUpdate[]
  /** How far the stream has been read with it. */
  cursor: string
  hasMore: boolean
}

export interface CloudChange {
  bytes: Uint8Array
  /** Words that would have been lost, brought back here. */
  isRescue: boolean
}

/** Keeps what a page says about the cloud's text, and answers what it changes in the chapter, which says `doc` now. */
export function takeInCloudPage(
  connection: Connection,
  chapterId: string,
  doc: Y.Doc,
  page: CloudPage,
  env: Env = systemEnv,
): CloudChange[] {
  const changes = readChanges(connection, chapterId, doc, page)
  // What a newer program has written stays in the cloud, and the chapter as it is here: no editor could show it any more.
  if (changes.some(({ bytes }) => bringsUnknownKind(bytes)))
    readBody(bodyOf(documentOf(Y.encodeStateAsUpdate(doc), ...changes.map(({ bytes }) => bytes))))
  const isFirstLook = getSyncState(connection, chapterId).serverCursor === '0'
  const newestAt = findLastWriting(page, changes, isFirstLook)
  statement(
    connection,
    `INSERT INTO chapter_yjs_sync_state (chapter_id, server_cursor, pull_pending, last_remote_edit_at, updated_at)
     VALUES (@chapterId, @cursor, @hasMore, @newestAt, 0)
     ON CONFLICT (chapter_id) DO UPDATE SET
       server_cursor = excluded.server_cursor,
       pull_pending = excluded.pull_pending,
       last_remote_edit_at = coalesce(excluded.last_remote_edit_at, last_remote_edit_at)`,
  ).run({ chapterId, cursor: page.cursor, hasMore: Number(page.hasMore), newestAt })
  if (page.updates.length > 0) noteInStream(connection, chapterId, growthOf(page.updates), env)
  return changes
}

/**
 * When others last wrote, as far as a page tells; null when it brings nothing new, as one's own words do that come back. A stream
 * begins with a whole text, which may be much older than the day on which it was sent.
 */
function findLastWriting(
  { updates }: CloudPage,
  changes: readonly CloudChange[],
  isFirstLook: boolean,
): number | null {
  const last = updates.findLast(
    ({ bytes, isCompacted }, index) =>
      (index > 0 || isCompacted || !isFirstLook) && changes.some((change) => change.bytes === bytes),
  )
  return last?.serverCreatedAt ?? null
}

/**
 * Whether the cloud has lost some of what was read there. It has the text again from somebody who had less of it, and in one
 * piece since: that stands for all before it, and lacks those words.
 */
export function hasLostWords(
  connection: Connection,
  chapterId: string,
  doc: Y.Doc,
  { updates: [next] }: CloudPage,
): boolean {
  if (!next?.isCompacted || getSyncState(connection, chapterId).serverCursor === '0') return false
  const settled = readSettledText(connection, chapterId) ?? Y.encodeStateAsUpdate(doc)
  return !holds(documentOf(next.bytes), settled)
}

/** What stands in the stream behind its last snapshot, as far as a page tells. */
function growthOf(updates: readonly CloudUpdate[]): StreamGrowth {
  const snapshotAt = updates.findLastIndex(({ isCompacted }) => isCompacted)
  const later = updates.slice(snapshotAt + 1)
  return {
    snapshotBytes: updates[snapshotAt]?.bytes.length,
    count: later.length,
    bytes: later.reduce((sum, { bytes }) => sum + bytes.length, 0),
  }
}

function readChanges(
  connection: Connection,
  chapterId: string,
  doc: Y.Doc,
  { updates }: CloudPage,
): CloudChange[] {
  if (updates.length === 0) return []
  // As long as nothing was written here, the cloud's text is the chapter's.
  const settledState =
    readSettledText(connection, chapterId) ??
    (mayTakeWords(doc, updates) ? Y.encodeStateAsUpdate(doc) : undefined)
  if (!settledState)
    return updates.filter(({ bytes }) => !holds(doc, bytes)).map(({ bytes }) => ({ bytes, isRescue: false }))
  const settled = documentOf(settledState)
  const { changes, settledIds } = takeInCloudUpdates(
    {
      doc: documentOf(Y.encodeStateAsUpdate(doc)),
      settled,
      unsettled: listUnsettled(connection, chapterId),
    },
    updates,
  )
  for (const id of settledIds) settleUpdate(connection, id)
  const isQuiet = !changes.some(({ isRescue }) => isRescue) && !hasUnsettled(connection, chapterId)
  if (isQuiet) dropSettledText(connection, chapterId)
  else writeSettledText(connection, chapterId, Y.encodeStateAsUpdate(settled))
  return changes
}
