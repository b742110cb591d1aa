export { MemoryList, type MemoryStore } from './memory-list.tsx'
export { UserMemorySettings } from './memory-section.tsx'
export { AiSessionSettings } from './session-section.tsx'
