import * as Y from 'yjs'
import { type Connection, statement } from '../../../runtime/index.ts'
import { documentOf } from '../body/states.ts'
import { type CloudUpdate, holds, takeInCloudUpdates } from './take-in.ts'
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
  /** This device, as the stream names it. */
  deviceId: string
  updates: readonly CloudUpdate[]
  /** How far the stream has been read with it. */
  cursor: string
  hasMore: boolean
  /** When the newest of the updates came; null without any. */
  newestAt: number | null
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
): CloudChange[] {
  const changes = readChanges(connection, chapterId, doc, page)
  statement(
    connection,
    `INSERT INTO chapter_yjs_sync_state (chapter_id, server_cursor, pull_pending, last_remote_edit_at, updated_at)
     VALUES (@chapterId, @cursor, @hasMore, @newestAt, 0)
     ON CONFLICT (chapter_id) DO UPDATE SET
       server_cursor = excluded.server_cursor,
       pull_pending = excluded.pull_pending,
       last_remote_edit_at = coalesce(excluded.last_remote_edit_at, last_remote_edit_at)`,
  ).run({ chapterId, cursor: page.cursor, hasMore: Number(page.hasMore), newestAt: page.newestAt })
  return changes
}

function readChanges(
  connection: Connection,
  chapterId: string,
  doc: Y.Doc,
  { updates, deviceId }: CloudPage,
): CloudChange[] {
  const settledState = readSettledText(connection, chapterId)
  // Nothing was written here, so the cloud's text is the chapter's.
  if (!settledState)
    return updates.filter(({ bytes }) => !holds(doc, bytes)).map(({ bytes }) => ({ bytes, isRescue: false }))
  const settled = documentOf(settledState)
  const { changes, settledIds } = takeInCloudUpdates(
    {
      doc: documentOf(Y.encodeStateAsUpdate(doc)),
      settled,
      unsettled: listUnsettled(connection, chapterId),
      deviceId,
    },
    updates,
  )
  for (const id of settledIds) settleUpdate(connection, id)
  const isQuiet = !changes.some(({ isRescue }) => isRescue) && !hasUnsettled(connection, chapterId)
  if (isQuiet) dropSettledText(connection, chapterId)
  else writeSettledText(connection, chapterId, Y.encodeStateAsUpdate(settled))
  return changes
}
