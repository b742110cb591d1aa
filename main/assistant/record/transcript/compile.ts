import { isTerminalRunStatus } from '../../../../shared/assistant/index.ts'
import type { TerminalRunStatus } from '../../../../shared/assistant/index.ts'
import { type AssistantImageReference, parseAssistantImages } from '../../../../shared/media/index.ts'
import type { ContentOrigin } from '../messages.ts'
import { foldLateCorrections, type NeutralToolCall, toNeutralCall } from './calls.ts'
import type { ExecutionFact } from './checkpoints.ts'
import type { SnapshotPart, SnapshotRun, TranscriptSnapshot } from './snapshot.ts'

export type TranscriptItem = TranscriptSummary | TranscriptText | TranscriptToolStep | TurnMarker

/** Stands for everything that was said before. */
export interface TranscriptSummary {
  kind: 'summary'
  runId: null
  ordinal: number
  text: string
  facts: readonly ExecutionFact[]
}

/** What the author or the assistant said. */
export interface TranscriptText extends StepReasoning {
  kind: 'text'
  role: 'user' | 'assistant'
  text: string
  /** What the author has attached. */
  images?: AssistantImageReference[]
  origin: ContentOrigin
  /** Null for what came while a run was at work. */
  messageId: string | null
  runId: string | null
  ordinal: number
  /** The answer broke off, and the run goes on. The model may have thought, and said nothing yet. */
  isBrokenOff?: boolean
  /** The run ended before this text did. */
  incompleteTerminalKind?: TerminalRunStatus
}

/** One answer with its calls; the results follow it. */
export interface TranscriptToolStep extends StepReasoning {
  kind: 'tool_step'
  runId: string | null
  stepSequence: number
  ordinal: number
  /** Some of its calls are still to run, or wait for the author. */
  isOpen: boolean
  assistantText: string
  calls: NeutralToolCall[]
}

/** Stands behind what a run has left that did not end as it should. */
interface TurnMarker {
  kind: 'turn_marker'
  runId: string
  ordinal: number
  terminalKind: Exclude<TerminalRunStatus, 'completed'>
  /** Another run goes on where this one was interrupted. */
  isContinued: boolean
}

interface StepReasoning {
  /** What the model thought before it said this, and who it was: only the same model may read it again. */
  reasoningText?: string
  reasoningIdentityJson?: string
  /** The same answer in items of its model's own. */
  ownItems?: { items: readonly object[]; identityJson: string }
}

/** The past in the order in which it was said: one item for each message of the author's and each answer of a model. */
export function compileTranscript(snapshot: TranscriptSnapshot): TranscriptItem[] {
  const runs = new Map(snapshot.runs.map((run) => [run.id, run]))
  const corrections = foldLateCorrections(snapshot.parts)
  const { checkpoint, realValues } = snapshot
  const items: TranscriptItem[] = checkpoint
    ? [
        {
          kind: 'summary',
          runId: null,
          ordinal: 0,
          text: checkpoint.summary,
          facts: checkpoint.executionFacts,
        },
      ]
    : []
  const hasEnded = (runId: string | null) => isTerminalRunStatus(runs.get(runId ?? '')?.status ?? 'completed')
  for (const group of answersOf(spokenParts(snapshot))) {
    const [first] = group
    const { runId, ordinal, stepSequence } = first
    const isMail = first.kind === 'mail'
    const role = isMail ? 'user' : first.role
    const messageId = isMail ? null : first.messageId
    const texts = group.filter(({ kind }) => kind === 'text' || kind === 'mail')
    const text = texts.map(wordsOf).join('')
    const calls = group
      .filter(({ kind }) => kind === 'tool')
      .map((part) =>
        toNeutralCall(part, {
          correction: corrections.get(part.id),
          real: realValues?.get(part.id),
          hasReceipt: snapshot.receiptInstanceIds.has(part.id),
          runHasEnded: hasEnded(runId),
        }),
      )
    const reasoning = { ...reasoningOf(group), ...ownItemsOf(group) }
    const images = texts.flatMap(({ payload }) => parseAssistantImages(payload.images))
    if (calls.length > 0) {
      const isOpen = calls.some(({ verdict }) => verdict.category === 'open')
      const step = { runId, stepSequence, ordinal, isOpen, assistantText: text, calls }
      items.push({ kind: 'tool_step', ...step, ...reasoning })
    } else if (text || images.length > 0 || (reasoning.reasoningText && !hasEnded(runId))) {
      const terminalKind = texts.at(-1)?.payload.terminalKind as TerminalRunStatus | undefined
      const isIncomplete = terminalKind !== undefined && terminalKind !== 'completed'
      const origin = role === 'assistant' ? 'assistant' : originOf(texts[0]?.payload.provenance)
      const said = { role, text, origin, messageId: messageId || null, runId, ordinal }
      items.push({
        kind: 'text',
        ...said,
        ...reasoning,
        ...(images.length > 0 && { images }),
        ...(role === 'assistant' && !hasEnded(runId) && { isBrokenOff: true }),
        ...(isIncomplete && { incompleteTerminalKind: terminalKind }),
      })
    }
  }
  return withTurnMarkers(items, snapshot.runs)
}

/** With their real words, and with what was said since the last answer ended, as if it were kept already. */
const spokenParts = ({ parts, pendingTexts, realValues }: TranscriptSnapshot): SnapshotPart[] => [
  ...(realValues ? parts.map((part) => withRealText(part, realValues.get(part.id)?.text)) : parts),
  ...pendingTexts.map(({ runId, stepSequence, text }): SnapshotPart => ({
    ...NO_CALL,
    id: '',
    messageId: '',
    runId,
    ordinal: Number.MAX_SAFE_INTEGER,
    stepSequence,
    role: 'assistant',
    kind: 'text',
    payload: { text },
  })),
]

const withRealText = (part: SnapshotPart, text: string | undefined): SnapshotPart =>
  text === undefined ? part : { ...part, payload: { ...part.payload, text } }

const NO_CALL = {
  toolName: null,
  providerCallId: null,
  lifecycleStatus: null,
  effectClass: null,
  executionOutcome: null,
  interactionKind: null,
  interaction: {},
  providerPayloadJson: null,
  providerIdentityJson: null,
}

const ANSWER_KINDS = ['text', 'tool', 'reasoning', 'provider_items', 'mail']

/** The parts of each answer together, at the place of the first; everything else stands alone. */
function answersOf(parts: readonly SnapshotPart[]): [SnapshotPart, ...SnapshotPart[]][] {
  const steps = new Map<string, [SnapshotPart, ...SnapshotPart[]]>()
  for (const part of parts) {
    if (!ANSWER_KINDS.includes(part.kind)) continue
    const key = part.stepSequence > 0 ? `${part.runId} ${part.stepSequence}` : part.id
    const step = steps.get(key)
    if (step) step.push(part)
    else steps.set(key, [part])
  }
  return [...steps.values()]
}

const wordsOf = ({ payload: { text, referenceContext } }: SnapshotPart): string =>
  [text, referenceContext].filter((piece) => typeof piece === 'string' && piece).join('\n\n')

function reasoningOf(group: readonly SnapshotPart[]): StepReasoning {
  const thoughts = group.filter(
    ({ kind, providerPayloadJson }) => kind === 'reasoning' && !providerPayloadJson,
  )
  const identity = thoughts[0]?.providerIdentityJson
  return identity ? { reasoningText: thoughts.map(wordsOf).join(''), reasoningIdentityJson: identity } : {}
}

function ownItemsOf(group: readonly SnapshotPart[]): Pick<StepReasoning, 'ownItems'> {
  const part = group.find(({ kind }) => kind === 'provider_items')
  if (!part?.providerIdentityJson) return {}
  const items = part.payload.items as readonly object[]
  return { ownItems: { items, identityJson: part.providerIdentityJson } }
}

const ORIGINS: readonly unknown[] = [
  'author',
  'agent_delegation',
  'runtime',
  'assistant',
  'reference',
] satisfies ContentOrigin[]

function originOf(provenance: unknown): ContentOrigin {
  const { version, origin } = (provenance ?? {}) as { version?: unknown; origin?: unknown }
  return version === 1 && ORIGINS.includes(origin) ? (origin as ContentOrigin) : 'unknown'
}

/** Behind the last thing that was said in a run which was stopped, failed or was interrupted. */
function withTurnMarkers(items: TranscriptItem[], runs: readonly SnapshotRun[]): TranscriptItem[] {
  const marked = [...items]
  for (const [index, { id, status, userMessageId }] of runs.entries()) {
    if (!isTerminalRunStatus(status) || status === 'completed') continue
    const last = marked.findLastIndex((item) => item.runId === id)
    const item = marked[last]
    if (!item) continue
    const isContinued = userMessageId !== null && runs[index + 1]?.userMessageId === userMessageId
    const { ordinal } = item
    marked.splice(last + 1, 0, {
      kind: 'turn_marker',
      runId: id,
      ordinal,
      terminalKind: status,
      isContinued,
    })
  }
  return marked
}
