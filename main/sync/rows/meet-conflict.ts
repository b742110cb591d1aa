import { parsedRecord } from '../../../shared/json.ts'
import type { EntityTable, SyncOperation } from '../outbox/index.ts'
import type { RowSync } from './parts.ts'
import { receiverOf } from './pull.ts'
import { takeInRow } from './take-in.ts'
import type { RemoteRow } from './write-row.ts'

/** The cloud holds another row of the same version, of which no pull has told yet. */
export async function meetConflict(sync: RowSync, operation: SyncOperation): Promise<void> {
  const { db, session, fence, news } = sync
  const table = operation.entity_table as EntityTable
  const localId = operation.entity_id
  const { row } = await fence.call(() => session.rows.read(table, localId))
  // It has changed again, so the next pull brings it.
  if (row?.version !== operation.next_version) return
  const theirs: RemoteRow = { ...row, entityType: table, payload: parsedRecord(row.payloadJson) }
  await db.writeTransaction((connection) => {
    session.assertCurrent()
    if (takeInRow(connection, theirs, receiverOf(sync))) news.note(theirs)
  })
}
