import type { ModelProvider } from '../../../shared/models/records.ts'
import { type ModelMessage, resolveModelCapabilities } from '../../models/index.ts'
import { assistantRuntimeCopy } from '../../prompts/index.ts'
import type { LocalDatabase, NarrativeLanguage } from '../../runtime/index.ts'
import type { ProgressGuard } from '../calls/index.ts'
import { type AssistantRun, compileTranscript, createTranscriptReader } from '../record/index.ts'
import { buildContextPrompt } from './novel-context.ts'
import { compileProviderInput, notice } from './provider-input.ts'
import { buildPitchIndex } from './pitch-index.ts'
import { buildWorkState } from './work-state.ts'

interface RequestScope {
  run: AssistantRun
  provider: ModelProvider
  projectId: string | null
  language: NarrativeLanguage
  /** The run has spent its budget, and this is its last request. */
  isWrapup: boolean
  progress: ProgressGuard
}

/**
 * The messages of each request of a turn: first the novel as it stood when the turn began, then everything that was said,
 * last what changes from request to request. In this order the provider's cache holds for all but the end.
 */
export function createRequestInput(database: LocalDatabase, scope: RequestScope): () => ModelMessage[] {
  const { run, provider, projectId, language, isWrapup, progress } = scope
  const context = database.read((db) => buildContextPrompt(db, projectId, language))
  const target = { language, model: run, reasoning: resolveModelCapabilities(provider) }
  const readTranscript = createTranscriptReader(run.sessionId)
  return () => {
    const items = compileTranscript(database.read(readTranscript))
    const workState = buildWorkState(items, run.id, language)
    const pitch = workState && !projectId && database.read((db) => buildPitchIndex(db, run.sessionId))
    const news = isWrapup ? [assistantRuntimeCopy[language].wrapup] : [workState, pitch, progress.warnings()]
    return [
      ...(context ? [notice(context)] : []),
      ...compileProviderInput(items, target),
      ...(news.some(Boolean) ? [notice(news.filter(Boolean).join('\n'))] : []),
    ]
  }
}
