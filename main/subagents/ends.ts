import type { RunIdentity, TerminalRunStatus } from '../../shared/assistant/index.ts'
import { stopSessionRun, untilStored } from '../assistant/index.ts'
import { type Connection, type LocalDatabase, logErrorMetadata } from '../runtime/index.ts'
import { tellHelpersChanged } from './changes.ts'
import { reopenMail } from './mailbox.ts'
import { endActivation } from './outcome.ts'
import { beginActivation, findByRun, listAtWorkFor, listInterruptedOf, moveToRun } from './store.ts'

interface EndedRun extends RunIdentity {
  status: TerminalRunStatus
}

/** What follows when a run has ended: of a helper its outcome, and the end of those that a stopped run has sent out. */
export async function takeInEnd(database: LocalDatabase, { runId, status }: EndedRun): Promise<void> {
  try {
    const isHelper = database.read((db) => findByRun(db, runId) !== undefined)
    if (isHelper)
      await untilStored(database, runId, async () => {
        if (await database.writeTransaction((db) => endActivation(db, runId))) tellHelpersChanged()
      })
    if (status === 'cancelled' || status === 'error')
      await untilStored(database, runId, () => cancelSubagentsForParentRun(database, runId))
  } catch (error) {
    // The next start finds the helper's run closed, and takes it in.
    logErrorMetadata('[subagents] The end of a run could not be taken in', error, { ids: { runId } })
  }
}

/** A run that has finished leaves its helpers at work; one that was stopped or has failed takes them along. */
export async function cancelSubagentsForParentRun(
  database: LocalDatabase,
  parentRunId: string,
): Promise<void> {
  const helpers = database.read((db) => listAtWorkFor(db, parentRunId))
  await Promise.all(
    helpers.map(({ childSessionId, childRunId }) => stopSessionRun(database, childSessionId, childRunId)),
  )
}

/** The helpers of an interrupted run go on with the run that goes on for it. What can't go on is told as it ended. */
export function continueOthers(
  connection: Connection,
  { sourceRunId, runId }: { sourceRunId: string; runId: string },
  goOn: (interrupted: RunIdentity) => string | null,
): string[] {
  return listInterruptedOf(connection, sourceRunId).flatMap((helper) => {
    const childRunId = goOn({ sessionId: helper.childSessionId, runId: helper.childRunId })
    if (childRunId === null) return []
    beginActivation(connection, helper, { childRunId, parentRunId: runId, followupKind: null })
    moveToRun(connection, helper, runId)
    reopenMail(connection, helper, childRunId)
    return childRunId
  })
}
