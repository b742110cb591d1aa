/*
 * Works out from the local database how sync is doing, and keeps the cloud's storage figures
 * there. Reading health first settles whose data this is; failures, last success and storage are
 * looked up only when the vault owner is the signed-in user. Storing new figures also makes due
 * what a limit had held back, if room has grown. The mark set after the first full sync is the one
 * without which the state never becomes `checked`.
 */
import { z } from 'zod'
import { parsedJson } from '../../../shared/json.ts'
import type { CloudStorage, SyncFailure, SyncHealthSnapshot } from '../../../shared/sync/health.ts'
import {
  type Connection,
  type Env,
  readSetting,
  SETTING_KEYS,
  statement,
  systemEnv,
  writeSetting,
} from '../../runtime/index.ts'
import { getVaultOwner } from '../outbox/index.ts'
import { owesBackfill } from '../rows/backfill.ts'
import { owesPull } from '../rows/pull.ts'
import { safeSyncFailure } from '../runs/run-state.ts'
import { owesWholeTexts } from '../texts/targets.ts'

/** What is owed for longer than this is worth a word; what was typed just now is not. */
const LATE_MS = 60_000

interface Environment {
  currentUserId: string | null
  /** The author's preference. */
  enabled: boolean
}

export function readSyncHealth(
  connection: Connection,
  { currentUserId, enabled }: Environment,
  env: Pick<Env, 'now'> = systemEnv,
): SyncHealthSnapshot {
  const vaultOwner = getVaultOwner(connection)
  // Null when nobody is signed in, when the vault belongs to someone else, and when it has no
  // owner yet.
  const ownerUserId = vaultOwner === currentUserId ? currentUserId : null
  const syncActive = enabled && ownerUserId !== null
  // With sync switched off failures are not told, though `checkedAt` and `storage` still are.
  const failures = syncActive ? readFailures(connection, ownerUserId) : []
  const checkedAt = ownerUserId === null ? null : readCheckedAt(connection, ownerUserId)
  const complete = readSetting(connection, SETTING_KEYS.isSyncPrepared) === true
  const stateOf = (): SyncHealthSnapshot['state'] => {
    // Has to come first, as a bound vault with nobody signed in would also meet the next
    // condition.
    if (currentUserId === null) return 'signed-out'
    // A vault without an owner is nobody else's. It falls through to `working`, having no last
    // success to show.
    if (vaultOwner !== null && ownerUserId === null) return 'different-account'
    // One final failure is enough; those that will be retried do not call for attention.
    if (failures.some(({ retrying }) => !retrying)) return 'attention'
    // Whoever has just asked to try again has not heard yet how that went.
    return complete && checkedAt !== null && !isLate(connection, env.now() - LATE_MS) ? 'checked' : 'working'
  }
  return {
    ownerUserId,
    state: stateOf(),
    syncActive,
    preparation: { complete },
    failures,
    checkedAt,
    storage: ownerUserId === null ? null : readCloudStorage(connection, ownerUserId),
  }
}

/** What was called off was no failure. */
const NOT_TOLD: readonly SyncFailure['reason'][] = ['cancelled']

/**
 * Joins failed uploads, run states and dead operations into one list. `DISTINCT` keeps it short:
 * forty uploads that failed with the same code give a single entry.
 */
function readFailures(connection: Connection, owner: string): SyncFailure[] {
  // What failed with a chapter that is deleted by now is nobody's trouble.
  const runs = statement(
    connection,
    `SELECT DISTINCT failure_code AS code, retry_at IS NOT NULL AS retrying FROM sync_run_state
     WHERE owner_user_id = ? AND failure_code IS NOT NULL AND (
       channel <> 'yjs' OR scope_id IN (SELECT id FROM chapters WHERE deleted_at IS NULL AND id > '')
     )`,
  ).all(owner) as { code: string; retrying: 0 | 1 }[]
  const refused = statement(
    connection,
    'SELECT DISTINCT dead_reason FROM sync_operations WHERE dead_at IS NOT NULL',
  )
    .pluck()
    .all() as string[]
  // One for which there is no room goes on by itself once there is some.
  const pictures = statement(
    connection,
    "SELECT DISTINCT failure_code = 'storage-limit' FROM media_upload_queue WHERE status = 'failed'",
  )
    .pluck()
    .all() as (0 | 1 | null)[]
  // A failed upload without a code compares to null and is told as `picture`. The filter runs
  // last, on the reasons as they will be told.
  return [
    ...pictures.map((isForRoom): SyncFailure =>
      isForRoom === 1 ? { reason: 'storage-limit', retrying: true } : { reason: 'picture', retrying: false },
    ),
    ...runs.map(({ code, retrying }) => ({ reason: safeSyncFailure(code), retrying: retrying === 1 })),
    ...refused.map((reason) => ({
      reason: reason.endsWith('-limit') ? ('payload-limit' as const) : ('invalid' as const),
      retrying: false,
    })),
  ].filter(({ reason }) => !NOT_TOLD.includes(reason))
}

/** When rows last went well. */
const readCheckedAt = (connection: Connection, owner: string) =>
  (statement(
    connection,
    "SELECT last_success_at FROM sync_run_state WHERE owner_user_id = ? AND channel = 'metadata'",
  )
    .pluck()
    .get(owner) as number | null | undefined) ?? null

/**
 * Used in both directions: `parse` throws before figures that do not fit are stored, while
 * `safeParse` turns stored ones that do not fit into null.
 */
const storage = z.object({ usedBytes: z.int().min(0), limitBytes: z.int().min(0) })

function readCloudStorage(connection: Connection, owner: string): CloudStorage | null {
  const json = statement(
    connection,
    'SELECT usage_json FROM sync_cloud_resource_usage WHERE owner_user_id = ?',
  )
    .pluck()
    .get(owner)
  return storage.safeParse(parsedJson(String(json))).data ?? null
}

/**
 * Below zero when more is used than the limit allows; the comparison of before and after still
 * holds.
 */
const freeBytes = ({ usedBytes, limitBytes }: CloudStorage) => limitBytes - usedBytes

/** Where there is more room than before, what waits for it need not wait any longer. */
export function storeCloudStorage(
  connection: Connection,
  owner: string,
  usage: CloudStorage,
  env: Pick<Env, 'now'> = systemEnv,
): void {
  // Must be read before the row is replaced. With 90 of 100 used there were 10 free; 95 of 200
  // leaves 105, so what waits is released. Without earlier figures it is released too.
  const before = readCloudStorage(connection, owner)
  connection
    .prepare(
      'INSERT OR REPLACE INTO sync_cloud_resource_usage (owner_user_id, usage_json, updated_at) VALUES (?, ?, ?)',
    )
    .run(owner, JSON.stringify(storage.parse(usage)), env.now())
  if (before && freeBytes(usage) <= freeBytes(before)) return
  // A time of 0 lies in the past, so nothing is left to wait for. Run states without a retry time
  // are not touched: a final failure stays final.
  connection.exec(`
    UPDATE sync_operations SET next_attempt_at = 0 WHERE dead_at IS NULL AND failure_code LIKE '%-limit';
    UPDATE sync_run_state SET retry_at = 0 WHERE retry_at IS NOT NULL AND failure_code LIKE '%-limit';
  `)
}

/**
 * With the clock at 100,000 the caller passes 40,000: an operation created at 30,000 is late, one
 * at 40,000 or later is not. Dead operations are left out here, as they are told as failures.
 */
function isLate(connection: Connection, before: number): boolean {
  const find = `SELECT 1 FROM sync_operations WHERE dead_at IS NULL AND created_at < @before
    UNION ALL SELECT 1 FROM chapter_unsettled_updates WHERE created_at < @before
    UNION ALL SELECT 1 FROM chapter_yjs_journal WHERE synced_at IS NULL AND created_at < @before LIMIT 1`
  return statement(connection, find).get({ before }) !== undefined
}

/** Called after each cycle: once everything has been in the cloud, the first sync is over for good. */
export function notePreparation(connection: Connection, owner: string): void {
  // This function never takes the mark back, so later cycles end after this one read.
  if (readSetting(connection, SETTING_KEYS.isSyncPrepared) === true) return
  const owesRows =
    owesPull(connection) ||
    owesBackfill(connection, owner) ||
    connection.prepare('SELECT 1 FROM sync_operations WHERE dead_at IS NULL LIMIT 1').get() !== undefined
  // Dead operations do not count as owed, so a refused row does not keep the first sync open.
  // Texts are looked at only once no rows are owed.
  if (!owesRows && !owesWholeTexts(connection, { owner, now: Number.MAX_SAFE_INTEGER }))
    writeSetting(connection, SETTING_KEYS.isSyncPrepared, true)
}
