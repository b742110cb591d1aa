export {
  COMPACTION_COMPILER_VERSION,
  COMPACTION_SUMMARY_PROMPT_VERSION,
  type ExecutionFact,
  insertCompactionCheckpoint,
} from './checkpoints.ts'
export type { NeutralToolCall } from './calls.ts'
export {
  compileTranscript,
  type TranscriptItem,
  type TranscriptSummary,
  type TranscriptText,
  type TranscriptToolStep,
} from './compile.ts'
export {
  createTranscriptReader,
  loadTranscriptSnapshot,
  openTranscript,
  type TranscriptSnapshot,
} from './snapshot.ts'
export { SAFE_EXTERNAL_READS } from './verdicts.ts'
