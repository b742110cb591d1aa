export { Composer } from './composer.tsx'
export { referencesOf } from './references/options.ts'
export { draftSessionId, endDraft, saveWordsOfDeleted, takeWordsAlong } from './unsent.ts'
export { useModelChoice } from './use-model-choice.ts'
