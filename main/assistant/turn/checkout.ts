import { AppIpcError } from '../../ipc/index.ts'
import type { LocalDatabase } from '../../runtime/index.ts'
import { executionSupervisor } from '../calls/index.ts'
import { listHelpersTakenBack } from '../record/index.ts'
import { stopSessionRun } from './continuation.ts'

/** Before a message is taken back, whatever still answers it must have ended, with its tools and helpers. */
export async function prepareMessageCheckout(
  database: LocalDatabase,
  sessionId: string,
  messageId: string,
): Promise<void> {
  const sessions = [sessionId, ...database.read((db) => listHelpersTakenBack(db, sessionId, messageId))]
  for (const id of sessions) await stopSessionRun(database, id)
  if (!(await executionSupervisor.drainSessions(sessions)))
    throw new AppIpcError('CONFLICT', 'The previous execution is still stopping. Please retry.')
}
