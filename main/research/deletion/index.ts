export { registerDeletionHandlers } from './handlers.ts'
export { initializeCreativeReferences, recoverDeconstructionTasks } from './recovery.ts'
