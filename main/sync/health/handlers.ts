import { z } from 'zod'
import type { CloudSyncFacts, SyncHealthSnapshot } from '../../../shared/sync/health.ts'
import { answer, noInput } from '../../ipc/index.ts'
import { listProjects } from '../../novel/index.ts'
import { accessTo, type DatabaseAccessor } from '../../runtime/index.ts'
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
import { IdentityLease } from '../session/lease.ts'
import { readSyncHealth, storeCloudStorage } from './health.ts'

export function registerMetadataSyncHandlers(getDatabase: DatabaseAccessor): void {
  registerConflictHandlers(getDatabase)
  const { read, write } = accessTo(getDatabase)
  const readHealth = (): SyncHealthSnapshot =>
    read((connection) =>
      readSyncHealth(connection, {
        currentUserId: authService().getCurrentUserId(),
        enabled: getAppPreferences(connection).cloudSyncEnabled,
      }),
    )
  const refreshStorage = async () => {
    const asked = await askCloudUsage()
    if (!asked) return
    const { userId, usage } = asked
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
  answer('syncCleanupList', noInput, () => read(listLateCloudDeletions))
  answer('syncCleanupRetry', z.strictObject({ id: z.string().min(1).max(128) }), async ({ id }) => {
    await write((connection) => retryCloudDeletion(connection, id))
    getActiveCloudSyncSessionManager()?.runAll()
  })
  answer('cloudSyncRestoreNow', noInput, () => restoreCloudBackupNow(getDatabase()))
  answer('syncRetryNow', noInput, async () => {
    // While the cloud is asked, another account may be opened: what it has given up is none of this author's business.
    const database = getDatabase()
    await refreshStorage()
    await database.writeTransaction((connection) => {
      reviveDeadOperations(connection)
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
    return { liveProjectCount, cloudProjectCount: liveProjectCount > 0 ? null : await countCloudNovels() }
  })
}

/** Works while sync is off, and claims nothing. Null when the cloud is out of reach. */
async function askCloudUsage() {
  const auth = mountedIdentity()
  const userId = auth.getCurrentUserId()
  if (userId === null) return null
  const lease = new IdentityLease({ userId, auth, signal: new AbortController().signal })
  const calls = createRowCalls(authService().resolveTransports().sync, lease.request)
  return calls.usage().then(
    (usage) => ({ userId, usage }),
    () => null,
  )
}

const countCloudNovels = async () => (await askCloudUsage())?.usage.liveProjectCount ?? null
