import { type LocalDatabase, logErrorMetadata, systemEnv } from '../../runtime/index.ts'
import { getAppPreferences } from '../../shell/index.ts'
import { forgetAttachments } from '../attachments/folder.ts'
import { executionSupervisor } from '../calls/index.ts'
import {
  closeRunRows,
  deleteSessionTree,
  enforceAiSessionLimit,
  findLiveRun,
  revokeSessionTree,
  writeRunEvents,
} from '../record/index.ts'
import { stopSessionRun } from './continuation.ts'

/** Ends a conversation and all that it started. Answers whether every tool has let go in time. */
export async function revokeAndDrainSessionTree(
  database: LocalDatabase,
  sessionId: string,
): Promise<boolean> {
  const tree = await writeRunEvents(database, (connection, append) => {
    const revoked = revokeSessionTree(connection, sessionId, systemEnv.now())
    // What waits for its author is at work nowhere: it ends here, and no decision can wake it any more.
    for (const id of revoked) {
      const run = findLiveRun(connection, id)
      if (run?.status === 'waiting_user')
        closeRunRows(connection, run.id, { terminalKind: 'cancelled' }, append)
    }
    return revoked
  })
  await Promise.all(tree.map((id) => stopSessionRun(database, id)))
  return executionSupervisor.drainSessions(tree)
}

/** A tool that doesn't let go can't write any more, so it holds up nothing. */
export async function deleteSession(
  database: LocalDatabase,
  sessionId: string,
): Promise<{ deletedSessions: number; drained: boolean }> {
  const drained = await revokeAndDrainSessionTree(database, sessionId)
  const deletedSessions = await database.writeTransaction((db) => deleteSessionTree(db, sessionId))
  await forgetAttachments(database)
  return { deletedSessions, drained }
}

/** Beside a new conversation, which must not fail because an old one can't go. */
export async function enforceRetention(database: LocalDatabase): Promise<void> {
  await database
    .writeTransaction((db) =>
      enforceAiSessionLimit(db, getAppPreferences(db).aiSessionLimit, systemEnv.now()),
    )
    .then((deleted) => (deleted > 0 ? forgetAttachments(database) : undefined))
    .catch((error: unknown) => logErrorMetadata('assistant session retention failed', error))
}
