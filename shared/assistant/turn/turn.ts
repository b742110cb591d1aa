import { isRecord, parsedJson } from '../../json.ts'
import { type AskQuestion, normalizeAskAnswers } from '../ask.ts'
import type { AssistantRunEvent, RunUsage, TerminalRunStatus } from '../records.ts'
import { isRunErrorCode, type RunErrorCode } from '../run-errors.ts'
import type { AssistantInteraction, AssistantTurnItem, TextItem, ToolItem } from './items.ts'

export interface RetryWait {
  attempt: number
  maxAttempts: number
  delayMs: number
  reason: string
  /** When the waiting began. */
  since: number
}

/** One answer as a page shows it: all that its run has stored so far, and nothing else. */
export interface AssistantTurn {
  runId: string
  startedAt: number | null
  items: readonly AssistantTurnItem[]
  lastUsage: RunUsage | null
  retryWait: RetryWait | null
  compacting: boolean
  end: TurnEnd | null
  /** Of a run that was cut short; the journal alone doesn't know it. */
  leftBehind?: LeftBehind
}

/** How many calls were saved, never began, or ended nobody knows how. */
export interface LeftBehind {
  committed: number
  notStarted: number
  unknown: number
}

interface TurnEnd {
  status: TerminalRunStatus
  at: number
  message?: string
  /** The message is what the provider or the model has said itself. */
  isQuote?: boolean
  code?: RunErrorCode
}

export const emptyTurn = (runId: string): AssistantTurn => ({
  runId,
  startedAt: null,
  items: [],
  lastUsage: null,
  retryWait: null,
  compacting: false,
  end: null,
})

/** The turn that these events of a run's journal tell. */
export const projectAssistantJournal = (runId: string, events: readonly AssistantRunEvent[]): AssistantTurn =>
  events.reduce(applyRunEvent, emptyTurn(runId))

/**
 * The turn after one more event. Events come in the order of their sequences, live or read later: both ways lead to the
 * same turn, although the journal keeps only the latest snapshot of each text. What an event doesn't touch stays the same
 * object.
 */
export function applyRunEvent(before: AssistantTurn, event: AssistantRunEvent): AssistantTurn {
  const { eventType, payload, createdAt } = event
  const turn =
    before.startedAt === null ? { ...before, startedAt: numberOf(payload.startedAt) ?? createdAt } : before
  const callId = textOf(payload.toolCallId)
  switch (eventType) {
    case 'text_snapshot':
      return showText(turn, event)
    case 'reasoning_snapshot':
      return showReasoning(turn, event)
    case 'tool_call_started':
      if (payload.toolName === 'load_tools')
        return { ...endText(closeReasoning(turn, createdAt)), retryWait: null }
      return append(turn, newToolItem(event, callId, textOf(payload.toolName)), createdAt)
    case 'tool_call_args': {
      const delta = textOf(payload.delta)
      return changeCall(turn, callId, (item) => ({ argsText: item.argsText + delta }))
    }
    case 'tool_call_input_complete':
      return changeCall(turn, callId, (item) => ({
        state: 'awaiting_execution',
        // What a model has written badly was mended before it ran.
        argsText: isRecord(parsedJson(item.argsText)) ? item.argsText : jsonOf(payload.args ?? {}),
        ...(typeof payload.toolInstanceId === 'string' && { toolInstanceId: payload.toolInstanceId }),
      }))
    case 'tool_call_execution_started':
      return changeCall(turn, callId, () => ({ state: 'running' }))
    case 'tool_call_result':
      return changeCall(turn, callId, () => ({
        state: holdsError(payload.result) ? 'error' : 'completed',
        resultPreview: jsonOf(payload.result ?? null),
        endedAt: createdAt,
      }))
    case 'tool_call_error':
      return changeCall(turn, callId, () => ({
        ...(payload.wasStopped === true
          ? { state: 'interrupted' }
          : { state: 'error', resultPreview: textOf(payload.message) }),
        endedAt: createdAt,
      }))
    case 'approval_requested':
    case 'ask_requested':
      return changeCall(withCall(turn, event, callId), callId, (item) => ({
        state: eventType === 'ask_requested' ? 'awaiting_execution' : 'approval_required',
        interaction: requestedInteraction(item, event),
      }))
    case 'approval_responded':
      return changeCall(turn, callId, ({ interaction }) => ({
        // Nothing comes after a refusal.
        ...(payload.approved === true
          ? { state: 'awaiting_execution' }
          : { state: 'unexecuted', endedAt: createdAt }),
        ...(interaction?.kind === 'approval' && {
          interaction: {
            ...interaction,
            status: 'answered',
            approved: payload.approved === true,
            ...(typeof payload.reason === 'string' && { reason: payload.reason }),
          },
        }),
      }))
    case 'ask_answered':
      return changeCall(turn, callId, ({ interaction }) => ({
        state: 'completed',
        endedAt: createdAt,
        ...(interaction?.kind === 'ask' && {
          interaction: {
            ...interaction,
            status: 'answered',
            answers: normalizeAskAnswers(payload.answer, interaction.questions),
          },
        }),
      }))
    case 'provider_retry':
      return payload.reason === 'network_resumed'
        ? { ...turn, retryWait: null }
        : waitForProvider(turn, event)
    case 'compaction':
      return { ...turn, compacting: payload.phase === 'started' }
    case 'usage':
      return { ...turn, lastUsage: payload as unknown as RunUsage }
    case 'completed':
    case 'cancelled':
    case 'error':
    case 'interrupted':
      return endTurn(turn, event, eventType)
    default:
      return turn
  }
}

/** A text is stored whole each time, and what was stored of it before is gone: only its start says where it stands. */
function showText(turn: AssistantTurn, { runId, sequence, payload, createdAt }: AssistantRunEvent) {
  const id = `text-${runId}-${textOf(payload.segmentId)}`
  const text = textOf(payload.text)
  const isFinal = payload.phase === 'final'
  const startedAt = numberOf(payload.startedAt) ?? createdAt
  const news = {
    text,
    phase: isFinal ? ('final' as const) : ('provisional' as const),
    ...(isFinal && { endedAt: createdAt }),
  }
  const isShown = (item: AssistantTurnItem): item is TextItem =>
    item.kind === 'text' && (item.goingOn?.id ?? item.id) === id
  if (turn.items.some(isShown)) {
    return changeItems(turn, (item) =>
      isShown(item) ? { ...item, ...news, text: (item.goingOn?.before ?? '') + text } : item,
    )
  }
  if (!text) return turn
  // An answer that broke off goes on in mid-sentence, and what was said of the break has lost its sense.
  const last = turn.items.findLastIndex(({ kind }) => kind !== 'status')
  const broken = turn.items[last]
  if (broken?.kind === 'text' && !broken.isWhole && last < turn.items.length - 1) {
    const { endedAt: _, ...open } = broken
    const whole = { ...open, ...news, text: broken.text + text, goingOn: { id, before: broken.text } }
    return { ...turn, items: [...turn.items.slice(0, last), whole], retryWait: null }
  }
  const startedSequence = numberOf(payload.startedSequence) ?? sequence
  return append(turn, { id, kind: 'text', sequence: startedSequence, startedAt, ...news }, startedAt)
}

/** Reasoning comes in pieces, which are one thought until something else begins. */
function showReasoning(turn: AssistantTurn, { runId, sequence, payload, createdAt }: AssistantRunEvent) {
  const text = textOf(payload.text)
  const open = turn.items.at(-1)
  if (!text) return turn
  if (open?.kind === 'reasoning' && open.endedAt === undefined)
    return changeItems(turn, (item) => (item === open ? { ...open, text: open.text + text } : item))
  const id = `reasoning-${runId}-${sequence}`
  return append(turn, { id, kind: 'reasoning', sequence, startedAt: createdAt, text }, createdAt)
}

/** Ids of calls may come again in a run, after an answer that broke off: the latest one is meant. */
function changeCall(
  turn: AssistantTurn,
  toolCallId: string,
  change: (item: ToolItem) => Partial<ToolItem>,
): AssistantTurn {
  const called = findCall(turn, toolCallId)
  return called
    ? changeItems(turn, (item) => (item === called ? { ...called, ...change(called) } : item))
    : turn
}

const findCall = ({ items }: AssistantTurn, toolCallId: string) =>
  items.findLast((item): item is ToolItem => item.kind === 'tool' && item.toolCallId === toolCallId)

const newToolItem = (
  { runId, sequence, createdAt }: AssistantRunEvent,
  toolCallId: string,
  toolName: string,
): ToolItem => ({
  id: `tool-${runId}-${sequence}`,
  kind: 'tool',
  sequence,
  startedAt: createdAt,
  toolCallId,
  toolName,
  state: 'receiving_input',
  argsText: '',
  resultPreview: null,
})

/** A question of a run that goes on after a restart is asked again, without the model's having called anything. */
function withCall(turn: AssistantTurn, event: AssistantRunEvent, toolCallId: string): AssistantTurn {
  if (findCall(turn, toolCallId)) return turn
  const toolName = textOf(event.payload.toolName) || 'ask'
  const item = { ...newToolItem(event, toolCallId, toolName), argsText: jsonOf(event.payload.input ?? {}) }
  return append(turn, item, event.createdAt)
}

function requestedInteraction(
  { toolName, argsText }: ToolItem,
  { eventType, payload }: AssistantRunEvent,
): AssistantInteraction {
  const input = payload.input as { questions?: AskQuestion[] } | undefined
  if (eventType === 'ask_requested')
    return {
      kind: 'ask',
      interactionId: textOf(payload.interactionId),
      questions: input?.questions ?? [],
      status: 'pending',
    }
  return {
    kind: 'approval',
    interactionId: textOf(payload.interactionId),
    toolName,
    inputPreview: input ? jsonOf(input) : argsText,
    status: 'pending',
  }
}

function waitForProvider(turn: AssistantTurn, { runId, sequence, payload, createdAt }: AssistantRunEvent) {
  const last = turn.items.at(-1)
  const isWorking = last !== undefined && last.kind !== 'text'
  const shown = isWorking
    ? closeReasoning(turn, createdAt)
    : append(
        turn,
        {
          id: `wait-${runId}-${sequence}`,
          kind: 'status',
          networkRecovery: true,
          sequence,
          startedAt: createdAt,
        },
        createdAt,
      )
  const { attempt, maxAttempts, delayMs, reason } = payload as unknown as RetryWait
  return { ...shown, retryWait: { attempt, maxAttempts, delayMs, reason, since: createdAt } }
}

function endTurn(
  turn: AssistantTurn,
  { runId, sequence, payload, createdAt }: AssistantRunEvent,
  status: TerminalRunStatus,
): AssistantTurn {
  const finalText = textOf(payload.finalText)
  // A run that has streamed nothing says it all at its end.
  const isSilent = !turn.items.some(({ kind }) => kind === 'text') && finalText.trim() !== ''
  const whole = isSilent
    ? append(
        turn,
        {
          id: `text-${runId}-`,
          kind: 'text',
          sequence,
          text: finalText,
          phase: 'final',
          startedAt: createdAt,
          endedAt: createdAt,
        },
        createdAt,
      )
    : closeReasoning(turn, createdAt)
  const end = {
    status,
    at: createdAt,
    ...(typeof payload.message === 'string' && { message: payload.message }),
    ...(payload.isQuote === true && { isQuote: true }),
    ...(isRunErrorCode(payload.code) && { code: payload.code }),
  }
  const closed = changeItems(whole, (item) => closeItem(item, createdAt, status))
  return { ...closed, retryWait: null, compacting: false, end }
}

/** Nothing of an ended run is still on its way. */
function closeItem(item: AssistantTurnItem, endedAt: number, status: TerminalRunStatus): AssistantTurnItem {
  if (item.kind === 'text') return item.phase === 'final' ? item : { ...item, phase: 'final', endedAt }
  if (item.kind !== 'tool') return item
  const { state, interaction } = item
  const isOpen = item.endedAt === undefined
  const isWaiting = interaction?.status === 'pending'
  if (!isOpen && !isWaiting) return item
  const wasCutOff = status === 'cancelled' || status === 'interrupted'
  const unfinished = state === 'running' || (state !== 'receiving_input' && !wasCutOff)
  return {
    ...item,
    ...(isOpen && { state: unfinished ? 'interrupted' : 'unexecuted', endedAt }),
    ...(isWaiting && { interaction: { ...interaction, status: 'interrupted' } }),
  }
}

/** Puts an item where it began, which is nearly always the end; whatever was thought before it is thought out. */
function append(turn: AssistantTurn, item: AssistantTurnItem, at: number): AssistantTurn {
  const { items, ...rest } = closeReasoning(turn, at)
  const place = items.findLastIndex(({ sequence }) => sequence <= item.sequence) + 1
  return { ...rest, items: items.toSpliced(place, 0, item), retryWait: null }
}

/** A call that nobody sees follows it. */
function endText(turn: AssistantTurn): AssistantTurn {
  const last = turn.items.at(-1)
  return last?.kind === 'text'
    ? changeItems(turn, (item) => (item === last ? { ...last, isWhole: true } : item))
    : turn
}

function closeReasoning(turn: AssistantTurn, endedAt: number): AssistantTurn {
  const last = turn.items.at(-1)
  if (last?.kind !== 'reasoning' || last.endedAt !== undefined) return turn
  return changeItems(turn, (item) => (item === last ? { ...last, endedAt } : item))
}

const changeItems = (turn: AssistantTurn, change: (item: AssistantTurnItem) => AssistantTurnItem) => ({
  ...turn,
  items: turn.items.map(change),
})

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')
const numberOf = (value: unknown): number | undefined => (typeof value === 'number' ? value : undefined)
const jsonOf = (value: unknown): string => (typeof value === 'string' ? value : JSON.stringify(value))

const holdsError = (result: unknown): boolean =>
  typeof result === 'object' && result !== null && 'error' in result && Boolean(result.error)
