/*
 * Wires the assistant to its neighbours as a side effect of being imported: the connect calls hand
 * its functions to the record, novel, skills and templates code. Events of a run then come from
 * the record through the port connected here and go on to push, diagnostics and run-end handling.
 * The exported subsystem object gathers the handlers, counts, clean-up and stopping functions for
 * the runtime to call.
 */
import { connectNovelPorts } from '../novel/index.ts'
import type { Subsystem } from '../runtime/index.ts'
import { connectSkillPorts } from '../skills/index.ts'
import { connectTemplatePorts } from '../templates/index.ts'
import {
  forgetAttachments,
  registerSessionAttachmentHandlers,
  removeStrayAttachments,
} from './attachments/index.ts'
import { findStylesLeftOut } from './context/skill-context.ts'
import { DiagnosticArchive, diagnosticsSaved, recordRunDiagnosticEvent } from './diagnostics/index.ts'
import {
  connectRecordPorts,
  countActiveRuns,
  countSessionsWithActiveRun,
  deleteRevokedProjectSessions,
  interruptNonTerminalRuns,
  linkNamedReports,
  listLivingSessionRoots,
  listProjectSessionRoots,
  loadToolGroups,
  novelOfSession,
  purgePitchBriefsForProject,
  reviveSessionTrees,
  takeOnNovel,
} from './record/index.ts'
import { registerAiAssistantHandlers } from './requests/handlers.ts'
import { registerPitchBriefHandlers } from './requests/pitch.ts'
import { publishRunEvent, setAssistantRunStateChangeListener } from './requests/push.ts'
import { abortAsides, asidesSettled } from './turn/asides.ts'
import {
  countDrivenRuns,
  drivenRunsSettled,
  interruptDrivenRuns,
  resumeNamingConversations,
} from './turn/continuation.ts'
import { revokeAndDrainSessionTree } from './turn/end-session.ts'
import { tellRunEnd } from './turn/run-ends.ts'

export {
  hasAttachmentDir,
  listSessionAttachments,
  openAttachment,
  type OpenAttachment,
  saveSessionAttachment,
} from './attachments/index.ts'
export { buildBoundStyleSkillBlock } from './context/skill-context.ts'
export { connectAssistantPorts } from './ports.ts'
export { announceRunStates, publishNews } from './requests/push.ts'
export { type ToolScope, toolScopeOf } from './tool-scope.ts'
// A run begins as a stored message (`submitAuthoredTurn`), whoever has written that.
export { inSilence, requestRunContinuation, runSettled, stopSessionRun } from './turn/continuation.ts'
export { onRunEnd } from './turn/run-ends.ts'
export { untilStored } from './turn/until-stored.ts'
export {
  bindForkRequestEnvelope,
  type ForkRequestEnvelope,
  readForkRequestEnvelope,
} from './turn/held-requests.ts'

connectRecordPorts({
  // The calls inside reach the imported functions: a shorthand method adds no name to its own
  // scope, so this doesn't call itself. They run in turn, and if one throws, those after it miss
  // the event.
  publishRunEvent(event) {
    publishRunEvent(event)
    recordRunDiagnosticEvent(event)
    tellRunEnd(event)
  },
})
connectNovelPorts({
  listProjectSessionRoots,
  listLivingSessionRoots,
  revokeAndDrainSessionTree,
  reviveSessionTrees,
  deleteRevokedProjectSessions,
  forgetAttachments,
  purgePitchBriefsForProject,
})

connectSkillPorts({ findStylesLeftOut, novelOfSession })

connectTemplatePorts({
  // All three steps write through the connection that is passed in, and no transaction is opened
  // here, so whether they hold together is up to the caller.
  handOverNovel(connection, sessionId, projectId) {
    takeOnNovel(connection, sessionId, projectId)
    linkNamedReports(connection, sessionId, projectId)
    loadToolGroups(connection, sessionId, ['novel', 'planning'])
  },
})

export const assistantSubsystem: Subsystem = {
  registerAiAssistantHandlers,
  registerPitchBriefHandlers,
  registerSessionAttachmentHandlers,
  removeStrayAttachments,
  setAssistantRunStateChangeListener,
  resumeNamingConversations,
  countActiveAiAssistantTasks: countDrivenRuns,
  countActiveRuns,
  countSessionsWithActiveRun,
  // Returns at once, without waiting for anything to stop.
  cancelAssistantTasks() {
    interruptDrivenRuns()
    abortAsides()
  },
  // Waits but interrupts nothing itself; cancelAssistantTasks does that. Diagnostics come last
  // because runs that are still settling can publish events, and each of those is recorded there
  // too.
  async abortAndFlushAllRuns() {
    await drivenRunsSettled()
    await asidesSettled()
    await diagnosticsSaved()
  },
  pruneProviderDiagnostics: (paths) => new DiagnosticArchive(paths).prune(),
  interruptNonTerminalRuns,
}
