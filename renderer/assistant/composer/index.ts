export { Composer } from './composer.tsx'
export { draftSessionId, endDraft, takeWordsAlong } from './unsent.ts'
