// What conversations are called.
export { generateSessionTitle } from './generate.ts'
export { listUnfinishedTitles, renameAiAssistantSession } from './store.ts'
