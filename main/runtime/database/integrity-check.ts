import { createRequire } from 'node:module'
import { workerSupervisor } from '../admission/worker-supervisor.ts'
import { INTEGRITY_CHECK_DELAY_MS } from '../lifecycle/limits.ts'
import { runtimeShutdownRegistry } from '../lifecycle/shutdown-registry.ts'
import { logMetadata, warnErrorMetadata, warnMetadata } from '../log/log.ts'

interface IntegrityCheckResult {
  ok: boolean
  /** For diagnostics only: neither shown nor logged. */
  detail: string
}

/** Runs on a connection of its own, so that the author's work goes on meanwhile. */
const FULL_INTEGRITY_WORKER_SOURCE = `
  const { parentPort, workerData } = require('node:worker_threads')
  try {
    const Database = require(workerData.driver)
    const connection = new Database(workerData.databasePath, { readonly: true, fileMustExist: true })
    try {
      const problems = connection.pragma('integrity_check').map((row) => row.integrity_check)
      const ok = problems.length === 1 && problems[0] === 'ok'
      parentPort.postMessage({ ok, detail: problems.join('\\n') })
    } finally {
      connection.close()
    }
  } catch (error) {
    parentPort.postMessage({ error: String(error && error.message || error) })
  }
`

const COULD_NOT_RUN = 'integrity check '
/** What the program's end has cut short. */
const REFUSED = 'skipped (runtime is shutting down)'
const BROKEN_OFF = 'worker stopped before reporting'
const ENDED_EARLY: readonly string[] = [REFUSED, BROKEN_OFF].map((reason) => COULD_NOT_RUN + reason)
const failed = (detail: string): IntegrityCheckResult => ({ ok: false, detail: COULD_NOT_RUN + detail })
const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))

/** Never rejects: a check that cannot run says so in its result. */
export function runFullIntegrityCheck(databasePath: string): Promise<IntegrityCheckResult> {
  if (databasePath === ':memory:')
    return Promise.resolve({ ok: true, detail: 'skipped (in-memory database)' })
  return new Promise((resolve) => {
    try {
      const spawned = workerSupervisor.spawn({
        name: 'integrity-check',
        category: 'internal',
        activeWorkKind: null,
        entry: { inlineSource: FULL_INTEGRITY_WORKER_SOURCE },
        job: { databasePath, driver: createRequire(import.meta.url).resolve('better-sqlite3') },
      })
      if (!spawned) {
        resolve(failed(REFUSED))
        return
      }
      const { worker, handle } = spawned
      worker.once('message', (message: IntegrityCheckResult | { error: string }) => {
        resolve('error' in message ? failed(`failed to run: ${message.error}`) : message)
        handle.abort()
      })
      worker.once('error', (error) => {
        resolve(failed(`worker error: ${messageOf(error)}`))
        handle.abort()
      })
      worker.once('exit', () => {
        handle.settle()
        resolve(failed(BROKEN_OFF))
      })
    } catch (error) {
      resolve(failed(`worker failed to start: ${messageOf(error)}`))
    }
  })
}

/** Checks the whole file a few seconds after its account became active; the open has only looked at it quickly. */
export function scheduleFullIntegrityCheck(databasePath: string, onDamage: () => void = () => {}): void {
  const timer = setTimeout(() => void check(databasePath, onDamage), INTEGRITY_CHECK_DELAY_MS)
  timer.unref()
  runtimeShutdownRegistry.registerCycle('integrity-check', () => clearTimeout(timer))
}

async function check(databasePath: string, onDamage: () => void): Promise<void> {
  try {
    const { ok, detail } = await runFullIntegrityCheck(databasePath)
    if (ok) return logMetadata('[local-data] Full integrity check passed.')
    if (ENDED_EARLY.includes(detail)) return
    // A check that could not run says nothing about the file, unless the file was the reason.
    const isDamaged = !detail.startsWith(COULD_NOT_RUN) || /malformed|not a database/.test(detail)
    const outcome = isDamaged ? 'reported problems' : 'could not run'
    warnMetadata(`[local-data] Full integrity check ${outcome}`, { numbers: { detailChars: detail.length } })
    if (isDamaged) onDamage()
  } catch (error) {
    warnErrorMetadata('[local-data] Full integrity check could not run', error)
  }
}
