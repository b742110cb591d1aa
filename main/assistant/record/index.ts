// What was said and done in conversations, as it is stored. Knows no model and no tool.
export { changeAgentSettings, getAgentSettings } from './sessions/agent-settings.ts'
export { findSubmittedRun, submitAuthoredTurn } from './authored-turn.ts'
export { checkoutMessage, listHelpersTakenBack } from './checkout.ts'
export { closeRunRows, interruptNonTerminalRuns, type RunEnd } from './closure.ts'
export {
  answerAsk,
  askAgain,
  decideApproval,
  type PendingDecision,
  requestDecisions,
  settleBySubstitution,
} from './decisions.ts'
export { type AppendRunEvent, listRunEvents, RunEndedError, writeRunEvents } from './journal.ts'
export {
  addGenerationAttemptUsage,
  insertGenerationAttempt,
  settleGenerationAttempt,
} from './generation-attempts.ts'
export { findTemplateWish, listNamedTemplates } from './named-templates.ts'
export { findDelegation, listHelperRuns, listWaits } from './helpers.ts'
export { hasPictures, keepMail, keepSpokenTexts, recordStepItems, recordStepReasoning } from './messages.ts'
export { listMessages, listRecentMessages } from './shown-messages.ts'
export * from './pitch/index.ts'
export { createRunPieces } from './pieces.ts'
export {
  type ActivePlanSet,
  type ChapterPlan,
  clearActivePlanSet,
  getActivePlanSet,
  markPlannedChapter,
  parsePlanSet,
  setActivePlanSet,
} from './plans.ts'
export { linkNamedReports, linkReports } from './reports-of-novel.ts'
export { connectRecordPorts, type RealValues, recordPorts, type RunContents } from './ports.ts'
export { countLeftBehind } from './tool-calls/left-behind.ts'
export { countActiveRuns, countSessionsWithActiveRun } from './runs/run-counts.ts'
export {
  allocateRunStepSequence,
  type AssistantRun,
  createRun,
  findLatestRunId,
  findLiveRun,
  findNextRun,
  findRun,
  keepToolBundle,
  markSessionSeen,
  requireRun,
} from './runs/runs.ts'
export { loadToolGroups, readLoadedToolGroups } from './sessions/loaded-tools.ts'
export {
  authorSessionClause,
  createAiAssistantSession,
  listAiAssistantSessionGroups,
  listAiAssistantSessions,
  requireSession,
  setAiAssistantSessionPinned,
  setSessionModel,
} from './sessions/sessions.ts'
export {
  deleteRevokedProjectSessions,
  deleteSessionTree,
  enforceAiSessionLimit,
  listLivingSessionRoots,
  listProjectSessionRoots,
  listSessionTree,
  reviveSessionTrees,
  revokeSessionTree,
} from './sessions/session-trees.ts'
export { hasUnknownEffects, listRunSummaries } from './runs/summaries.ts'
export {
  countStartedCalls,
  endBrokenCalls,
  mayPropose,
  NOT_STORABLE,
  noteCommittedSubstitution,
  noteWrittenWords,
  settleExecution,
  settleUnstarted,
  storeAnsweredCalls,
  type ToolEnd,
} from './tool-calls/tool-calls.ts'
export {
  keepResult,
  listOpenToolInstances,
  listSettledCallIds,
  listToolCallIds,
  listToolResults,
  mergeServerFields,
  readSettledCall,
  readShownResult,
  readToolCall,
  readToolInstance,
  readToolResult,
  recordToolInstance,
  type SettledCall,
  settleToolInstance,
  setToolLifecycle,
  type ToolInstance,
} from './tool-calls/tool-instances.ts'
export {
  projectToolResult,
  sliceToolResultText,
  TOOL_RESULT_PROJECTION_VERSION,
} from './tool-calls/tool-results.ts'
export {
  COMPACTION_COMPILER_VERSION,
  COMPACTION_SUMMARY_PROMPT_VERSION,
  compileTranscript,
  createTranscriptReader,
  type ExecutionFact,
  insertCompactionCheckpoint,
  loadTranscriptSnapshot,
  openTranscript,
  SAFE_EXTERNAL_READS,
  type NeutralToolCall,
  type TranscriptItem,
  type TranscriptSnapshot,
  type TranscriptSummary,
  type TranscriptText,
  type TranscriptToolStep,
} from './transcript/index.ts'
export { readRunTurnContext, type RunTurnContext } from './runs/turn-context.ts'
