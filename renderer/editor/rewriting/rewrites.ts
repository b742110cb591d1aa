import {
  type RewriteOperation,
  type RewriteRequest,
  type RewriteStreamEvent,
  VARIATION_HINTS,
} from '../../../shared/rewriting/index.ts'
import { readSurfaceModels } from '../../models/index.ts'
import {
  type CandidateBatch,
  describeModelFailure,
  GenerationCandidateBatchController,
  planGenerationBatch,
  quillVane,
  translate,
} from '../../shell/index.ts'
import type { ProsePassage } from '../place/prose-selection.ts'
import { readRewritePrivacy, readRewriteSettings } from './settings.ts'

/** What an author wants written anew. */
export interface RewriteSource {
  /** Whose place the chosen version takes. */
  passage: ProsePassage
  /** What is written anew: the passage, or a version of it that was nearly right. */
  text: string
  operation: RewriteOperation
  instruction: string
  beforeContext: string
  afterContext: string
}

export interface RewriteBatch extends CandidateBatch {
  source: RewriteSource
}

export type Rewrite = GenerationCandidateBatchController<RewriteBatch>

/** By chapter, or by what else is written anew: whoever leaves one finds its versions when they come back. */
const rewrites = new Map<string, Rewrite>()
const stopListening = new Map<string, () => void>()

export function rewriteOf(subject: string): Rewrite {
  let rewrite = rewrites.get(subject)
  if (!rewrite) {
    rewrite = new GenerationCandidateBatchController<RewriteBatch>({ cancelStream })
    rewrites.set(subject, rewrite)
  }
  return rewrite
}

function cancelStream(sessionId: string): void {
  stopListening.get(sessionId)?.()
  stopListening.delete(sessionId)
  // Without its main process nothing is written any more either.
  quillVane.cancelSelectionRewrite({ sessionId }).catch(() => {})
}

interface Place {
  projectId: string
  chapterId: string
}

/** Asks for as many versions as the author wants, who sees at once that they are on their way. */
export async function startRewrite(
  place: Place,
  source: RewriteSource,
  { ignorePreference = false, rewrite = rewriteOf(place.chapterId), isSingle = false } = {},
): Promise<void> {
  const batchId = crypto.randomUUID()
  rewrite.beginBatch({
    batchId,
    source,
    candidates: [],
    activeIndex: 0,
    multiModel: false,
    revealed: false,
    modelSource: 'none',
  })
  const { useDefaultModel, multiModel, ...settings } = readRewriteSettings()
  const count = isSingle ? 1 : settings.count
  const isFree = ignorePreference || useDefaultModel
  // Who writes is a wish: what can't be read of it must not keep anybody from writing.
  const { preferred, slate } = await readSurfaceModels(place.projectId, 'rewrite').catch(() => ({
    preferred: undefined,
    slate: [],
  }))
  if (rewrite.getState()?.batchId !== batchId) return
  const isMixed = multiModel && count > 1 && slate.length > 1
  const plan = planGenerationBatch({
    count,
    models: isMixed ? slate : preferred && !isFree ? [preferred] : [],
    multiModel: isMixed,
    hints: VARIATION_HINTS,
  })
  const candidates = plan.candidates.map((candidate) => ({ ...candidate, sessionId: crypto.randomUUID() }))
  rewrite.launch(batchId, {
    multiModel: plan.multiModel,
    modelSource: !isMixed && preferred && !isFree ? 'preference' : 'none',
    candidates,
  })
  const { text, instruction, passage: _, ...asked } = source
  const privacy = readRewritePrivacy()
  for (const { sessionId, model, variationHint } of candidates) {
    const request = { ...place, ...asked, selectedText: text, userInstruction: instruction, privacy }
    void askForVersion(rewrite, batchId, { ...request, sessionId, model, variationHint })
  }
}

async function askForVersion(rewrite: Rewrite, batchId: string, request: RewriteRequest): Promise<void> {
  const { sessionId } = request
  const fail = async (failure: unknown) => {
    const message = (await describeModelFailure(failure)) ?? translate('editor.rewrite.failed')
    rewrite.ingest(batchId, { type: 'error', sessionId, message })
  }
  const hear = (event: RewriteStreamEvent) => {
    if (event.type === 'done' || event.type === 'error') stopListening.delete(sessionId)
    if (event.type === 'error') void fail(event.failure)
    else rewrite.ingest(batchId, event)
  }
  try {
    const { unsubscribe } = await quillVane.rewriteSelection(request, hear)
    const isWanted = rewrite.getState()?.candidates.some((one) => one.sessionId === sessionId && one.inFlight)
    if (isWanted) stopListening.set(sessionId, unsubscribe)
    else unsubscribe()
  } catch (error) {
    await fail(error)
  }
}
