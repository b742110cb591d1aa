import { parsedJson } from '../../../shared/json.ts'
import {
  coveredOperationIds,
  deleteOperations,
  type EntityPayload,
  type EntityTable,
  recordEntityConfirmation,
  recordEntityRestore,
  type SyncOperation,
} from '../outbox/index.ts'
import { openConflict } from './conflicts.ts'
import type { RowSync } from './parts.ts'
import { readRowToSend } from './queue-row.ts'
import { forgetStandingWords, keepForRecovery } from './recovery.ts'
import { deleteAgain, type RemoteRow, replaceRow } from './take-in.ts'
import { hasSameWords, wordsDigest } from './words.ts'

/**
 * The cloud holds another row of the same version. What is written wins over its deletion, and between two texts the author
 * decides.
 */
export async function meetConflict(sync: RowSync, operation: SyncOperation): Promise<void> {
  const { db, session, fence, news, env } = sync
  const table = operation.entity_table as EntityTable
  const localId = operation.entity_id
  const { row, fence: dataset } = await fence.call(() => session.rows.read(table, localId))
  // It has changed again, so the next pull brings it.
  if (row?.version !== operation.next_version) return
  const theirs: RemoteRow = {
    ...row,
    entityType: table,
    payload: parsedJson(row.payloadJson) as EntityPayload,
  }

  await db.writeTransaction((connection) => {
    session.assertCurrent()
    const mine = readRowToSend(connection, table, localId)
    if (!mine) return
    const words = wordsDigest(table, theirs.payload)
    recordEntityConfirmation(connection, session.userId, { ...theirs, words }, dataset.syncGeneration)
    const isSameText = hasSameWords(table, mine, theirs.payload)
    if (table === 'chapters' && mine.deleted_at !== null && !theirs.deleted && isSameText) {
      deleteAgain(connection, theirs, env)
      return
    }
    // The author may have written on since: what is compared is what was sent.
    const sent = JSON.parse(operation.payload_json) as EntityPayload
    const sides = { owner: session.userId, table, localId, mine: sent, theirs: theirs.payload }
    const areLive = mine.deleted_at === null && !theirs.deleted
    if (areLive && !isSameText && !hasSameWords(table, sent, theirs.payload)) {
      openConflict(connection, { ...sides, operationId: operation.id }, env)
      deleteOperations(connection, coveredOperationIds(connection, operation))
      return
    }
    // The next version goes over this one.
    if (mine.version !== theirs.version) {
      if (!theirs.deleted && !isSameText)
        keepForRecovery(connection, { ...sides, payload: theirs.payload }, env)
      return
    }
    if (theirs.deleted && mine.deleted_at === null) {
      recordEntityRestore(connection, table, localId, env)
      return
    }
    replaceRow(connection, theirs, mine, env)
    forgetStandingWords(connection, table, localId)
    news.note(theirs)
  })
}
