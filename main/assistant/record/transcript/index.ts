export type { NeutralToolCall } from './calls.ts'
export {
  compileTranscript,
  type TranscriptItem,
  type TranscriptText,
  type TranscriptToolStep,
  type TurnMarker,
} from './compile.ts'
export { createTranscriptReader, loadTranscriptSnapshot, type TranscriptSnapshot } from './snapshot.ts'
export { classifyToolOutcome, SAFE_EXTERNAL_READS, type ToolVerdict } from './verdicts.ts'
