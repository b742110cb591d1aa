export { UserMemorySettings } from './memory-section.tsx'
export { AiSessionSettings } from './session-section.tsx'
