// What conversations are called.
export { generateSessionTitle } from './generate.ts'
export { renameAiAssistantSession } from './store.ts'
