import {
  accountRuntime,
  type Connection,
  type LocalDatabase,
  runtimeShutdownRegistry,
  systemEnv,
  warnMetadata,
} from '../runtime/index.ts'
import {
  accountServices,
  authService,
  getAppPreferences,
  getLocalR2CachePath,
  isUnauthenticated,
} from '../shell/index.ts'
import { notePreparation } from './health/health.ts'
import { startOutboxTidying } from './outbox-tidying.ts'
import {
  bindVaultOwner,
  connectOutboxPorts,
  getVaultOwner,
  hasDueMetadataOperations,
} from './outbox/index.ts'
import { runPictureCycle } from './pictures/cycle.ts'
import { PICTURE_INTERVAL_MS } from './pictures/limits.ts'
import { installAccountMediaSession } from './pictures/media-session.ts'
import { hasMetadataSyncWork, runMetadataCycle } from './rows/cycle.ts'
import { METADATA_SYNC_INTERVAL_MS } from './rows/limits.ts'
import { PulledNews } from './rows/news.ts'
import type { IdentityAuth } from './session/lease.ts'
import { CloudSyncSessionManager } from './session/manager.ts'
import { CloudSyncSession } from './session/session.ts'
import { CHAPTER_YJS_CYCLE_MUTEX_KEY, startChapterYjsSync } from './texts/install.ts'
import { listConvergenceTargets } from './texts/targets.ts'
import { TrashSweeper } from './trash-sweeper.ts'

let active: CloudSyncSessionManager | undefined
let trash: TrashSweeper | undefined

/** The mounted account's, for requests of its pages. */
export const getActiveCloudSyncSessionManager = (): CloudSyncSessionManager | undefined => active

/** A clock that is put right looks like a sleep. Until its dates have moved along, the trash hides what lies there. */
export const lookThroughTrash = (): void => void trash?.sweep()

/** Starts all that cloud sync does by itself. Until the author has switched it on, that is only to fetch pictures. */
export function installCloudSync(database: LocalDatabase): void {
  const service = authService()
  const auth = mountedIdentity()
  installAccountMediaSession(auth)
  const manager = new CloudSyncSessionManager({
    getCurrentUserId: () => auth.getCurrentUserId(),
    onAuthStateChanged: (listener) => service.onAuthStateChanged(listener),
    isCloudSyncEnabled: () => database.read(getAppPreferences).cloudSyncEnabled,
    claimVault: (userId) => database.writeTransaction((connection) => claimVault(connection, userId)),
    openSession: (userId) =>
      new CloudSyncSession({
        userId,
        auth,
        transport: service.resolveTransports().sync,
        apiUrl: () => accountServices().apiUrl(),
      }),
  })
  active = manager
  runtimeShutdownRegistry.registerSession('cloud-sync', () => {
    manager.dispose()
    if (active === manager) active = undefined
  })

  const news = new PulledNews(database)
  const sweeper = new TrashSweeper(
    database,
    async () => (await manager.getCurrentSession()?.rows.usage())?.observedAt,
  )
  trash = sweeper
  const endSweeping = sweeper.start()
  runtimeShutdownRegistry.registerCycle('recycle-retention', () => {
    endSweeping()
    trash = undefined
  })
  runtimeShutdownRegistry.registerCycle('outbox-tidying', startOutboxTidying(database))
  const rows = {
    mutexKey: 'metadata',
    async run(session: CloudSyncSession) {
      await runMetadataCycle(session, { db: database, news, onPulled: () => sweeper.notePull() })
      await database.enqueueWrite((connection) => notePreparation(connection, session.userId))
    },
  }
  const [changeRecorded, stopWaiting] = manager.runWhenWritten(rows)
  runtimeShutdownRegistry.registerCycle('changed-rows', stopWaiting)
  runtimeShutdownRegistry.registerCycle('recorded-changes', connectOutboxPorts({ changeRecorded }))
  runtimeShutdownRegistry.registerCycle(
    'metadata-sync',
    manager.driveSessionCycle({
      ...rows,
      intervalMs: METADATA_SYNC_INTERVAL_MS,
      shouldContinue: (session) => hasMetadataSyncWork(database, session),
    }),
  )
  runtimeShutdownRegistry.registerCycle(
    'media-upload',
    manager.driveSessionCycle({
      intervalMs: PICTURE_INTERVAL_MS,
      mutexKey: 'media',
      run: (session) => runPictureCycle(session, { db: database, cachePathOf: getLocalR2CachePath }),
    }),
  )
  runtimeShutdownRegistry.registerCycle('chapter-yjs-sync', startChapterYjsSync(manager, { database, news }))
  void manager.reevaluate()
}

/** Before the program ends: a chapter goes with its row. */
export async function sendLastChanges(database: LocalDatabase): Promise<void> {
  const owner = active?.getCurrentSession()?.userId
  const isOwed =
    owner !== undefined &&
    database.read(
      (connection) =>
        hasDueMetadataOperations(connection) ||
        listConvergenceTargets(connection, { owner, now: systemEnv.now(), limit: 1 }).length > 0,
    )
  if (isOwed) await active?.runLastCycles(['metadata', CHAPTER_YJS_CYCLE_MUTEX_KEY])
}

/** Whose data is mounted, for as long as they are signed in. */
export function mountedIdentity(): IdentityAuth {
  const service = authService()
  // While accounts are switched, the next one is signed in already and this data is still another's.
  const owner = accountRuntime.userId
  return {
    getCurrentUserId: () => (service.getCurrentUserId() === owner ? owner : null),
    getAccessToken: () => service.getAccessToken(),
    refresh: () => service.refreshAccessToken(),
    isUnauthenticated,
  }
}

/** Whoever switches sync on first has the data of this device for good. */
function claimVault(connection: Connection, userId: string): boolean {
  bindVaultOwner(connection, userId)
  const owner = getVaultOwner(connection)
  if (owner === userId) return true
  warnMetadata('[sync] The data here belongs to another account', { ids: { owner, userId } })
  return false
}
