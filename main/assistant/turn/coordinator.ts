import type { LocalDatabase } from '../../runtime/index.ts'
import type { NovelTextStreamInput, NovelTextUsage } from '../../models/index.ts'
import {
  allocateRunStepSequence,
  createRunPieces,
  recordStepReasoning,
  requireRun,
  writeRunEvents,
} from '../record/index.ts'

type StreamCallbacks = Pick<
  NovelTextStreamInput,
  'onProviderRequestStarted' | 'onTextSnapshot' | 'onReasoning' | 'onUsage' | 'onAnswerFinished'
>

/**
 * The one writer between a model's stream and the record. Every piece is stored before a page hears of it, and nothing
 * else is written about the run before the text that came earlier.
 */
export function createRunCoordinator(database: LocalDatabase, runId: string): StreamCallbacks {
  const pieces = createRunPieces(database, runId)
  let stepSequence = 0
  let reasoning = ''

  return {
    async onProviderRequestStarted() {
      await pieces.flush()
      reasoning = ''
      stepSequence = await database.enqueueWrite((db) => allocateRunStepSequence(db, runId))
    },
    onTextSnapshot: (snapshot) => pieces.push({ kind: 'text', stepSequence, ...snapshot }),
    onReasoning(delta) {
      reasoning += delta
      return pieces.push({ kind: 'reasoning', stepSequence, delta })
    },
    async onUsage(usage) {
      await pieces.flush()
      await recordUsage(database, runId, stepSequence, usage)
    },
    async onAnswerFinished() {
      await pieces.flush()
      if (!reasoning) return
      await database.writeTransaction((connection) =>
        recordStepReasoning(connection, { runId, stepSequence, text: reasoning, trailing: true }),
      )
    },
  }
}

/** The run's totals, and beside them what its last request took. */
async function recordUsage(
  database: LocalDatabase,
  runId: string,
  stepSequence: number,
  usage: NovelTextUsage,
): Promise<void> {
  await writeRunEvents(
    database,
    (connection, append) => {
      const run = requireRun(connection, runId)
      const inputTokens = (run.inputTokens ?? 0) + usage.promptTokens
      const outputTokens = (run.outputTokens ?? 0) + usage.completionTokens
      const isFirst = run.inputTokens === null
      const cachedBefore = isFirst ? 0 : run.cachedInputTokens
      // Once a server has not said it, the total is not known.
      const cachedInputTokens =
        usage.cachedPromptTokens === undefined || cachedBefore === null
          ? undefined
          : cachedBefore + usage.cachedPromptTokens
      connection
        .prepare(
          'UPDATE ai_assistant_runs SET input_tokens = ?, output_tokens = ?, cached_input_tokens = ? WHERE id = ?',
        )
        .run(inputTokens, outputTokens, cachedInputTokens ?? null, runId)
      const payload = {
        stepSequence,
        inputTokens,
        outputTokens,
        cachedInputTokens,
        requestInputTokens: usage.promptTokens,
        requestOutputTokens: usage.completionTokens,
        requestCachedInputTokens: usage.cachedPromptTokens,
        requestCacheWriteTokens: usage.cacheWriteTokens,
        requestProviderCost: usage.providerCost,
      }
      append({ runId, eventType: 'usage', payload })
    },
    'streamed',
  )
}
