// What every tool call stands on, whichever tool it is.
export { AssistantExecutionRevokedError, assertRunExecutionAllowed, beginToolExecution } from './begin.ts'
export { callPorts, connectCallPorts } from './ports.ts'
export { DocumentError, documentFailure, invalidInput, type Refusal, refusal } from './refusals.ts'
export { executionSupervisor } from './supervisor.ts'
export type { AssistantTool } from './tool.ts'
