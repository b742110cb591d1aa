import { compactionSummaryBudgetTokens } from '../../models/index.ts'
import { digestOf } from '../calls/index.ts'
import { estimateItems, type ProjectionTarget } from '../context/provider-input.ts'
import { compileTranscript } from '../record/index.ts'
import type { ExecutionFact, NeutralToolCall, TranscriptItem, TranscriptSnapshot } from '../record/index.ts'
import { AUTO_COMPACT_TARGET, AUTO_COMPACT_THRESHOLD, LISTED_FACTS, MIN_FOLD_ENTRIES } from './limits.ts'
import { refsOf } from './subjects.ts'

/** The room of one request, in the tokens of the model that reads it. */
interface RequestRoom {
  windowTokens: number
  /** For the answer. */
  reserveTokens: number
  /** What every request holds beside the conversation. */
  fixedTokens: number
  tokensOf: (estimate: number) => number
}

export interface FoldScope {
  target: ProjectionTarget
  /** What the author has just said; it is never summed up. Null between turns. */
  currentMessageId: string | null
  /** Null: the author wants it short, and only the last exchange stays. */
  room: RequestRoom | null
}

/** Where a summary may end, and what then stands behind it word for word. */
export interface Fold {
  items: readonly TranscriptItem[]
  /** Indexes of items with which the rest may begin; the summariser chooses. The first keeps the most. */
  places: readonly [number, ...number[]]
  /** For the summary. */
  budgetTokens: number
  /** In the estimate of this program: of each item. */
  sizes: readonly number[]
}

/**
 * A summary ends before something that the author has said, so that no answer loses its question. Only within a turn that
 * is too long by itself it ends between two steps, and the author's message stays. Items are whole steps with all their
 * parts, so no call is ever parted from its result. Null: there is too little to sum up.
 */
export function planFold(
  snapshot: TranscriptSnapshot,
  { target, currentMessageId, room }: FoldScope,
): Fold | null {
  const items = compileTranscript(snapshot)
  const sizes = estimateItems(items, target)
  // What came by mail has no message either.
  const found = items.findIndex(
    (item) => currentMessageId !== null && item.kind === 'text' && item.messageId === currentMessageId,
  )
  const current = found < 0 ? items.length : found
  const isQuestion = (item: TranscriptItem) =>
    item.kind === 'text' && item.role === 'user' && item.messageId !== null
  const lastExchange = items.findLastIndex((item, index) => index < current && isQuestion(item))
  const total = sizes.reduce((sum, size) => sum + size, 0)
  const tokensOf = room?.tokensOf ?? ((estimate: number) => estimate)
  const isTooMuch = (size: number) =>
    room !== null && room.fixedTokens + room.reserveTokens + tokensOf(size) > room.windowTokens
  // No summary helps a message that is too long by itself.
  if (isTooMuch(sizes[current] ?? 0)) return null
  const told = items[0]?.kind === 'summary' ? 1 : 0
  const isEnough = (index: number) =>
    index >= told + (index <= current && isTooMuch(total) ? 1 : MIN_FOLD_ENTRIES)
  const places = items.flatMap((item, index) => {
    const isStep = index > current + 1 && (item.kind === 'tool_step' ? !item.isOpen : item.kind === 'text')
    const isPlace = index <= current ? isQuestion(item) : isStep && item.ordinal < Number.MAX_SAFE_INTEGER
    return isPlace && isEnough(index) ? index : []
  })
  let before = 0
  const sizeBefore = sizes.map((size) => (before += size) - size)
  const budgetAt = (place: number) =>
    compactionSummaryBudgetTokens(tokensOf(sizeBefore[place]!), room?.windowTokens ?? null)
  const fold = (chosen: readonly number[]): Fold | null =>
    chosen.length > 0
      ? { items, sizes, places: chosen as [number, ...number[]], budgetTokens: budgetAt(chosen[0]!) }
      : null
  if (!room) return fold(places.filter((place) => place === lastExchange))

  const fits = (place: number, share: number) => {
    const kept = total - sizeBefore[place]! + (place > current ? sizes[current]! : 0)
    const taken = room.fixedTokens + room.reserveTokens + budgetAt(place) + tokensOf(kept)
    return taken <= share * room.windowTokens
  }
  const roomy = places.filter((place) => fits(place, AUTO_COMPACT_TARGET))
  // The last exchange stays while there is any room for it.
  const tight = places.filter((place) => place >= lastExchange && fits(place, AUTO_COMPACT_THRESHOLD))
  if (roomy[0] !== undefined && roomy[0] <= lastExchange)
    return fold(roomy.filter((place) => place <= lastExchange))
  return fold((tight.length > 0 ? tight : places.slice(-1)).slice(0, 1))
}

/** The parts below a summary's end that the model gets nevertheless: what it is working on, and what it was told for that. */
export function retainedParts(
  { parts, runs }: TranscriptSnapshot,
  currentMessageId: string | null,
  coversThroughOrdinal: number,
): string[] {
  const working = new Set(runs.flatMap((run) => (run.userMessageId === currentMessageId ? run.id : [])))
  const covered = parts.filter(({ ordinal }) => ordinal <= coversThroughOrdinal)
  const stepOf = ({ runId, stepSequence }: (typeof parts)[number]) => `${runId} ${stepSequence}`
  const answered = new Set(
    covered.filter((part) => part.interactionKind === 'ask' && working.has(part.runId ?? '')).map(stepOf),
  )
  return covered
    .filter((part) => part.messageId === currentMessageId || answered.has(stepOf(part)))
    .map(({ id }) => id)
}

/** What a summary was made from. Any change of it, such as a result that came late, makes the summary worthless. */
export const computeCompactionSourceHash = (
  items: readonly TranscriptItem[],
  coversThroughOrdinal: number,
): string => digestOf(items.filter(({ ordinal }) => ordinal <= coversThroughOrdinal))

/** The writes that a summary stands for, with those that an earlier one knew of. */
export function deriveCompactionExecutionFacts(
  items: readonly TranscriptItem[],
  coversThroughOrdinal: number,
): ExecutionFact[] {
  const facts = new Map<string, ExecutionFact>()
  for (const item of items) {
    if (item.ordinal > coversThroughOrdinal) break
    if (item.kind === 'summary') for (const fact of item.facts) facts.set(fact.instanceId, fact)
    if (item.kind !== 'tool_step') continue
    for (const call of item.calls) {
      facts.delete(call.instanceId)
      const fact = factOf(call)
      if (fact) facts.set(call.instanceId, fact)
    }
  }
  const all = [...facts.values()]
  return all.filter(({ state }, index) => state === 'unknown' || index >= all.length - LISTED_FACTS)
}

function factOf({
  instanceId,
  toolName,
  effectClass,
  verdict,
  result,
}: NeutralToolCall): ExecutionFact | null {
  const { category } = verdict
  if (category === 'unknown') return { instanceId, toolName, state: category, refs: [] }
  if (effectClass !== 'local_write' || (category !== 'committed' && category !== 'succeeded')) return null
  return { instanceId, toolName, state: 'committed', refs: refsOf(result) }
}
