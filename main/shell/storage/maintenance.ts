import { createRequire } from 'node:module'
import type { MaintenanceReport } from '../../../shared/device/index.ts'
import {
  accountRuntime,
  type Connection,
  type Env,
  type LocalDatabase,
  type LocalDataPaths,
  runThread,
  runtimeAdmissionGate,
  runtimeShutdownRegistry,
  systemEnv,
  warnErrorMetadata,
  workerSupervisor,
  writeDurableFile,
} from '../../runtime/index.ts'
import { type Application, applicationPorts } from '../application/ports.ts'

const LOOK_EVERY_MS = 30_000
/** How long no window has had the focus before anything begins. */
const UNUSED_MS = 5 * 60_000
const MIN_WRITE_IDLE_MS = 30_000
const MIN_FREE_BYTES = 16 * 1024 ** 2
const MIN_FREE_RATIO = 0.1
const BATCH_BYTES = 8 * 1024 ** 2
const BATCH_LIMIT_MS = 60_000
/** A batch consists of turns, and a save waits for one at most. Most of it is the flush of the pages at its end. */
const TURN_PAGES = 200
const TURN_MS = 15

/** What the database could give back to the disk. One from before incremental vacuum keeps its size. */
export function readDatabaseSpace(connection: Connection) {
  const read = (name: string) => Number(connection.pragma(name, { simple: true }))
  const [free, all] = [read('freelist_count'), read('page_count')]
  return {
    isSupported: read('auto_vacuum') === 2,
    reclaimableBytes: free * read('page_size'),
    freeRatio: all === 0 ? 0 : free / all,
  }
}

/** The file itself shrinks only once the log has been written into it. */
const WORKER_SOURCE = `
  const { parentPort, workerData } = require('node:worker_threads')
  const Database = require(workerData.driver)
  // The first connection of a thread loads the library.
  new Database(':memory:').close()
  parentPort.on('message', () => {
    const endsAt = performance.now() + workerData.turnMs
    const connection = new Database(workerData.databasePath, { fileMustExist: true })
    const free = () => connection.pragma('freelist_count', { simple: true })
    const before = free()
    connection.exec('BEGIN IMMEDIATE')
    do connection.exec('PRAGMA incremental_vacuum(20)')
    while (free() > Math.max(0, before - workerData.turnPages) && performance.now() < endsAt)
    connection.exec('COMMIT')
    const reclaimedBytes = (before - free()) * connection.pragma('page_size', { simple: true })
    connection.pragma('wal_checkpoint(PASSIVE)')
    connection.close()
    parentPort.postMessage(reclaimedBytes)
  })
  parentPort.postMessage('ready')
`

/** A thread that is ready to give pages back; undefined when the program is ending. */
async function startGivingBack(databasePath: string) {
  let hear: (news: unknown) => void
  const run = runThread<{ ok: boolean }>(
    {
      name: 'storage-maintenance',
      category: 'internal',
      activeWorkKind: null,
      entry: { inlineSource: WORKER_SOURCE },
      job: {
        databasePath,
        turnPages: TURN_PAGES,
        turnMs: TURN_MS,
        driver: createRequire(import.meta.url).resolve('better-sqlite3'),
      },
    },
    { timeoutMs: BATCH_LIMIT_MS, hear: (news) => hear(news) },
  )
  if (!run) return undefined
  const failure = run.answer.finally(() => run.ended)
  const nextNews = () => Promise.race([new Promise((resolve) => (hear = resolve)), failure])
  await nextNews()
  return {
    /** Answers how many bytes one turn gave back. No connection is open then, also if it fails. */
    takeTurn: async () => {
      const news = nextNews()
      run.tell('go on')
      return Number(await news)
    },
    end: () => {
      run.stop()
      return run.ended
    },
  }
}

/** One batch, if it is worth it and nobody would notice. `mayRun` learns how many threads are its own. */
export async function maintainLocalStorage(
  database: LocalDatabase,
  paths: LocalDataPaths,
  mayRun: (ownThreads: number) => boolean,
): Promise<void> {
  if (!mayRun(0)) return
  let isWorthIt = false as boolean
  await database.runIdleMaintenance(MIN_WRITE_IDLE_MS, async (connection) => {
    const { isSupported, reclaimableBytes, freeRatio } = readDatabaseSpace(connection)
    isWorthIt = isSupported && reclaimableBytes >= MIN_FREE_BYTES && freeRatio >= MIN_FREE_RATIO
  })
  // It starts while the queue is free: no save waits for that.
  const thread = isWorthIt && (await startGivingBack(database.databasePath))
  if (!thread) return
  let reclaimedBytes = 0
  const takeTurn = async () => {
    reclaimedBytes += await thread.takeTurn()
    const report: MaintenanceReport = { completedAt: systemEnv.now(), reclaimedBytes }
    await writeDurableFile(paths.storageMaintenancePath, JSON.stringify(report))
  }
  try {
    let before: number
    do {
      before = reclaimedBytes
      // After a save there is no further turn.
      if (mayRun(1)) await database.runIdleMaintenance(MIN_WRITE_IDLE_MS, takeTurn)
    } while (reclaimedBytes > before && reclaimedBytes < BATCH_BYTES)
  } finally {
    await thread.end()
  }
}

const isAnyRunOpen = (connection: Connection) =>
  connection
    .prepare("SELECT 1 FROM ai_assistant_runs WHERE status IN ('running', 'waiting_user') LIMIT 1")
    .get() !== undefined

type Surroundings = Pick<Application, 'power' | 'msWithoutFocus'>

/** Gives free pages back to the disk while nobody uses the program, nothing runs and the machine is plugged in. */
export function startStorageMaintenance(
  database: LocalDatabase,
  paths: LocalDataPaths,
  isVoiceCapturing: () => boolean,
  around: Surroundings | undefined = applicationPorts.application,
  env: Env = systemEnv,
): void {
  if (!around || database.databasePath === ':memory:' || !database.getLocalDataStatus().ok) return
  const { power } = around
  let quietSince = env.monotonic()
  let isRunning = false
  const beginAnew = () => {
    quietSince = env.monotonic()
  }
  const isOnBattery = () => {
    const { isOnBattery: answer } = power
    if (answer) beginAnew()
    return answer
  }
  const mayRun = (ownThreads: number) =>
    Math.min(env.monotonic() - quietSince, around.msWithoutFocus()) >= UNUSED_MS &&
    accountRuntime.isAccessible &&
    !runtimeAdmissionGate.isIntakeClosed() &&
    runtimeAdmissionGate.countLeases() === 0 &&
    workerSupervisor.countActive() <= ownThreads &&
    !isVoiceCapturing() &&
    !database.read(isAnyRunOpen) &&
    // Last of all: the system is asked, which may start a program there.
    !isOnBattery()

  const look = async () => {
    if (isRunning) return
    isRunning = true
    try {
      await maintainLocalStorage(database, paths, mayRun)
    } catch (error) {
      warnErrorMetadata('[local-data] Space maintenance deferred', error)
    } finally {
      isRunning = false
    }
  }
  const timer = setInterval(() => void look(), LOOK_EVERY_MS)
  timer.unref()
  const stopListening = power.onResume(beginAnew)
  runtimeShutdownRegistry.registerCycle('storage-maintenance', () => {
    clearInterval(timer)
    stopListening()
  })
}
