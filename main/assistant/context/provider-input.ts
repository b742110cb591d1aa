import type { AssistantImageReference } from '../../../shared/media/index.ts'
import type { ModelCapabilities } from '../../../shared/models/records.ts'
import {
  estimateAssistantTokens,
  MAX_REQUEST_PICTURE_BYTES,
  MAX_REQUEST_PICTURES,
  type ModelMessage,
} from '../../models/index.ts'
import {
  assistantRuntimeCopy,
  EXECUTION_FACTS,
  fillCopy,
  runtimeNotice,
  UNFINISHED_PROSE,
} from '../../prompts/index.ts'
import type { NarrativeLanguage } from '../../runtime/index.ts'
import type {
  AssistantRun,
  TranscriptItem,
  TranscriptSummary,
  TranscriptText,
  TranscriptToolStep,
} from '../record/index.ts'
import { toolAnswer } from './tool-answers.ts'

/** Who is asked, and how it wants its own thoughts back. */
export interface ProjectionTarget {
  language: NarrativeLanguage
  model: Pick<AssistantRun, 'providerId' | 'modelId' | 'apiMode'>
  reasoning: Pick<ModelCapabilities, 'chatReasoningReplay' | 'chatReasoningReplayScope'>
  /** It has the tool that reads on in results which it got shortened. */
  canReadResults?: boolean
  /** Calls whose results are cut down to almost nothing, since the request would be too long. */
  shortened?: ReadonlyMap<string, number>
}

/**
 * The messages of one request. The same transcript gives the same bytes, and a longer one begins with them. Many
 * servers refuse two answers in a row and an answer as the last message: between and behind them stands a notice. What is
 * told with one of the author's messages stands behind it.
 */
export function compileProviderInput(
  items: readonly TranscriptItem[],
  target: ProjectionTarget,
  told?: { messageId: string | null; notice: ModelMessage },
): ModelMessage[] {
  const messages: ModelMessage[] = []
  const goOn = notice(assistantRuntimeCopy[target.language].recovery)
  const encode = createEncoder(items, target)
  for (const item of items) {
    const encoded = encode(item)
    const isSecondAnswer = encoded[0]?.role === 'assistant' && messages.at(-1)?.role === 'assistant'
    messages.push(...(isSecondAnswer ? [goOn] : []), ...encoded)
    if (told && item.kind === 'text' && item.messageId === told.messageId) messages.push(told.notice)
  }
  const last = messages.at(-1)
  // Calls without an answer are about to run.
  return last?.role === 'assistant' && !last.toolCalls ? [...messages, goOn] : messages
}

/** How many tokens each item takes in such a request. */
export function estimateItems(items: readonly TranscriptItem[], target: ProjectionTarget): number[] {
  const encode = createEncoder(items, target)
  return items.map((item) => encode(item).reduce((sum, message) => sum + estimateAssistantTokens(message), 0))
}

export const notice = (text: string): ModelMessage => ({ role: 'user', content: runtimeNotice(text) })

function createEncoder(
  items: readonly TranscriptItem[],
  target: ProjectionTarget,
): (item: TranscriptItem) => ModelMessage[] {
  const { language } = target
  const copy = assistantRuntimeCopy[language]
  const thoughtOf = replayedReasoning(items, target)
  const { model } = target
  const pictures = latestPictures(items)
  return (item) => {
    const thought = thoughtOf(item)
    const own = 'ownItems' in item && isFrom(model, item.ownItems?.identityJson) ? item.ownItems : undefined
    const thinking = {
      ...(thought !== undefined && { thinking: [{ content: thought }] }),
      ...(own && { metadata: { items: own.items } }),
    }
    switch (item.kind) {
      case 'summary':
        // Some servers refuse a conversation that begins with an answer.
        return [notice(copy.summaryLeadIn), { role: 'assistant', content: formatSummary(item, language) }]
      case 'text':
        if (!item.text && !item.images) {
          // With Responses thoughts go back in the model's own items alone, and an answer that broke off has none.
          const isSent = thought && model.apiMode === 'chat_completions'
          return isSent ? [{ role: item.role, content: '…', ...thinking }] : []
        }
        return [{ role: item.role, content: withPictures(item, language, pictures), ...thinking }]
      case 'tool_step': {
        const [declared, ...answers] = toolStep(item, target)
        return [{ ...declared!, ...thinking }, ...answers]
      }
      case 'turn_marker':
        return [notice(item.isContinued ? copy.recovery : copy.markers[item.terminalKind])]
    }
  }
}

/** A summary can forget what was written; what the program knows of it stands behind. */
export function formatSummary(
  { text, facts }: Pick<TranscriptSummary, 'text' | 'facts'>,
  language: NarrativeLanguage,
): string {
  const known = facts.map(({ state, toolName, refs }) => [state, toolName, ...refs].join(' '))
  const summary = known.length > 0 ? [text, '', EXECUTION_FACTS, ...known].join('\n') : text
  return fillCopy(assistantRuntimeCopy[language].contextSummary, { summary })
}

/**
 * Reasoning goes back only to the model that it came from, and only where that model wants it. One that wants it with
 * its calls refuses a step without any, so there an empty one stands for what was not kept.
 */
function replayedReasoning(
  items: readonly TranscriptItem[],
  { model, reasoning: { chatReasoningReplay: mode, chatReasoningReplayScope: scope } }: ProjectionTarget,
): (item: TranscriptItem) => string | undefined {
  if (mode === 'none' || mode === 'forbidden') return () => undefined
  const isOwn = (identityJson?: string) => isFrom(model, identityJson)
  const steps = items.filter((item) => item.kind === 'tool_step')
  const runsWithCalls = new Set(steps.map(({ runId }) => runId))
  const isThinking = steps.some((step) => step.reasoningText && isOwn(step.reasoningIdentityJson))
  return (item) => {
    if (item.kind === 'turn_marker' || item.kind === 'summary') return undefined
    const own = item.reasoningText && isOwn(item.reasoningIdentityJson) ? item.reasoningText : undefined
    if (item.kind === 'tool_step') return own ?? (isThinking ? '' : undefined)
    const isWanted = mode === 'all_assistant_required' && item.role === 'assistant'
    const isInScope = scope === 'all_history' || item.isBrokenOff || runsWithCalls.has(item.runId)
    return isWanted && isInScope ? own : undefined
  }
}

/** Whatever tools it had then: they differ from request to request. */
function isFrom(model: ProjectionTarget['model'], identityJson = '{}'): boolean {
  const producer = JSON.parse(identityJson) as Partial<ProjectionTarget['model']>
  return (
    producer.providerId === model.providerId &&
    producer.modelId === model.modelId &&
    producer.apiMode === model.apiMode
  )
}

/** Whatever the assistant has not said itself tells where it comes from. */
function formatContextText(item: TranscriptText): string {
  const { role, origin, text, incompleteTerminalKind } = item
  const said = incompleteTerminalKind ? `${text}\n${UNFINISHED_PROSE}` : text
  if (role === 'assistant' && origin === 'assistant') return said
  return `[message_source ${JSON.stringify({ version: 1, origin })}]\n${said}`
}

/** As many as one request may hold, the newest first. */
function latestPictures(items: readonly TranscriptItem[]): ReadonlySet<AssistantImageReference> {
  const all = items.flatMap((item) => (item.kind === 'text' ? (item.images ?? []) : [])).reverse()
  // They are sent in an older format, which takes more.
  let room = MAX_REQUEST_PICTURE_BYTES / 2
  const firstLeftOut = all.findIndex(
    ({ byteLength }, index) => index >= MAX_REQUEST_PICTURES || (room -= byteLength) < 0,
  )
  return new Set(firstLeftOut < 0 ? all : all.slice(0, firstLeftOut))
}

function withPictures(
  item: TranscriptText,
  language: NarrativeLanguage,
  pictures: ReadonlySet<AssistantImageReference>,
): ModelMessage['content'] {
  const { images = [] } = item
  const leftOut = images
    .filter((image) => !pictures.has(image))
    .map(({ name }) => fillCopy(assistantRuntimeCopy[language].pictureLeftOut, { name }))
  const text = [formatContextText(item), ...leftOut].join('\n')
  const parts = images
    .filter((image) => pictures.has(image))
    .map(({ url, mimeType }) => ({
      type: 'image' as const,
      source: { type: 'url' as const, value: url, mimeType },
    }))
  return parts.length > 0 ? [{ type: 'text', content: text }, ...parts] : text
}

/** One answer with all its calls, then what came of them. A call that is still open has no answer: it runs next. */
function toolStep({ assistantText, calls }: TranscriptToolStep, target: ProjectionTarget): ModelMessage[] {
  const toolCalls = calls.map(({ providerCallId, toolName, argsText }) => ({
    id: providerCallId,
    type: 'function' as const,
    function: { name: toolName, arguments: argsText },
  }))
  const answers = calls
    .filter(({ verdict }) => verdict.category !== 'open')
    .map((call) => toolAnswer(call, target))
  return [{ role: 'assistant', content: assistantText || null, toolCalls }, ...answers]
}
