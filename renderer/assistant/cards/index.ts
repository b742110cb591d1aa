export { AskQuestionGroup } from './ask/index.ts'
export { RunContext } from './decisions/index.ts'
export { toolLabelKey } from './registry.ts'
export { ApprovalGroup, ToolView } from './tool-view.tsx'
