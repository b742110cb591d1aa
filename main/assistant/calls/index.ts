// What every tool call stands on, whichever tool it is.
export { beginToolExecution } from './begin.ts'
export {
  claimRunBudget,
  liveMsBetween,
  readRunBudgetSnapshot,
  readRunExecutionDeadline,
  resolveRunBudgetLineage,
  RunBudgetExhaustedError,
  TASK_TREE_RESOURCE_LIMITS,
} from './budget.ts'
export { toolFailureMessage } from './failures.ts'
export {
  findMentioned,
  type HandleScope,
  handleScopeId,
  listNamedDocuments,
  mentionObject,
  observedNamedDocumentPath,
  observeNamedDocument,
  observeObject,
  resolveAgentProjectId,
  resolveHandle,
  resolveMention,
} from './handles.ts'
export { digestOf } from '../../runtime/index.ts'
export { mutationIdentity } from './identity.ts'
export { frozenToolIntent, storedToolIntent } from './intents.ts'
export { assertRunExecutionAllowed, AssistantExecutionRevokedError } from './permission.ts'
export { connectCallPorts } from './ports.ts'
export { createProgressGuard, type ProgressGuard } from './progress.ts'
export {
  type DomainOperation,
  enqueueToolObservation,
  noteWrite,
  readDomainOperationReceipt,
  withDomainOperationReceipt,
  writeWithReceipt,
} from './receipts.ts'
export {
  DocumentError,
  documentFailure,
  documentFeedback,
  invalidInput,
  type Refusal,
  refusal,
} from './refusals.ts'
export {
  carryShownText,
  forgetShownText,
  forgetTextsNotShown,
  noteShownText,
  readShownText,
} from './shown-texts.ts'
export { executionSupervisor } from './supervisor.ts'
export type { ApprovalTarget, ApprovalVerdict, AssistantTool, ChangePreview } from './tool.ts'
