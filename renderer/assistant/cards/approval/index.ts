export { ApprovalQueue } from './approval-queue.tsx'
export { DecidedApproval } from './decided-approval.tsx'
