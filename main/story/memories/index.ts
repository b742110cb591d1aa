// What the assistant keeps in mind beyond one conversation, each with the words of the author that it rests on.
export {
  createAgentMemory,
  deleteAgentMemory,
  listAgentMemories,
  updateAgentMemory,
} from './agent-memories.ts'
export { advanceMemoryAuthorRevision } from './author-revision.ts'
export { assertStoredMemoryBudget, MemoryBudgetExceededError, type MemoryScope } from './budgets.ts'
export {
  MemoryEvidenceError,
  type MemorySource,
  readMemoryEvidenceSource,
  validateMemoryEvidence,
} from './evidence.ts'
export { registerMemoryHandlers } from './handlers.ts'
export { assertMemorySourceCurrent, readMemoryProvenance } from './provenance.ts'
export { readMemoryRevision } from './revision.ts'
export { type MemoryEntry, selectUserMemories, selectVisibleProjectMemories } from './selection.ts'
export {
  createUserMemory,
  deleteUserMemory,
  getUserMemorySummary,
  listUserMemories,
  updateUserMemory,
} from './user-memories.ts'
export { normalizeBlanks } from './statements.ts'
