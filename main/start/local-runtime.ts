import type { DesktopHost } from '../../desktop/index.ts'
import { finishPurges, mendChapterOrder, novelPorts, removeUnfinishedExports } from '../novel/index.ts'
import {
  AssistantQuitCoordinator,
  assistantQuitDialogCopy,
  createProductionRuntimeLifecycle,
  type DatabaseAccessor,
  leaveDamagedLog,
  LocalDatabase,
  type LocalDataPaths,
  logMetadata,
  noteNovels,
  QUIT_QUIESCE_DEADLINE_MS,
  type RuntimeLifecycle,
  scheduleQuitIdleCheck,
  type SetAside,
  setAsideLostData,
  setDamagedAside,
  type Slots,
  systemEnv,
  warnErrorMetadata,
  writeRefusalOf,
} from '../runtime/index.ts'
import { isSyncOn } from '../sync/outbox/index.ts'
import { bringShippedSkills } from './shipped-skills.ts'
import { repairStoryProjections } from './story-projections.ts'

const THIRTY_DAYS_MS = 30 * 24 * 60 * 60 * 1000

/** What one mounted account consists of. */
export interface LocalRuntime {
  database: LocalDatabase
  runtimeLifecycle: RuntimeLifecycle
  quitCoordinator: AssistantQuitCoordinator
  requireLocalDatabase: DatabaseAccessor
  /** What its files had lost before it was opened. */
  lost: SetAside | undefined
}

export class LocalDataUnavailableError extends Error {
  override name = 'LocalDataUnavailableError'
}

interface Surroundings {
  slots: Slots
  host: DesktopHost
  /** Asks every window to save what its editors hold; false when the author wants to stay because of it. */
  saveEditors: () => Promise<boolean>
  /** Asks the application to quit. */
  quit: () => void
}

/**
 * Opens an account's database and starts the work that belongs to it. Queued steps run behind each other
 * on the write queue without holding up the start; none of them can fail it.
 */
export async function initializeLocalRuntime(
  paths: LocalDataPaths,
  around: Surroundings,
): Promise<LocalRuntime> {
  const { slots } = around
  const isStored = paths.databasePath !== ':memory:'
  const lost = isStored ? saveWhatIsLost(paths) : undefined
  const database = await openDatabase(paths)
  if (lost) database.read(leaveDamagedLog)
  let isOpen = true
  const requireLocalDatabase = () => {
    if (!isOpen) throw new Error('Local data storage is not initialized.')
    return database
  }
  const runtimeLifecycle = createProductionRuntimeLifecycle(slots, {
    database,
    onDatabaseClosed: () => {
      isOpen = false
    },
  })
  const quitCoordinator = createQuitCoordinator(database, runtimeLifecycle, around)
  const runtime = { database, runtimeLifecycle, quitCoordinator, requireLocalDatabase, lost }

  if (!isStored) {
    await database.enqueueWrite((db) => slots.seedBundledAgentSkills(db))
    return runtime
  }
  await reconcileInterruptedRunsAtStartup(database, slots)
  queueRepairs(database, slots)
  startBackgroundWork(database, paths, slots)
  slots.setAssistantRunStateChangeListener(() => quitCoordinator.onRunsChanged())
  slots.startStorageMaintenance(database, paths)
  return runtime
}

function saveWhatIsLost(paths: LocalDataPaths): SetAside | undefined {
  try {
    return setAsideLostData(paths)
  } catch (cause) {
    throw unavailable(paths, cause)
  }
}

/** SQLite itself says only that it cannot open a file in a folder that takes none. */
const unavailable = ({ accountDataRoot }: LocalDataPaths, cause: unknown) =>
  new LocalDataUnavailableError('Local data storage is unavailable.', {
    cause: writeRefusalOf(accountDataRoot) ?? cause,
  })

async function openDatabase(paths: LocalDataPaths): Promise<LocalDatabase> {
  const database = new LocalDatabase(paths.databasePath, paths.deviceDatabasePath)
  const { integrity, cause } = database.getLocalDataStatus()
  if (integrity === 'unavailable') {
    throw unavailable(paths, cause)
  }
  if (integrity === 'failed') {
    // Before anything is written: in a damaged file a new page may land on a good one.
    await database
      .read((connection) => setDamagedAside(connection, paths))
      .catch((error: unknown) => warnErrorMetadata('[local-data] No copy of the damaged database', error))
  }
  return database
}

function createQuitCoordinator(
  database: LocalDatabase,
  lifecycle: RuntimeLifecycle,
  { slots, host, saveEditors, quit }: Surroundings,
): AssistantQuitCoordinator {
  return new AssistantQuitCoordinator({
    getActiveSessionCount: () => slots.countSessionsWithActiveRun(database),
    showMessageBox: async ({ affectedSessionCount }) => {
      const copy = assistantQuitDialogCopy(host.locale, affectedSessionCount)
      const over = host.windows.find((window) => window.isFocused) ?? host.windows.at(0)
      const answer = await host.showMessage(
        { kind: 'warning', ...copy, defaultButton: 0, cancelButton: 2 },
        over,
      )
      return (['quit', 'wait'] as const)[answer] ?? 'cancel'
    },
    prepareForExit: (input) => lifecycle.prepareForExit({ ...input, reason: 'quit' }),
    saveEditors,
    quit,
    shutdownDeadlineMs: QUIT_QUIESCE_DEADLINE_MS,
    scheduleIdleCheck: scheduleQuitIdleCheck,
  })
}

/** Ends in one write what an earlier process left running. A failure leaves it for the next start. */
async function reconcileInterruptedRunsAtStartup(database: LocalDatabase, slots: Slots): Promise<void> {
  try {
    await database.enqueueWrite((db) => {
      const now = systemEnv.now()
      slots.interruptNonTerminalRuns(db, 'startup_reconciliation', now)
      slots.interruptNonTerminalSubagents(db, now)
      slots.sweepStaleGenerationAttempts(db, now)
    })
  } catch (error) {
    // The start goes on: an author who wants to write must not be stopped by a run that ended badly.
    warnErrorMetadata('[assistant] Interrupted runs could not be ended', error)
  }
}

const failedWith = (complaint: string) => (error: unknown) => warnErrorMetadata(complaint, error)

function queueRepairs(database: LocalDatabase, slots: Slots): void {
  repairStoryProjections(database, (db, id) => {
    // With sync, novels wait until all that other computers have written is here.
    if (!isSyncOn(db)) mendChapterOrder(db, id)
    novelPorts.rebuildStoryProjections(db, id)
  }).catch(failedWith('[story-ledger] Projection repair failed at startup'))
  bringShippedSkills(database, slots).catch(failedWith('[agent-skills] Bundled skill seeding failed'))
  database.enqueueWrite(noteNovels).catch(failedWith('[local-data] The novels could not be noted'))
  database
    .enqueueWrite((db) => slots.pruneResolvedConflicts(db, THIRTY_DAYS_MS, systemEnv.now()))
    .catch(failedWith('[sync] Settled conflicts stay until the next start'))
}

function startBackgroundWork(database: LocalDatabase, paths: LocalDataPaths, slots: Slots): void {
  slots
    .sweepStaleStagedMedia(paths)
    .catch(failedWith('[media] Pictures that were never sent stay until the next start'))
  slots.collectAssistantImages(database, paths).catch(failedWith('[assistant-images] Collection deferred'))
  slots
    .removeStrayAttachments(database, paths)
    .catch(failedWith('[attachments] Stray files stay until the next start'))
  removeUnfinishedExports(database).catch(failedWith('[export] Unfinished files stay until the next start'))
  finishPurges(database).catch(failedWith('[recycle-bin] Deletions wait for the next start'))
  slots
    .pruneProviderDiagnostics(paths)
    .catch(failedWith('[models] Old diagnostics stay until the next start'))
  slots.replayChapterSpool(database, paths).then(({ replayed, corrupt, failed }) => {
    if (replayed + corrupt === 0) return
    logMetadata(
      `[chapter-durability] startup replay: ${replayed} recovered, ${corrupt} isolated, ${failed} deferred.`,
    )
  }, failedWith('[chapter-durability] What was typed last waits until its chapter opens'))
}
