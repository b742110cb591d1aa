import { setTimeout as pause } from 'node:timers/promises'
import { type LocalDatabase, logErrorMetadata, runtimeAdmissionGate } from '../../runtime/index.ts'

const RETRY_MS = 1000

/**
 * For a write that somebody waits for and nobody would ask for again, such as the end of a run: it is tried until it stands,
 * however long the disk is full or another program holds the database. Fails only when the program goes down; the next start
 * does it then.
 */
export async function untilStored(
  database: LocalDatabase,
  runId: string,
  write: () => Promise<unknown>,
): Promise<void> {
  for (let isFirst = true; ; isFirst = false)
    try {
      await write()
      return
    } catch (error) {
      if (runtimeAdmissionGate.isIntakeClosed() || database.getLifecycle() !== 'open') throw error
      if (isFirst)
        logErrorMetadata('[assistant] The end of a run waits to be stored', error, { ids: { runId } })
      await pause(RETRY_MS, undefined, { ref: false })
    }
}
