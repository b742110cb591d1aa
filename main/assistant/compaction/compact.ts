import {
  getModelProviderCredential,
  ModelRunError,
  requireUsableCredential,
  resolveAsideModel,
} from '../../models/index.ts'
import { type Connection, type LocalDatabase, warnErrorMetadata } from '../../runtime/index.ts'
import { describeFiles, listSessionAttachments } from '../attachments/index.ts'
import { forgetTextsNotShown } from '../calls/index.ts'
import { ModelRoom } from '../context/model-room.ts'
import { compileTranscript, insertCompactionCheckpoint, loadTranscriptSnapshot } from '../record/index.ts'
import {
  computeCompactionSourceHash,
  deriveCompactionExecutionFacts,
  type FoldScope,
  planFold,
  retainedParts,
} from './fold.ts'
import { MAX_COMPACTION_PASSES } from './limits.ts'
import { generateCompactionSummary, type Summary } from './summary.ts'

interface CompactionInput extends FoldScope {
  sessionId: string
  /** Asked in the transaction that would store a summary. */
  isWanted?: (connection: Connection) => boolean
}

interface CompactionOutcome {
  /** `nothing`: there is too little to sum up. */
  reached: 'shorter' | 'nothing' | 'failed'
  /** What went wrong last. Without one, the conversation has changed meanwhile. */
  failure?: unknown
}

/** Instructions and the summary itself. */
const SUMMARISER_OVERHEAD_TOKENS = 1500

/**
 * Sums up the older part of a conversation, in several steps where the summariser can't read it at once. Each step is kept
 * as soon as it is whole, and only if nothing of what it stands for has changed meanwhile.
 */
export async function compactHistory(
  database: LocalDatabase,
  input: CompactionInput,
  signal: AbortSignal,
): Promise<CompactionOutcome> {
  const { model } = input.target
  const aside = database.read((db) => resolveAsideModel(db, model)) ?? model
  const outcome = await compactWith(aside, database, input, signal)
  const isOwn = aside.providerId === model.providerId && aside.modelId === model.modelId
  if (outcome.reached !== 'failed' || !outcome.failure || isOwn || signal.aborted) return outcome
  // The conversation's own model can do it, too, and must not fall silent for another one's wrong key.
  const own = await compactWith(model, database, input, signal)
  return own.reached === 'shorter' ? own : outcome
}

async function compactWith(
  model: Pick<CompactionInput['target']['model'], 'providerId' | 'modelId'>,
  database: LocalDatabase,
  input: CompactionInput,
  signal: AbortSignal,
): Promise<CompactionOutcome> {
  const { sessionId, target } = input
  let summariser
  try {
    summariser = database.read((db) => requireUsableCredential(getModelProviderCredential(db, model)))
  } catch (failure) {
    return { reached: 'failed', failure }
  }
  const room = new ModelRoom(database, summariser)
  let outcome: CompactionOutcome = { reached: 'nothing' }
  for (let pass = 0; pass < MAX_COMPACTION_PASSES; pass++) {
    const planned = database.read((db) => {
      const fold = planFold(loadTranscriptSnapshot(db, sessionId), input)
      return fold && { fold, hashUntil: (end: number) => computeCompactionSourceHash(fold.items, end) }
    })
    if (!planned) break
    if (outcome.reached === 'nothing') outcome = { reached: 'failed' }
    const { fold, hashUntil } = planned
    const capacityTokens = capacityOf(room, fold.budgetTokens)
    try {
      const { language } = target
      const summary = await generateCompactionSummary(fold, {
        credential: summariser,
        language,
        sessionId,
        signal,
        capacityTokens,
      })
      const expectedSourceHash = hashUntil(summary.coversThroughOrdinal)
      // The messages that have brought them are out of the model's sight from now on.
      const files = (await listSessionAttachments(database, sessionId)).map((file) => ({
        ...file,
        isNew: false,
      }))
      const text = [summary.text, describeFiles(files, language)].filter(Boolean).join('\n\n')
      const isKept = await database.writeTransaction(
        (db) =>
          !signal.aborted &&
          (input.isWanted?.(db) ?? true) &&
          commitCompactionCheckpoint(db, input, { ...summary, text }, expectedSourceHash),
      )
      if (isKept) outcome = { reached: 'shorter' }
      if (isKept && !summary.isPartial) break
    } catch (error) {
      if (signal.aborted) break
      if (outcome.reached === 'failed') outcome.failure = error
      const isTooLong = error instanceof ModelRunError && error.code === 'context_budget_exceeded'
      if (!isTooLong) {
        warnErrorMetadata('[assistant] A conversation could not be summed up', error, { ids: { sessionId } })
        break
      }
      if (!(await room.hearRefusal(Math.min(capacityTokens, sum(fold.sizes)), error))) break
    }
  }
  return outcome
}

const sum = (sizes: readonly number[]) => sizes.reduce((total, size) => total + size, 0)

function capacityOf(room: ModelRoom, budgetTokens: number): number {
  const { windowTokens } = room
  if (!windowTokens) return Number.POSITIVE_INFINITY
  const free = windowTokens - room.reserveTokens - SUMMARISER_OVERHEAD_TOKENS
  return Math.max(budgetTokens, (free / room.tokensOf(1000)) * 1000)
}

/** In the transaction that looks once more whether the summary still is one of this conversation. */
function commitCompactionCheckpoint(
  connection: Connection,
  { sessionId, currentMessageId }: CompactionInput,
  { text, coversThroughOrdinal }: Summary,
  expectedSourceHash: string,
): boolean {
  const snapshot = loadTranscriptSnapshot(connection, sessionId)
  const items = compileTranscript(snapshot)
  const sourceHash = computeCompactionSourceHash(items, coversThroughOrdinal)
  if (sourceHash !== expectedSourceHash) return false
  const id = insertCompactionCheckpoint(connection, {
    sessionId,
    summary: text,
    coversThroughOrdinal,
    sourceHash,
    retainedPartIds: retainedParts(snapshot, currentMessageId, coversThroughOrdinal),
    executionFacts: deriveCompactionExecutionFacts(items, coversThroughOrdinal),
  })
  if (!id) return false
  const shown = new Set(loadTranscriptSnapshot(connection, sessionId).parts.map(({ id }) => id))
  forgetTextsNotShown(connection, sessionId, shown)
  return true
}
