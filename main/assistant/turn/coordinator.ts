import { earlierTool } from '../../../shared/assistant/earlier-tools.ts'
import { toolRow } from '../../../shared/assistant/index.ts'
import { parseToolArgsJson } from '../../../shared/assistant/tool-input/index.ts'
import type { DeclaredCall, NovelTextStreamInput, NovelTextUsage } from '../../models/index.ts'
import type { LocalDatabase } from '../../runtime/index.ts'
import { refusal } from '../calls/index.ts'
import {
  allocateRunStepSequence,
  createRunPieces,
  countStartedCalls,
  keepSpokenTexts,
  loadToolGroups,
  recordStepItems,
  recordStepReasoning,
  requireRun,
  storeAnsweredCalls,
  writeRunEvents,
} from '../record/index.ts'

type StreamCallbacks = Required<
  Pick<
    NovelTextStreamInput,
    | 'onProviderRequestStarted'
    | 'onTextSnapshot'
    | 'onReasoning'
    | 'onToolCall'
    | 'onUsage'
    | 'onAnswerFinished'
  >
>

export interface RunCoordinator extends StreamCallbacks {
  /** Counts the requests of the run; 0 before the first one. */
  readonly stepSequence: number
  /** Stores what the model has said and thought until now, of an answer that has broken off. */
  flush(): Promise<void>
}

export const MAX_CALLS_PER_ANSWER = 16

/**
 * The one writer between a model's stream and the record. Every piece is stored before a page hears of it, and nothing
 * else is written about the run before the text that came earlier.
 */
export function createRunCoordinator(
  database: LocalDatabase,
  runId: string,
  offeredTools: ReadonlySet<string>,
): RunCoordinator {
  const pieces = createRunPieces(database, runId)
  let stepSequence = 0
  let nextOrder = database.read((db) => countStartedCalls(db, runId))
  let reasoning = ''

  return {
    get stepSequence() {
      return stepSequence
    },
    async flush() {
      await pieces.flush()
      if (!reasoning) return
      const thought = { runId, stepSequence, text: reasoning, trailing: true }
      // A run that was stopped meanwhile stays as it was closed.
      await database.writeTransaction((db) => {
        if (requireRun(db, runId).status === 'running') recordStepReasoning(db, thought)
      })
      reasoning = ''
    },
    async onProviderRequestStarted() {
      await pieces.flush()
      reasoning = ''
      stepSequence = await database.writeTransaction((db) => {
        keepSpokenTexts(db, runId)
        return allocateRunStepSequence(db, runId)
      }, 'streamed')
    },
    onTextSnapshot: (snapshot) => pieces.push({ kind: 'text', stepSequence, ...snapshot }),
    onReasoning(delta) {
      reasoning += delta
      return pieces.push({ kind: 'reasoning', stepSequence, delta })
    },
    async onToolCall(event) {
      const { toolCallId, toolName } = event
      if (event.phase === 'args') {
        await pieces.push({ kind: 'args', stepSequence, toolCallId, toolName, delta: event.delta })
      } else if (event.phase === 'start') {
        await pieces.flush()
        const payload = { toolCallId, toolName, orderIndex: nextOrder++, stepSequence }
        await writeRunEvents(database, (_connection, append) =>
          append({ runId, eventType: 'tool_call_started', payload }),
        )
      }
    },
    async onUsage(usage) {
      await pieces.flush()
      await recordUsage(database, runId, stepSequence, usage)
    },
    async onAnswerFinished(declared, items = []) {
      await pieces.flush()
      if (!reasoning && !declared.length && !items.length) return
      const calls = declared.map((call, index) => ({
        ...call,
        refusal: refusalOf(call, index, offeredTools),
      }))
      await writeRunEvents(database, (connection, append) => {
        const trailing = declared.length === 0
        recordStepReasoning(connection, { runId, stepSequence, text: reasoning, trailing })
        recordStepItems(connection, { runId, stepSequence, items })
        storeAnsweredCalls(connection, append, { runId, stepSequence, calls })
        // A model may remember a tool that it has not loaded here.
        const groups = calls.map(({ toolName }) => toolRow(todaysName(toolName))?.lazyGroup)
        loadToolGroups(connection, requireRun(connection, runId).sessionId, groups)
      })
      reasoning = ''
    },
  }
}

const todaysName = (toolName: string): string => earlierTool(toolName)?.today ?? toolName

/** Calls that can't run whatever they ask for. The framework would answer some of them itself, and nobody would know. */
function refusalOf(
  { toolName, isTruncated, argsText }: DeclaredCall,
  index: number,
  offered: ReadonlySet<string>,
) {
  if (!offered.has(toolName)) {
    // A model may repeat what it reads in an old part of its conversation.
    const today = todaysName(toolName)
    const hint = today === toolName ? 'Use one of those that are offered.' : `Use "${today}".`
    return refusal('UNKNOWN_TOOL', `There is no tool "${toolName}". ${hint}`)
  }
  if (isTruncated)
    return refusal(
      'ARGUMENTS_TRUNCATED',
      `The arguments were cut off before their end, and nothing ran. Send the whole call again.${
        offered.has('edit_document')
          ? ' Write a long text in parts: the first with replace_document, the rest with edit_document.'
          : ''
      }`,
    )
  if (!parseToolArgsJson(argsText).value)
    return refusal(
      'ARGUMENTS_UNREADABLE',
      'The arguments are no JSON object, or nested too deep, and nothing ran. Send the whole call again, with one object that has the fields of the tool.',
    )
  if (index >= MAX_CALLS_PER_ANSWER)
    return refusal(
      'TOO_MANY_CALLS',
      "This answer held more calls than can run, and this one didn't. Send it again in your next step.",
    )
  return undefined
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
