// Changes of the novel's world: before they are made, and after.
export { WorldApproval } from './world-approval.tsx'
export { WorldToolRenderer } from './world-tool.tsx'
