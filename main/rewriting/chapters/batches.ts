/*
 * Has rival versions of a chapter written side by side, streams each to the page that asked, and
 * keeps finished ones in memory until one is taken or the batch goes. A start settles anchor and
 * credentials, drops the page's earlier batch for the same call, stores one attempt row per
 * version and then sets the writers going without waiting for them. Each writer puts its text into
 * the `held` map of its batch, where a later selection looks for it. One session id serves as
 * attempt row, stream and candidate id alike.
 */
import {
  type ForkRefused,
  type ForkStart,
  MAX_VERSIONS,
  type StartedFork,
  type TurnForkAnchor,
  type TurnForkStreamEvent,
  type VariationHint,
  type WritingModel,
} from '../../../shared/rewriting/index.ts'
import {
  addGenerationAttemptUsage,
  insertGenerationAttempt,
  settleGenerationAttempt,
} from '../../assistant/record/index.ts'
import { AppIpcError, type Page, sanitizeError } from '../../ipc/index.ts'
import {
  cancelGenerationStream,
  modelFailureForPages,
  requireUsableCredential,
  resolveModelCapabilities,
  resolveWorkloadCredential,
  startGenerationStream,
} from '../../models/index.ts'
import {
  type Connection,
  type LocalDatabase,
  registerAccountCache,
  warnErrorMetadata,
} from '../../runtime/index.ts'
import { refused, resolveTurnForkAnchor, type WrittenAnchor } from './anchor.ts'
import { runForkCandidate } from './candidate.ts'

type Credential = ReturnType<typeof requireUsableCredential>

/** A whole version that may take the place of the one in the chapter. */
export interface HeldCandidate extends Pick<TurnForkAnchor, 'kind'> {
  content: string
  model: WritingModel
}

/** Versions that a page shows. They go with it: nobody else could take one. */
interface ForkBatch {
  pageId: string
  toolInstanceId: string
  candidateIds: string[]
  held: Map<string, HeldCandidate>
  stopListening: () => void
}

/**
 * Keyed by the batch id that the page sends. It lives in memory alone, so after a restart a
 * selection finds no version and is refused as expired.
 */
const batches = new Map<string, ForkBatch>()
registerAccountCache(() => batches.clear())

/** What versions by one model aim at, one after the other. */
const HINTS: readonly VariationHint[] = ['freer', 'shorter']

/** Has the other versions of a chapter written. Whatever speaks against it is answered before anything is paid for. */
export async function startTurnFork(
  database: LocalDatabase,
  request: ForkStart,
  page: Page,
): Promise<StartedFork | ForkRefused> {
  const { batchId, toolInstanceId, totalCandidateCount, models = [] } = request
  const written = await resolveTurnForkAnchor(database, request)
  if (!written.ok) return written
  const { anchor, standing, call } = written
  // The count includes the text that already stands, hence the minus one: 3 asks for two new
  // versions, and 0 or 1 is raised to 2 and gives one.
  const samples = Math.min(Math.max(totalCandidateCount, 2), MAX_VERSIONS) - 1
  const others = models.slice(0, samples)
  let credentials: Credential[]
  try {
    // A model the page has named gets no substitute, while the model of the anchor falls back to
    // the default of the workload. One unusable credential refuses the whole start, before any row
    // or request exists.
    credentials = database.read((db) =>
      Array.from({ length: samples }, (_, index) =>
        requireUsableCredential(
          index < others.length
            ? resolveWorkloadCredential(db, 'daily_driver', others[index])
            : (resolveWorkloadCredential(db, 'daily_driver', anchor.model) ??
                resolveWorkloadCredential(db, 'daily_driver')),
        ),
      ),
    )
  } catch (error) {
    if (!(error instanceof AppIpcError)) throw error
    return refused('no_usable_model')
  }
  // Comes after the checks, so a refused start leaves the earlier versions in place. The loop
  // deletes from the map it walks, which a Map allows.
  for (const [id, batch] of batches)
    if (batch.pageId === page.id && batch.toolInstanceId === toolInstanceId) cancelTurnForkBatch(id)
  const candidates = credentials.map((credential, index) => ({
    credential,
    sessionId: crypto.randomUUID(),
    // Several models differ by themselves.
    ...(others.length === 0 && { variationHint: HINTS[index % HINTS.length]! }),
  }))
  // The rows must exist before a writer starts, because usage and final status are noted on them
  // by id.
  await database.writeTransaction((db) => {
    for (const { sessionId: id, credential, variationHint } of candidates)
      insertGenerationAttempt(db, {
        id,
        batchId,
        call,
        providerId: credential.provider.id,
        modelId: credential.modelId,
        apiMode: resolveModelCapabilities(credential.provider).apiMode,
        variationHint,
      })
  })
  const batch: ForkBatch = {
    pageId: page.id,
    toolInstanceId,
    candidateIds: candidates.map(({ sessionId }) => sessionId),
    held: new Map(),
    stopListening: page.onGone(() => cancelTurnForkBatch(batchId)),
  }
  batches.set(batchId, batch)
  for (const candidate of candidates)
    void writeCandidate(database, written, { ...candidate, batch, batchId, page })
  return {
    ok: true,
    anchor,
    originalContent: standing.text,
    candidates: candidates.map(({ sessionId, variationHint }) => ({ sessionId, variationHint })),
  }
}

interface Candidate {
  credential: Credential
  sessionId: string
  variationHint?: VariationHint
  batch: ForkBatch
  batchId: string
  page: Page
}

/**
 * The conditional type applies Omit to each event of the union by itself. A plain Omit would keep
 * just the fields that they all share.
 */
type News<Event = TurnForkStreamEvent> = Event extends unknown ? Omit<Event, 'batchId' | 'sessionId'> : never

async function writeCandidate(
  database: LocalDatabase,
  written: WrittenAnchor,
  { credential, sessionId, variationHint, batch, batchId, page }: Candidate,
): Promise<void> {
  const { provider, modelId } = credential
  const model = { providerId: provider.id, modelId, providerName: provider.name }
  const tell = (news: News) => page.push('agentTurnForkStream', { batchId, sessionId, ...news })
  const note = (task: (connection: Connection) => void) =>
    database.writeTransaction(task).catch((error: unknown) => {
      // Only what was paid for is counted here; the next start knows that nobody knows.
      warnErrorMetadata('[rewriting] The cost of a version could not be noted', error, { ids: { sessionId } })
    })
  const settle = (status: 'completed' | 'no_write' | 'error' | 'cancelled') =>
    note((db) => settleGenerationAttempt(db, { id: sessionId, status }))
  const stream = startGenerationStream(sessionId, page)
  if (!stream) return settle('cancelled')
  const { signal } = stream
  try {
    tell({ type: 'context', model })
    const content = await runForkCandidate(written, {
      credential,
      hint: variationHint,
      operationId: sessionId,
      signal,
      onDelta: (delta) => tell({ type: 'delta', delta }),
      onUsage({ promptTokens, completionTokens }) {
        const spent = { id: sessionId, inputTokens: promptTokens, outputTokens: completionTokens }
        // runForkCandidate hands over one object whose sums grow with its requests, so the numbers
        // are copied out before this write, which nobody waits for.
        void note((db) => addGenerationAttemptUsage(db, spent))
      },
    })
    // A cancel can arrive after the last piece of text. Without this check such a version would be
    // settled as completed.
    signal.throwIfAborted()
    // Held before the page hears "done", so that a choice made at once finds the text.
    if (content !== undefined) batch.held.set(sessionId, { content, model, kind: written.anchor.kind })
    await settle(content === undefined ? 'no_write' : 'completed')
    tell({ type: 'done', content: content ?? '' })
  } catch (error) {
    await settle(signal.aborted ? 'cancelled' : 'error')
    if (!signal.aborted) tell({ type: 'error', failure: sanitizeError(modelFailureForPages(error)) })
  } finally {
    stream.finish()
  }
}

export function findHeldCandidate(
  batchId: string,
  { toolInstanceId, candidateId }: { toolInstanceId: string; candidateId: string },
): HeldCandidate | undefined {
  const batch = batches.get(batchId)
  // The call must match too, or a version written for one chapter could be put in the place of
  // another.
  return batch?.toolInstanceId === toolInstanceId ? batch.held.get(candidateId) : undefined
}

/** Nobody wants these versions any more. Answers how many were still being written. */
export function cancelTurnForkBatch(batchId: string): number {
  const batch = batches.get(batchId)
  if (!batch) return 0
  // Once the entry is gone, a second cancel answers 0, and a writer that still ends can no longer
  // be found through its batch.
  batches.delete(batchId)
  batch.stopListening()
  return batch.candidateIds.filter(cancelGenerationStream).length
}
