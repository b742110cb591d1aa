import { type Connection, giveWay, noteChange, statement, warnMetadata } from '../../runtime/index.ts'
import { parseR2PointerKey } from '../../shell/index.ts'
import { isDatasetChange } from '../cloud/dataset.ts'
import { pushedBytes } from '../cloud/row-calls.ts'
import type { PushedRow, PushOutcome, PushReceipt } from '../cloud/row-calls.ts'
import {
  computeSyncContentHash,
  coveredOperationIds,
  deferOperations,
  deleteOperations,
  type EntityPayload,
  type EntityTable,
  holdOperations,
  listDueOperations,
  listPendingMediaUploads,
  markOperationsDead,
  readKnownCopy,
  recordEntityAttempt,
  recordEntityConfirmation,
  snapshotEntityPayload,
  type SyncOperation,
} from '../outbox/index.ts'
import { PICTURE_INTERVAL_MS } from '../pictures/limits.ts'
import type { SyncWorkBudget } from '../runs/budget.ts'
import { classifySyncFailure, SyncRunError } from '../runs/failures.ts'
import { findConflict, noteSides } from './conflicts.ts'
import { LAYERS } from './layers.ts'
import { METADATA_WIRE_BUDGET, PUSH_REQUESTS, PUSH_ROWS, ROW_MAX_BYTES } from './limits.ts'
import { meetConflict } from './meet-conflict.ts'
import type { RowSync } from './parts.ts'
import { hasMetadataReconciliation } from './reconcile.ts'
import { followWords, wordsDigest } from './words.ts'

interface WorkItem {
  operation: SyncOperation
  row: PushedRow
  bytes: number
}

export interface PushResult {
  accepted: number
  /** The cloud holds something that has to be pulled before the rest can go. */
  owesPull: boolean
}

/**
 * Sends what is due of the outbox. What the cloud does not take stays there until a pull has brought what it holds instead,
 * so that no words are lost in between.
 */
export async function flushMetadataOperations(sync: RowSync, budget: SyncWorkBudget): Promise<PushResult> {
  const result: PushResult = { accepted: 0, owesPull: false }
  // As long as nobody knows what was deleted elsewhere, it must not go there again.
  if (sync.db.read((connection) => hasMetadataReconciliation(connection, sync.session.userId))) return result
  const due = sync.db.read((connection) => listDueWork(connection, sync))
  const items = await holdForPictures(sync, due)
  const tooLong = items.filter(({ bytes }) => bytes > ROW_MAX_BYTES)
  await retire(sync, tooLong, 'entity-wire-limit')
  let failure: unknown = tooLong.length > 0 ? new SyncRunError('payload-limit') : undefined

  const batches = intoBatches(items.filter((item) => !tooLong.includes(item)).toSorted(parentsFirst))
  for (let requests = 0; batches.length > 0 && requests < PUSH_REQUESTS && budget.canStart(); requests++) {
    const batch = batches.shift()!
    budget.account(batch.length, bytesOf(batch))
    try {
      const pushed = await pushMetadataBatch(sync, batch)
      result.accepted += pushed.accepted
      result.owesPull ||= pushed.owesPull
    } catch (error) {
      if (isDatasetChange(error)) throw error
      const kind = classifySyncFailure(error)
      if (!sync.session.isCurrent() || !isAboutRows(kind)) {
        await defer(sync, batch, kind)
        throw error
      }
      failure = error
      // One of them is refused. The others must not suffer for it.
      const middle = Math.ceil(batch.length / 2)
      if (batch.length > 1) batches.unshift(batch.slice(0, middle), batch.slice(middle))
      else if (kind === 'invalid' || kind === 'payload-limit') await retire(sync, batch, kind)
      else await defer(sync, batch, kind)
    }
  }
  if (failure) throw failure
  return result
}

/** Behind all deletions. What was made in one moment has no order otherwise, and the cloud takes no row before its parent. */
const parentsFirst = ({ row: one }: WorkItem, { row: other }: WorkItem) =>
  Number(other.deleted) - Number(one.deleted) || layerOf(one) - layerOf(other)
const layerOf = ({ entityType }: PushedRow) => LAYERS[entityType as EntityTable] ?? 0

const isAboutRows = (kind: string) => kind === 'invalid' || kind.endsWith('-limit')
const bytesOf = (batch: readonly WorkItem[]) => batch.reduce((sum, { bytes }) => sum + bytes, 0)

function listDueWork(connection: Connection, { session, deviceId, env }: RowSync): WorkItem[] {
  return listDueOperations(connection, PUSH_ROWS, env.now()).map((operation) => {
    const { entity_table: entityType, entity_id: localId, operation_type: type } = operation
    const known = readKnownCopy(connection, session.userId, entityType as EntityTable, localId)
    const isNew = known.confirmedVersion === 0
    const { contentHash, payloadJson } = contentToSend(connection, operation)
    const row = {
      entityType,
      localId,
      version: operation.next_version,
      contentHash,
      payloadJson: entityType === 'chapters' ? withLength(connection, localId, payloadJson) : payloadJson,
      deleted: type === 'delete',
      // What lives here is wanted, even if another computer has brought its deletion.
      restore: type === 'restore' || (isNew && type !== 'delete'),
      expectedVersion: known.confirmedVersion,
      clientUpdatedAt: operation.created_at,
    }
    return { operation, row, bytes: pushedBytes(deviceId, row) }
  })
}

/** As long as the author has neither decided between two texts nor written on, the cloud's stays there, whatever else has changed. */
function contentToSend(
  connection: Connection,
  { entity_table, entity_id, operation_type, content_hash, payload_json }: SyncOperation,
): Pick<PushedRow, 'contentHash' | 'payloadJson'> {
  const table = entity_table as EntityTable
  const conflict = operation_type === 'delete' ? undefined : findConflict(connection, table, entity_id)
  if (!conflict) return { contentHash: content_hash, payloadJson: payload_json }
  const payload = followWords(table, JSON.parse(payload_json) as EntityPayload, {
    before: conflict.mine,
    after: conflict.theirs,
  })
  return { contentHash: computeSyncContentHash(table, payload), payloadJson: JSON.stringify(payload) }
}

/** A chapter's text goes another way, and may come much later. So its row says how long that is. */
function withLength(connection: Connection, chapterId: string, payloadJson: string): string {
  const add = "SELECT json_set(?, '$.word_count', word_count) FROM chapters WHERE id = ?"
  const longer = statement(connection, add).pluck().get(payloadJson, chapterId) as string | undefined
  // Its novel may be gone for good.
  return longer ?? payloadJson
}

const PICTURE_COLUMNS: Partial<Record<string, string>> = { projects: 'cover_url', assets: 'cover_image' }

/**
 * A changed row waits for the upload of its picture. A new one doesn't: all that hangs on it would have to wait, too. Answers
 * what can go.
 */
async function holdForPictures(
  { db, session, env }: RowSync,
  items: readonly WorkItem[],
): Promise<WorkItem[]> {
  const uploads = new Set(
    db.read((connection) => listPendingMediaUploads(connection, -1)).map(({ storageKey }) => storageKey),
  )
  const isHeld = ({ row }: WorkItem) => {
    const column = PICTURE_COLUMNS[row.entityType]
    if (!column || uploads.size === 0 || row.deleted || row.expectedVersion === 0) return false
    const url = (JSON.parse(row.payloadJson) as EntityPayload)[column]
    return typeof url === 'string' && uploads.has(parseR2PointerKey(url) ?? '')
  }
  const held = items.filter(isHeld)
  if (held.length > 0)
    await db.writeTransaction((connection) => {
      session.assertCurrent()
      holdOperations(
        connection,
        held.map(({ operation }) => operation),
        env.now() + PICTURE_INTERVAL_MS,
      )
    })
  return items.filter((item) => !held.includes(item))
}

/** Deletions go by themselves: they are taken even where there is no room for more. */
function intoBatches(items: readonly WorkItem[]): WorkItem[][] {
  const batches: WorkItem[][] = []
  for (const item of items) {
    const last = batches.at(-1)
    const fits =
      last && last[0]!.row.deleted === item.row.deleted && bytesOf(last) + item.bytes <= METADATA_WIRE_BUDGET
    if (fits) last.push(item)
    else batches.push([item])
  }
  return batches
}

async function pushMetadataBatch(sync: RowSync, batch: readonly WorkItem[]): Promise<PushResult> {
  const { db, session, fence, deviceId, env } = sync
  await db.writeTransaction((connection) => {
    session.assertCurrent()
    const { syncGeneration } = fence.carry()
    for (const { row } of batch)
      recordEntityAttempt(connection, session.userId, asEntity(row), syncGeneration)
  })
  const rows = batch.map(({ row }) => row)
  const { receipts, fence: dataset } = await fence.call((carried) =>
    session.rows.push(deviceId, rows, carried),
  )
  const outcomes = matchPushReceipts(rows, receipts)
  const withOutcome = (...wanted: PushOutcome[]) =>
    batch.filter((_item, index) => wanted.includes(outcomes[index]!))
  await giveWay()
  const accepted = withOutcome('accepted')
  const skipped = withOutcome('skipped_stale', 'skipped_tombstone', 'deferred_parent')
  const conflicting = withOutcome('conflict')
  await db.writeTransaction((connection) => {
    session.assertCurrent()
    for (const { operation, row } of accepted) {
      const payload = JSON.parse(row.payloadJson) as EntityPayload
      const words = wordsDigest(row.entityType as EntityTable, payload)
      const entity = { ...asEntity(row), deleted: row.deleted, words }
      // Its novel may have been deleted for good meanwhile. Should that live on, the row is new here.
      if (snapshotEntityPayload(connection, entity.entityType, row.localId))
        recordEntityConfirmation(connection, session.userId, entity, dataset.syncGeneration)
      deleteOperations(connection, coveredOperationIds(connection, operation))
      const mine = JSON.parse(operation.payload_json) as EntityPayload
      noteSides(connection, { table: entity.entityType, localId: row.localId, mine, theirs: payload }, env)
    }
    tellArrival(connection, accepted)
    // A conflict that cannot be met yet comes up again, but not at once.
    deferOperations(
      connection,
      [...skipped, ...conflicting].map(({ operation }) => operation),
      'unknown',
      env.now(),
    )
  })
  for (const outcome of REFUSALS) await retire(sync, withOutcome(outcome), outcome)
  // Children first: one that came back with its parent would seem to disagree with what others have written in it.
  for (const { operation } of conflicting.toReversed()) await meetConflict(sync, operation)
  return { accepted: accepted.length, owesPull: skipped.length + conflicting.length > 0 }
}

const REFUSALS = ['rejected', 'skipped_unknown_type', 'unknown'] as const

const asEntity = ({ entityType, localId, version, contentHash }: PushedRow) => ({
  entityType: entityType as EntityTable,
  localId,
  version,
  contentHash,
})

/** One outcome for each row, in their order. An answer that does not fit what was sent says nothing about it. */
export function matchPushReceipts(
  sent: readonly Pick<PushedRow, 'entityType' | 'localId' | 'version'>[],
  receipts: readonly PushReceipt[],
): PushOutcome[] {
  const keyOf = ({ entityType, localId, version }: (typeof sent)[number]) =>
    JSON.stringify([entityType, localId, version])
  const outcomes = new Map(receipts.map((receipt) => [keyOf(receipt), receipt.outcome]))
  const matched = sent.map((row) => outcomes.get(keyOf(row)))
  if (receipts.length !== sent.length || matched.includes(undefined)) {
    warnMetadata('[sync] The receipts do not fit what was pushed', {
      numbers: { sent: sent.length, receipts: receipts.length },
    })
    throw new SyncRunError('unknown')
  }
  return matched as PushOutcome[]
}

function defer({ db, session, env }: RowSync, batch: readonly WorkItem[], failure: string): Promise<void> {
  return db.writeTransaction((connection) => {
    if (!session.isCurrent()) return
    deferOperations(
      connection,
      batch.map(({ operation }) => operation),
      failure,
      env.now(),
    )
  })
}

/** What the cloud will never take waits for the author. */
async function retire(
  { db, session, env }: RowSync,
  batch: readonly WorkItem[],
  reason: string,
): Promise<void> {
  if (batch.length === 0) return
  await db.writeTransaction((connection) => {
    if (!session.isCurrent()) return
    const ids = batch.flatMap(({ operation }) => coveredOperationIds(connection, operation))
    markOperationsDead(connection, ids, env.now(), reason)
    tellArrival(connection, batch)
  })
}

/** Pages of skills say which are still on their way. */
function tellArrival(connection: Connection, batch: readonly WorkItem[]): void {
  if (batch.some(({ row }) => row.entityType.startsWith('user_skill_')))
    noteChange(connection, null, 'skills')
}
