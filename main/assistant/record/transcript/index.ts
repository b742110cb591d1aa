export {
  type CompactionCheckpoint,
  type ExecutionFact,
  insertCompactionCheckpoint,
  readLatestCompactionCheckpoint,
} from './checkpoints.ts'
export type { NeutralToolCall } from './calls.ts'
export {
  compileTranscript,
  type TranscriptItem,
  type TranscriptSummary,
  type TranscriptText,
  type TranscriptToolStep,
  type TurnMarker,
} from './compile.ts'
export { createTranscriptReader, loadTranscriptSnapshot, type TranscriptSnapshot } from './snapshot.ts'
export { classifyToolOutcome, SAFE_EXTERNAL_READS, type ToolVerdict } from './verdicts.ts'
