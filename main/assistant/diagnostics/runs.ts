import type { AssistantRunEvent } from '../../../shared/assistant/index.ts'
import type { RunEventType } from '../../../shared/assistant/run-events.ts'
import { DEFAULT_STREAM_ADMISSION } from '../../models/index.ts'
import {
  type LocalDatabase,
  localDataPaths,
  logErrorMetadata,
  registerAccountCache,
  systemEnv,
} from '../../runtime/index.ts'
import { authService } from '../../shell/index.ts'
import { assistantPorts } from '../ports.ts'
import {
  type AssistantRun,
  COMPACTION_COMPILER_VERSION,
  COMPACTION_SUMMARY_PROMPT_VERSION,
  TOOL_RESULT_PROJECTION_VERSION,
} from '../record/index.ts'
import { DiagnosticArchive } from './archive.ts'
import { BORROWING_TOOLS, repeatsBorrowedWords } from './borrowed-words.ts'
import { DiagnosticCaptureControl } from './control.ts'
import { type DiagnosticArtifact, DiagnosticRecorder } from './recorder.ts'

// Nothing here may fail a run, or hold it up: files are written while it goes on.

interface RunCapture {
  id: string
  recorder: DiagnosticRecorder
  archive: DiagnosticArchive
  /** One after another, so that the latest state stays. */
  saved: Promise<void>
}

/** Of runs that have not ended. One that waits for its author goes on in the same file. */
const captures = new Map<string, RunCapture>()
registerAccountCache(() => captures.clear())
const saves = new Set<Promise<void>>()

/** Looks on at the requests of a run, from its first turn to its end. */
export function diagnosticsOf(
  database: LocalDatabase,
  run: AssistantRun,
  toolBundleHash: string,
): DiagnosticRecorder | undefined {
  try {
    return (captures.get(run.id) ?? begin(database, run, toolBundleHash)).recorder
  } catch (error) {
    logErrorMetadata('[assistant] A run goes on without diagnostics', error, { ids: { run: run.id } })
    return undefined
  }
}

function begin(database: LocalDatabase, run: AssistantRun, toolBundleHash: string): RunCapture {
  const { id: runId, sessionId, providerId, modelId, apiMode } = run
  const paths = localDataPaths()
  const control = new DiagnosticCaptureControl(paths)
  const parentId = database.read((db) =>
    db.prepare('SELECT parent_session_id FROM ai_assistant_sessions WHERE id = ?').pluck().get(sessionId),
  ) as string | null
  let hasBorrowed: boolean | undefined
  const recorder = new DiagnosticRecorder({
    identity: { runId, providerId, modelId, apiMode },
    versions: {
      compactionCompiler: COMPACTION_COMPILER_VERSION,
      compactionSummaryPrompt: COMPACTION_SUMMARY_PROMPT_VERSION,
      toolResultProjection: TOOL_RESULT_PROJECTION_VERSION,
      toolBundleHash,
      defaultStreamAdmission: DEFAULT_STREAM_ADMISSION,
    },
    isRecorded: () => control.permission(sessionId, parentId) !== null,
    seesBorrowedWords: () =>
      database.read(
        (db) =>
          (hasBorrowed ??= repeatsBorrowedWords(db, sessionId)) ||
          assistantPorts.seesBorrowedWords(db, runId),
      ),
    secrets: () => [authService().getAccessToken()],
  })
  const id = `capture-${runId}-${systemEnv.uuid().slice(0, 8)}`
  const capture = { id, recorder, archive: new DiagnosticArchive(paths), saved: Promise.resolve() }
  captures.set(runId, capture)
  save(capture, unfinished)
  return capture
}

/** If the program ends before the run does, this is what is left. */
const unfinished = (artifact: DiagnosticArtifact): DiagnosticArtifact => ({
  ...artifact,
  incomplete: true,
  omissions: [...artifact.omissions, 'capture_not_finalized'],
})

const PHASES: Partial<Record<RunEventType, Parameters<DiagnosticRecorder['record']>[0]>> = {
  tool_call_started: 'normalized',
  usage: 'normalized',
  provider_retry: 'normalized',
  compaction: 'normalized',
  tool_call_execution_started: 'executed',
  completed: 'terminal',
  error: 'terminal',
  cancelled: 'terminal',
  interrupted: 'terminal',
}

/** Takes in what the journal tells of a run, and writes the file when that has ended. */
export function recordRunDiagnosticEvent({ runId, eventType, payload }: AssistantRunEvent): void {
  const capture = captures.get(runId)
  const phase = PHASES[eventType as RunEventType]
  if (!capture || !phase) return
  const { recorder } = capture
  if (BORROWING_TOOLS.includes(String(payload.toolName))) recorder.forgetTexts()
  recorder.record(phase, { type: eventType, ...payload })
  if (phase !== 'terminal') return
  captures.delete(runId)
  save(capture)
}

/** For a run that waits: whoever wants to know why finds all that has happened until now. */
export function keepDiagnostics(runId: string): void {
  const capture = captures.get(runId)
  if (capture) save(capture, unfinished)
}

function save(
  capture: RunCapture,
  as: (artifact: DiagnosticArtifact) => DiagnosticArtifact = (artifact) => artifact,
): void {
  const { id, recorder, archive } = capture
  const task = (capture.saved = capture.saved
    .then(() => recorder.export())
    .then((artifact) => archive.save(id, as(artifact)))
    .catch((error: unknown) => logErrorMetadata('[assistant] Diagnostics could not be kept', error)))
  saves.add(task)
  void task.finally(() => saves.delete(task))
}

export async function diagnosticsSaved(): Promise<void> {
  await Promise.all(saves)
}
