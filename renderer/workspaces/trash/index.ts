export { TrashWorkspace } from './trash-workspace.tsx'
