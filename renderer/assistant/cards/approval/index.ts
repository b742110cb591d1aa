export { ApprovalGroup } from './approval-group.tsx'
