export { Composer } from './composer.tsx'
export { draftSessionId, endDraft } from './unsent.ts'
