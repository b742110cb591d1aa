export { Composer } from './composer.tsx'
export { draftSessionId, endDraft, saveWordsOfDeleted, takeWordsAlong } from './unsent.ts'
export { isCompactCommand } from './use-compact-command.ts'
export { useModelChoice } from './use-model-choice.ts'
