import { type Connection, type Env, statement } from '../../runtime/index.ts'
import {
  classifyAbsentEntity,
  entityIdOf,
  type EntityPayload,
  type EntityTable,
  findNewestOperation,
  forgetEntityOperations,
  forgetKnownCopy,
  METADATA_ENTITY_REGISTRY,
  readFeedAnew,
  readKnownCopy,
  snapshotEntityPayload,
  SYNC_ENTITY_TABLES,
} from '../outbox/index.ts'
import type { SyncWorkBudget } from '../runs/budget.ts'
import { SyncRunError } from '../runs/failures.ts'
import { LAYERS } from './layers.ts'
import { DOUBT_MS } from './limits.ts'
import type { RowSync } from './parts.ts'
import { keepLostRow } from './recovery.ts'
import { listRowsAfter, placeBehind, type TablePlace } from './table-walk.ts'
import { bringNovelBack, letNovelGo, replaceRow } from './take-in.ts'

// The cloud cleans up now and then: it forgets what was deleted long ago, and with it that it was deleted. A computer that was
// away would bring all of that back. So it reads the feed from its start, notes what there is, and whatever the cloud once had
// and has no more is gone. Each step stands on the disk, and the next run goes on where the last one ended.

interface Run extends TablePlace {
  /** "doubted" for as long as nobody believes what the feed said, and "again" while it is read a second time. */
  phase: 'manifest' | 'doubted' | 'again' | 'absent'
  updatedAt: number
}

function readRun(connection: Connection, owner: string): Run | undefined {
  return statement(
    connection,
    `SELECT phase, table_index AS tableIndex, after_key AS afterKey, updated_at AS updatedAt
     FROM metadata_reconciliation_runs WHERE owner_user_id = ?`,
  ).get(owner) as Run | undefined
}

function writeRun(connection: Connection, owner: string, run: Run): void {
  statement(
    connection,
    `INSERT OR REPLACE INTO metadata_reconciliation_runs (owner_user_id, phase, table_index, after_key, updated_at)
     VALUES (?, ?, ?, ?, ?)`,
  ).run(owner, run.phase, run.tableIndex, run.afterKey, run.updatedAt)
}

export const hasMetadataReconciliation = (connection: Connection, owner: string): boolean =>
  readRun(connection, owner) !== undefined

/** Called when the cloud has cleaned up. */
export function beginReconciliation(
  connection: Connection,
  owner: string,
  env: Env,
  phase: 'manifest' | 'again' = 'manifest',
): void {
  connection.prepare('DELETE FROM metadata_reconciliation_rows WHERE owner_user_id = ?').run(owner)
  writeRun(connection, owner, { phase, tableIndex: 0, afterKey: '', updatedAt: env.now() })
  readFeedAnew(connection)
}

/**
 * Notes a page of the feed as part of what the cloud has. Whatever changes meanwhile comes again at its end, and what others make
 * while this computer still looks for what is gone counts, too.
 */
export function noteInManifest(
  connection: Connection,
  owner: string,
  rows: readonly { entityType: string; localId: string }[],
): void {
  if (!hasMetadataReconciliation(connection, owner)) return
  for (const { entityType, localId } of rows)
    statement(
      connection,
      'INSERT OR IGNORE INTO metadata_reconciliation_rows (owner_user_id, entity_type, local_id) VALUES (?, ?, ?)',
    ).run(owner, entityType, localId)
}

/** Called after a complete pull. False while it is not known what was deleted: until then nothing may be sent. */
export async function reconcileMetadataHistory(sync: RowSync, budget: SyncWorkBudget): Promise<boolean> {
  const { db, session, env } = sync
  const owner = session.userId
  const run = db.read((connection) => readRun(connection, owner))
  if (!run) return true
  if (run.phase === 'doubted') {
    if (Math.abs(env.now() - run.updatedAt) < DOUBT_MS) throw new SyncRunError('fence')
    await db.writeTransaction((connection) => {
      session.assertCurrent()
      beginReconciliation(connection, owner, env, 'again')
    })
    return false
  }
  if (run.phase !== 'absent') {
    const isDoubted = run.phase === 'manifest' && db.read((connection) => lacksEveryNovel(connection, owner))
    const phase = isDoubted ? 'doubted' : 'absent'
    await db.writeTransaction((connection) => {
      session.assertCurrent()
      writeRun(connection, owner, { phase, tableIndex: 0, afterKey: '', updatedAt: env.now() })
    })
    if (isDoubted) throw new SyncRunError('fence')
  }
  while (budget.canStart()) {
    const isDone = await db.writeTransaction((connection) => {
      session.assertCurrent()
      return applyAbsenceBatch(connection, sync)
    }, 'streamed')
    if (isDone) return true
    await budget.yield()
  }
  return false
}

/** It would empty the whole shelf. */
function lacksEveryNovel(connection: Connection, owner: string): boolean {
  const novels = connection
    .prepare(
      `SELECT EXISTS (
         SELECT 1 FROM metadata_reconciliation_rows AS listed
         WHERE listed.owner_user_id = @owner AND listed.entity_type = 'projects' AND listed.local_id = projects.id
       ) FROM projects JOIN sync_entity_evidence AS known
         ON known.owner_user_id = @owner AND known.entity_type = 'projects' AND known.local_id = projects.id
       WHERE projects.deleted_at IS NULL AND known.confirmed_version > 0`,
    )
    .pluck()
    .all({ owner }) as (0 | 1)[]
  return novels.length > 0 && !novels.includes(1)
}

/** Parents come first: what hangs on them goes with them. */
const TABLES = SYNC_ENTITY_TABLES.toSorted((one, other) => (LAYERS[one] ?? 0) - (LAYERS[other] ?? 0))

/** Looks at some rows in one short write, and answers whether they were the last. */
function applyAbsenceBatch(connection: Connection, sync: RowSync): boolean {
  const owner = sync.session.userId
  const run = readRun(connection, owner)!
  const table = TABLES[run.tableIndex]
  if (!table) {
    connection.prepare('DELETE FROM metadata_reconciliation_runs WHERE owner_user_id = ?').run(owner)
    connection.prepare('DELETE FROM metadata_reconciliation_rows WHERE owner_user_id = ?').run(owner)
    return true
  }
  const keys = listRowsAfter(connection, table, run.afterKey)
  const listed = statement(
    connection,
    'SELECT 1 FROM metadata_reconciliation_rows WHERE owner_user_id = ? AND entity_type = ? AND local_id = ?',
  )
  for (const key of keys) {
    const localId = entityIdOf(table, key)
    if (!listed.get(owner, table, localId)) settleAbsentRow(connection, { table, localId }, sync)
  }
  writeRun(connection, owner, { phase: 'absent', ...placeBehind(run, keys), updatedAt: sync.env.now() })
  return false
}

function settleAbsentRow(
  connection: Connection,
  { table, localId }: { table: EntityTable; localId: string },
  { session, fence, deviceId, news, env }: RowSync,
): void {
  const owner = session.userId
  const payload = snapshotEntityPayload(connection, table, localId)
  if (!payload || isOfGoneNovel(connection, payload)) return
  const { syncGeneration } = fence.carry()
  const verdict = classifyAbsentEntity(connection, owner, table, localId, payload, syncGeneration)
  const isLive = payload.deleted_at === null
  const { confirmedVersion, isDeleted } = readKnownCopy(connection, owner, table, localId)
  const version = payload.version as number
  const goneParent = isLive ? findGoneParent(connection, owner, table, payload) : undefined
  // Whoever comes back without what they hang on would be refused by the cloud for ever.
  const deletedWith = goneParent ? goneParent.deletedAt : readNovelDeletion(connection, payload)
  const gone = { ...payload, deleted_at: payload.deleted_at ?? deletedWith }
  const row = { entityType: table, localId, payload: gone, version, contentHash: null, deleted: true }
  // As far as anybody knows it was never there. One that was on its way when the line broke may live on here alone.
  const wasThere = confirmedVersion > 0
  // What the cloud has forgotten is a deletion that was taken back here.
  const isTakenBack = wasThere && isLive && isDeleted
  if (isTakenBack && table === 'projects') {
    const receiver = { owner, deviceId, generation: syncGeneration, env }
    bringNovelBack(connection, { ...row, permanentlyDeleted: true }, receiver)
    return
  }
  if ((!wasThere || isTakenBack) && !goneParent) return
  if (isLive && verdict !== 'hide-unchanged') {
    const reason = verdict === 'recover-edited' ? verdict : 'recover-ambiguous'
    keepLostRow(connection, { owner, table, localId, payload, reason }, env)
  }
  if (table === 'projects') letNovelGo(connection, { ...row, permanentlyDeleted: true }, env)
  else if (isLive) replaceRow(connection, { ...row, permanentlyDeleted: false }, payload, env)
  else forgetEntityOperations(connection, table, localId)
  forgetKnownCopy(connection, owner, table, localId)
  if (isLive) news.note({ entityType: table, payload })
}

/** What is gone while its novel lies in the trash went with it, as far as anybody knows, and comes back with it. */
function readNovelDeletion(connection: Connection, { project_id: projectId }: EntityPayload): unknown {
  const find = statement(connection, 'SELECT deleted_at FROM projects WHERE id = ?').pluck()
  return typeof projectId === 'string' ? find.get(projectId) : null
}

/** All of it goes together, and what nobody else has is kept then. */
function isOfGoneNovel(connection: Connection, { project_id: projectId }: EntityPayload): boolean {
  const find = statement(connection, 'SELECT permanently_deleted FROM projects WHERE id = ?').pluck()
  return typeof projectId === 'string' && find.get(projectId) === 1
}

interface ForeignKey {
  table: string
  from: string
  on_delete: string
}

/**
 * What the row belongs to, if that has gone with the clean-up, and when. What was deleted here may come back, as it does with its
 * novel. What the row only mentions does not count.
 */
function findGoneParent(
  connection: Connection,
  owner: string,
  table: EntityTable,
  payload: EntityPayload,
): { deletedAt: number | null } | undefined {
  for (const { table: parent, from, on_delete } of connection.pragma(
    `foreign_key_list(${table})`,
  ) as ForeignKey[]) {
    const id = payload[from]
    if (on_delete !== 'CASCADE' || parent === 'projects' || !(parent in METADATA_ENTITY_REGISTRY)) continue
    if (typeof id !== 'string') continue
    const find = statement(connection, `SELECT deleted_at AS deletedAt FROM ${parent} WHERE id = ?`)
    const found = find.get(id) as { deletedAt: number | null } | undefined
    if (
      (!found || found.deletedAt !== null) &&
      findNewestOperation(connection, parent as EntityTable, id) === undefined &&
      readKnownCopy(connection, owner, parent as EntityTable, id).confirmedVersion === 0
    )
      return found ?? { deletedAt: null }
  }
  return undefined
}
