import { AppIpcError } from '../../ipc/index.ts'
import type { LocalDatabase } from '../../runtime/index.ts'
import { executionSupervisor } from '../calls/index.ts'
import { listSessionTree, requireCheckoutMessage } from '../record/index.ts'
import { stopSessionRun } from './continuation.ts'

/** Before a message is taken back, whatever still answers it must have ended, with its tools. */
export async function prepareMessageCheckout(
  database: LocalDatabase,
  sessionId: string,
  messageId: string,
): Promise<void> {
  const tree = database.read((db) => {
    requireCheckoutMessage(db, sessionId, messageId)
    return listSessionTree(db, sessionId)
  })
  for (const id of tree) await stopSessionRun(database, id)
  if (!(await executionSupervisor.drainSessions(tree)))
    throw new AppIpcError('CONFLICT', 'The previous execution is still stopping. Please retry.')
}
