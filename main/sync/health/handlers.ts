/*
 * Answers a page that asks how sync is doing, lists or retries cloud deletions, restores the
 * backup or tries everything again. Health is read from the local database; the cloud is asked
 * about storage only when a request calls for it, and figures are then stored while a failure is
 * kept in memory. Both are tied to the user who asked, because the account may change while the
 * cloud answers. A retry asks the cloud first, then resets what failed in the database, and wakes
 * the session manager last.
 */
import { z } from 'zod'
import type { SyncFailureKind } from '../../../shared/sync/chapter-sync-status.ts'
import type { CleanupRetry, CloudSyncFacts, SyncHealthSnapshot } from '../../../shared/sync/health.ts'
import { answer, noInput } from '../../ipc/index.ts'
import { listProjects } from '../../novel/index.ts'
import { accessTo, type DatabaseAccessor, systemEnv } from '../../runtime/index.ts'
import { authService, getAppPreferences } from '../../shell/index.ts'
import { createRowCalls } from '../cloud/row-calls.ts'
import { registerConflictHandlers } from '../conflicts/handlers.ts'
import { getActiveCloudSyncSessionManager, mountedIdentity } from '../install.ts'
import {
  getVaultOwner,
  listLateCloudDeletions,
  retryCloudDeletion,
  retryFailedMediaUploads,
  reviveDeadOperations,
} from '../outbox/index.ts'
import { restoreCloudBackupNow } from '../restore.ts'
import { tryUnusableRowsAgain } from '../rows/inbox.ts'
import { classifySyncFailure } from '../runs/failures.ts'
import { IdentityLease } from '../session/lease.ts'
import { readSyncHealth, storeCloudStorage } from './health.ts'

export function registerMetadataSyncHandlers(getDatabase: DatabaseAccessor): void {
  registerConflictHandlers(getDatabase)
  const { read, write } = accessTo(getDatabase)
  // Kept in memory for as long as the handlers are registered. Each refresh replaces it, and a
  // success or nobody being signed in clears it.
  let refreshFailure: { userId: string; failure: SyncFailureKind } | undefined
  const readHealth = (): SyncHealthSnapshot => {
    const snapshot = read((connection) =>
      readSyncHealth(connection, {
        currentUserId: authService().getCurrentUserId(),
        enabled: getAppPreferences(connection).cloudSyncEnabled,
      }),
    )
    // Only the owner of the open data hears of the failure. Without an owner nothing matches, as
    // the right side is then null and the left a user id or undefined.
    return refreshFailure?.userId === snapshot.ownerUserId
      ? { ...snapshot, resourceRefreshFailure: refreshFailure.failure }
      : snapshot
  }
  const refreshStorage = async () => {
    const asked = await askCloudUsage()
    refreshFailure = asked && 'failure' in asked ? asked : undefined
    if (!asked || 'failure' in asked) return
    const { userId, usage } = asked
    // The account may have changed since the question was sent, so vault owner and current user
    // are compared again inside the write. Figures of one user are dropped if the data of another
    // is open by now.
    await write((connection) => {
      if (getVaultOwner(connection) === userId && authService().getCurrentUserId() === userId)
        storeCloudStorage(connection, userId, {
          usedBytes: usage.storageUsedBytes,
          limitBytes: usage.storageLimitBytes,
        })
    })
  }
  answer(
    'syncHealth',
    z.strictObject({ refreshResources: z.boolean().optional() }).optional(),
    async (wanted) => {
      if (wanted?.refreshResources) await refreshStorage()
      return readHealth()
    },
  )
  const page = { offset: z.int().min(0).max(1_000_000).optional(), limit: z.int().min(1).max(101).optional() }
  answer('syncCleanupList', z.strictObject(page), (wanted) =>
    read((connection) => listLateCloudDeletions(connection, systemEnv, wanted)),
  )
  answer(
    'syncCleanupRetry',
    z.strictObject({ id: z.string().min(1).max(128) }),
    async ({ id }): Promise<CleanupRetry> => {
      // Whoever waits for the cloud wants to hear at once that it is out of reach.
      await refreshStorage()
      const { ownerUserId, resourceRefreshFailure } = readHealth()
      // Comes before the cloud failure: without a matching owner the answer is `permission`,
      // whether or not the cloud was reached.
      if (ownerUserId === null) return { queued: false, failure: 'permission' }
      if (resourceRefreshFailure) return { queued: false, failure: resourceRefreshFailure }
      const isKnown = await write((connection) => retryCloudDeletion(connection, id))
      if (!isKnown) return { queued: false, failure: 'invalid' }
      // Woken after the write, so that a run finds the deletion already queued again.
      getActiveCloudSyncSessionManager()?.runAll()
      return { queued: true, failure: null }
    },
  )
  answer('cloudSyncRestoreNow', noInput, () => restoreCloudBackupNow(getDatabase()))
  answer('syncRetryNow', noInput, async () => {
    // While the cloud is asked, another account may be opened: what it has given up is none of this author's business.
    const database = getDatabase()
    if (readHealth().ownerUserId === null) return readHealth()
    // A failure here does not stop the retry; it only shows in the snapshot returned at the end.
    await refreshStorage()
    // Works on the database taken before the wait. Deleting the run state drops the last success
    // along with the failures, so health cannot say `checked` until a new success is recorded.
    await database.writeTransaction((connection) => {
      reviveDeadOperations(connection)
      tryUnusableRowsAgain(connection)
      retryFailedMediaUploads(connection)
      connection.exec('DELETE FROM sync_replica_scan_state')
      connection
        .prepare('DELETE FROM sync_run_state WHERE owner_user_id = ?')
        .run(getVaultOwner(connection) ?? '')
    })
    getActiveCloudSyncSessionManager()?.runAll()
    return readHealth()
  })
  answer('cloudSyncNudgeFacts', noInput, async (): Promise<CloudSyncFacts> => {
    const liveProjectCount = read(listProjects).length
    // The cloud is asked only when there are no projects here: with 3 local ones the answer is 3
    // and null.
    return { liveProjectCount, cloudProjectCount: liveProjectCount > 0 ? null : await countCloudNovels() }
  })
}

/** Works while sync is off, and claims nothing. Null when nobody is signed in. */
async function askCloudUsage() {
  const auth = mountedIdentity()
  const userId = auth.getCurrentUserId()
  if (userId === null) return null
  // Nothing else holds this controller, so the signal never aborts.
  const lease = new IdentityLease({ userId, auth, signal: new AbortController().signal })
  const calls = createRowCalls(authService().resolveTransports().sync, lease.request)
  // Both outcomes carry the user id, so the caller can tell later whose answer it is. A failed
  // request becomes a value and does not reject.
  return calls.usage().then(
    (usage) => ({ userId, usage }),
    (error: unknown) => ({ userId, failure: classifySyncFailure(error) }),
  )
}

async function countCloudNovels(): Promise<number | null> {
  const asked = await askCloudUsage()
  // A failure gives null, since 0 would claim that the cloud is empty.
  return asked && 'usage' in asked ? asked.usage.liveProjectCount : null
}
