// Every text that a model reads from the program, apart from what tools say of themselves: those stand with the tools.
export { assistantRuntimeCopy } from './runtime-copy.ts'
export * from './draft-copy.ts'
export * from './fill-copy.ts'
export { ENGLISH_GENRES, MANUSCRIPT_LANGUAGE } from './novel-copy.ts'
export { runtimeNotice, UNFINISHED_PROSE, WORK_STATE_INSTRUCTION } from './run-copy.ts'
export { EXECUTION_FACTS, SUMMARY_CORRECTION } from './summary-copy.ts'
export { AMBIGUOUS_WRITES, CONTENT_SOURCE_POLICY, NOVEL_RULES, SNAPSHOT_NOTE } from './system-copy.ts'
export * from './title-copy.ts'
