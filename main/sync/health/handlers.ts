import type { CloudSyncFacts, SyncHealthSnapshot } from '../../../shared/sync/health.ts'
import { answer, noInput } from '../../ipc/index.ts'
import { listProjects } from '../../novel/index.ts'
import { accessTo, type DatabaseAccessor } from '../../runtime/index.ts'
import { authService, getAppPreferences } from '../../shell/index.ts'
import { createRowCalls } from '../cloud/row-calls.ts'
import { registerConflictHandlers } from '../conflicts/handlers.ts'
import { getActiveCloudSyncSessionManager, mountedIdentity } from '../install.ts'
import { getVaultOwner, retryFailedMediaUploads, reviveDeadOperations } from '../outbox/index.ts'
import { IdentityLease } from '../session/lease.ts'
import { readSyncHealth } from './health.ts'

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
  answer('syncHealth', noInput, readHealth)
  answer('syncRetryNow', noInput, async () => {
    await write((connection) => {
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

/** Works while sync is off, and claims nothing. */
async function countCloudNovels(): Promise<number | null> {
  const auth = mountedIdentity()
  const userId = auth.getCurrentUserId()
  if (userId === null) return null
  const lease = new IdentityLease({ userId, auth, signal: new AbortController().signal })
  const calls = createRowCalls(authService().resolveTransports().sync, lease.request)
  return calls.usage().then(
    ({ liveProjectCount }) => liveProjectCount,
    () => null,
  )
}
