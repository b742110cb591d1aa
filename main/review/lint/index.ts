// The prose check as the main process has it: what a novel is checked by, and the author's lists of words.
export { buildLintConfigSnapshot } from './config-snapshot.ts'
export { registerTextLintHandlers, registerWritingLexiconHandlers } from './handlers.ts'
export { lintChapter } from './lint-chapter.ts'
