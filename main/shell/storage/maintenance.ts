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
/** A save that comes meanwhile waits for the whole batch. */
const BATCH_PAGES = 2000
const BATCH_LIMIT_MS = 60_000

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
  const connection = new Database(workerData.databasePath, { fileMustExist: true })
  const free = () => connection.pragma('freelist_count', { simple: true })
  const before = free()
  connection.exec('PRAGMA incremental_vacuum(' + workerData.pages + ')')
  const reclaimedBytes = (before - free()) * connection.pragma('page_size', { simple: true })
  connection.pragma('wal_checkpoint(PASSIVE)')
  connection.close()
  parentPort.postMessage({ ok: true, reclaimedBytes })
`

/** Answers how many bytes were given back; undefined when the program is ending. */
async function giveBackPages(databasePath: string): Promise<number | undefined> {
  const run = runThread<{ ok: true; reclaimedBytes: number }>(
    {
      name: 'storage-maintenance',
      category: 'internal',
      activeWorkKind: null,
      entry: { inlineSource: WORKER_SOURCE },
      job: {
        databasePath,
        pages: BATCH_PAGES,
        driver: createRequire(import.meta.url).resolve('better-sqlite3'),
      },
    },
    { timeoutMs: BATCH_LIMIT_MS },
  )
  if (!run) return undefined
  try {
    return (await run.answer).reclaimedBytes
  } finally {
    await run.ended
  }
}

/** One batch, if it is worth it and nobody would notice. */
export async function maintainLocalStorage(
  database: LocalDatabase,
  paths: LocalDataPaths,
  mayRun: () => boolean,
): Promise<void> {
  if (!mayRun()) return
  await database.runIdleMaintenance(MIN_WRITE_IDLE_MS, async (connection) => {
    const { isSupported, reclaimableBytes, freeRatio } = readDatabaseSpace(connection)
    const isWorthIt = isSupported && reclaimableBytes >= MIN_FREE_BYTES && freeRatio >= MIN_FREE_RATIO
    if (!isWorthIt || !mayRun()) return
    const reclaimedBytes = await giveBackPages(database.databasePath)
    if (reclaimedBytes === undefined) return
    const report: MaintenanceReport = { completedAt: systemEnv.now(), reclaimedBytes }
    await writeDurableFile(paths.storageMaintenancePath, JSON.stringify(report))
  })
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
  const mayRun = () =>
    Math.min(env.monotonic() - quietSince, around.msWithoutFocus()) >= UNUSED_MS &&
    accountRuntime.isAccessible &&
    !runtimeAdmissionGate.isIntakeClosed() &&
    runtimeAdmissionGate.countLeases() === 0 &&
    workerSupervisor.countActive() === 0 &&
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
