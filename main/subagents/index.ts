// Helpers that an assistant sends out: each is a run like any other, in a conversation of its own.
import { connectCallPorts } from '../assistant/calls/index.ts'
import { connectAssistantPorts, onRunEnd } from '../assistant/index.ts'
import { type Connection, runtimeShutdownRegistry, type Subsystem } from '../runtime/index.ts'
import { registerTools } from '../tools/index.ts'
import { continueOthers, takeInEnd } from './ends.ts'
import { assertDelegationAuthorization } from './grant.ts'
import { findPendingQuestion } from './mailbox.ts'
import { hearFromOthers } from './news.ts'
import { endLeftActivations } from './outcome.ts'
import { forgetQuestions } from './patience.ts'
import { answerHelpers } from './requests.ts'
import { findByRun, isAtWork } from './store.ts'

export { registerHelperKind } from './kinds.ts'

/** A helper that has asked something goes on with the answer. */
function waitsForAnswer(connection: Connection, runId: string): boolean {
  // False for a run that is no helper's, for a helper no longer at work, and for one whose
  // question has been answered or closed.
  const helper = findByRun(connection, runId)
  return helper !== undefined && isAtWork(helper) && findPendingQuestion(connection, helper.id) !== undefined
}

connectCallPorts({ assertDelegationAuthorization })
connectAssistantPorts({
  parkRun: waitsForAnswer,
  isParked: waitsForAnswer,
  hearFromOthers,
  continueOthers,
})
// The tools are imported when this function is called, not together with this module.
registerTools(async () => (await import('./tools/index.ts')).helperTools)

export const subagentsSubsystem: Subsystem = {
  registerAiAssistantHandlers(getDatabase) {
    answerHelpers(getDatabase)
    // Nobody waits for the result: `takeInEnd` logs its own failures instead of rejecting. The
    // database is asked for anew at each end of a run.
    const stopListening = onRunEnd((run) => void takeInEnd(getDatabase(), run))
    // Undoes what registering has set up, so a later registration doesn't leave two listeners
    // taking in the same end.
    runtimeShutdownRegistry.registerSession('helpers', () => {
      stopListening()
      forgetQuestions()
    })
  },
  interruptNonTerminalSubagents: endLeftActivations,
}
