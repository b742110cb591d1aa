/*
 * Has a model sum up the items before a fold and checks what it writes. generateCompactionSummary
 * builds the record once, then asks up to MAX_COMPACTION_ATTEMPTS times, adding the reason of the
 * last failure to the system prompt. Places are item indexes throughout and turn into an ordinal
 * only in the result. Errors of the stream go to the caller; an unusable answer doesn't, since
 * authorsWords takes over after the last attempt.
 */
import {
  cutToTokens,
  estimateTokensFromText,
  type ModelProviderCredential,
  streamNovelText,
  withoutThoughts,
} from '../../models/index.ts'
import { assistantRuntimeCopy, fillCopy, SUMMARY_CORRECTION } from '../../prompts/index.ts'
import type { NarrativeLanguage } from '../../runtime/index.ts'
import { formatSummary } from '../context/provider-input.ts'
import type { TranscriptItem } from '../record/index.ts'
import { deriveCompactionExecutionFacts, type Fold } from './fold.ts'
import { MAX_COMPACTION_ATTEMPTS } from './limits.ts'
import { recordEntry } from './record-text.ts'

export interface Summary {
  text: string
  coversThroughOrdinal: number
  /** The summariser could not read everything at once: another one has to follow. */
  isPartial: boolean
}

interface Summariser {
  credential: ModelProviderCredential & { apiKey: string }
  language: NarrativeLanguage
  sessionId: string
  signal: AbortSignal
  /** How much it can read at once, as this program estimates it. */
  capacityTokens: number
}

/**
 * Lets a model sum up the older part of a conversation. What it writes must have the headings, fit and be shorter than what
 * it stands for; from its last attempt any text that fits is taken. A model that can't do even that must not block the
 * conversation for good: then the author's own latest words stand in.
 */
export async function generateCompactionSummary(fold: Fold, summariser: Summariser): Promise<Summary> {
  const { language, signal } = summariser
  const record = recordOf(fold, summariser)
  const { places, isPartial } = record
  const [first] = places
  // The item at the place stays word for word, so the summary covers up to the ordinal just below
  // it.
  const end = (place: number) => fold.items[place]!.ordinal - 1
  const system = composeCompactionPrompt(fold, places, language)
  let reason = ''
  for (let attempt = 1; attempt <= MAX_COMPACTION_ATTEMPTS; attempt++) {
    const correction = reason && `\n${fillCopy(SUMMARY_CORRECTION, { reason })}`
    const raw = await ask(summariser, system + correction, record.text, fold.budgetTokens)
    signal.throwIfAborted()
    const { text, keep } = parseCompactionSummaryOutput(raw)
    // KEEP counts entries from the end. Of 20 items with places 8, 12 and 16, KEEP 6 wants 14 and
    // gets 12, so 8 stay. Where even the first place lies beyond the wanted one, or no number
    // came, the first is taken, which keeps the most.
    const wanted = fold.items.length - (keep ?? Infinity)
    const place = places.findLast((index) => index <= wanted) ?? first
    const isLast = attempt === MAX_COMPACTION_ATTEMPTS
    // Only the check of the headings is dropped on the last attempt; empty, oversized and
    // unshortened texts still fail.
    reason = failureOf(text, fold, place, { language, isLenient: isLast })
    if (!reason) return { text, coversThroughOrdinal: end(place), isPartial }
  }
  return { text: authorsWords(fold, first, language), coversThroughOrdinal: end(first), isPartial }
}

interface RecordToRead {
  text: string
  places: Fold['places']
  isPartial: boolean
}

/** From the beginning on, as much as the summariser can read. */
function recordOf({ items, places }: Fold, { language, capacityTokens }: Summariser): RecordToRead {
  const entries: string[] = []
  let room = capacityTokens
  const last = places.at(-1)!
  const latest = items.findLastIndex((item) => item.kind === 'text' && item.role === 'user')
  for (const [index, item] of items.slice(0, last).entries()) {
    const place = { number: items.length - index, isAnswered: index < latest }
    // A third at most for one entry, so that a single huge one can't use up the room of its
    // neighbours.
    const entry = cutToTokens(recordEntry(item, place, language), capacityTokens / 3)
    room -= estimateTokensFromText(entry) + 1
    if (room < 0) break
    entries.push(entry)
  }
  const isPartial = entries.length < last
  const text = [...entries, assistantRuntimeCopy[language].summaryRequest].filter(Boolean).join('\n\n')
  if (!isPartial) return { text, places, isPartial }
  const isQuestion = (item: TranscriptItem, index: number) =>
    index > 1 && index <= entries.length && item.kind === 'text' && item.role === 'user'
  const question = items.findLastIndex(isQuestion)
  // With 30 entries read, a question at 18 becomes the end, but one at 12 would waste too much of
  // the reading, and the end is 30. Entries read beyond the place aren't covered and stay in the
  // conversation for the next pass.
  return { text, places: [question > entries.length / 2 ? question : entries.length], isPartial }
}

export function composeCompactionPrompt(
  { items, budgetTokens }: Pick<Fold, 'items' | 'budgetTokens'>,
  places: Fold['places'],
  language: NarrativeLanguage,
): string {
  const copy = assistantRuntimeCopy[language]
  // With 20 items and places from 8 to 16, the model may keep 4 to 12; a single place leaves no
  // choice and so gets no instruction.
  const [minN, maxN] = [items.length - places.at(-1)!, items.length - places[0]]
  return [
    copy.compactionPrompt,
    fillCopy(copy.summaryBudget, { budget: budgetTokens }),
    ...(minN < maxN ? [fillCopy(copy.keepInstruction, { minN, maxN })] : []),
  ].join('\n')
}

const KEEP = /^KEEP[ :：]*(\d+)/m

export function parseCompactionSummaryOutput(raw: string): { text: string; keep: number | null } {
  const output = withoutThoughts(raw)
  const marker = KEEP.exec(output)
  return {
    text: output.slice(0, marker?.index).trim(),
    keep: marker ? Number(marker[1]) : null,
  }
}

/**
 * Taken from the prompts themselves, so that the check follows any change of their headings.
 * authorsWords picks a list by index, so the order of the languages matters.
 */
const HEADINGS = Object.values(assistantRuntimeCopy).map((copy) =>
  [...copy.compactionPrompt.matchAll(/^## (.+)$/gm)].map(([, heading]) => heading!),
)
/**
 * The single capturing group makes split return the headings between the bodies; another one would
 * shift the pairs in failureOf.
 */
const HEADING = new RegExp(
  `^(?:#{1,4} *|\\*\\*)(${HEADINGS.flat().join('|')})[:：]?(?:\\*\\*)?[:：]?\\s*$`,
  'm',
)

/** What to tell the model; empty when the summary can be used. */
function failureOf(
  text: string,
  { items, sizes, budgetTokens }: Fold,
  place: number,
  { language, isLenient }: { language: NarrativeLanguage; isLenient: boolean },
): string {
  if (!text) return 'empty'
  if (estimateTokensFromText(text) > budgetTokens) return 'size'
  const [before, ...sections] = text.split(HEADING)
  const headings = sections.filter((_, index) => index % 2 === 0)
  const bodies = sections.filter((_, index) => index % 2 === 1)
  const isWhole = !before && bodies.every((body) => body.trim()) && new Set(headings).size === headings.length
  if (!isLenient && !isWhole) return 'structure'
  const facts = deriveCompactionExecutionFacts(items, items[place]!.ordinal - 1)
  const replaced = sizes.slice(0, place).reduce((sum, size) => sum + size, 0)
  // Measured as the model will get it, facts included, against the estimate of all items before
  // the place.
  return estimateTokensFromText(formatSummary({ text, facts }, language)) < replaced ? '' : 'not_reduced'
}

/** What came before, as far as there was a summary, and then what the author has said last. */
function authorsWords({ items, budgetTokens }: Fold, place: number, language: NarrativeLanguage): string {
  const [first] = items
  const earlier = first?.kind === 'summary' ? cutToTokens(first.text, budgetTokens / 2) : ''
  let room = budgetTokens - estimateTokensFromText(earlier) - 20
  const quotes: string[] = []
  // From the latest backwards, so that the oldest words are the ones dropped when room runs out;
  // unshift restores their order.
  for (const item of items.slice(0, place).toReversed()) {
    if (item.kind !== 'text' || item.role !== 'user' || item.origin === 'reference' || !item.text.trim())
      continue
    const quote = `- ${cutToTokens(item.text.trim(), Math.min(room, budgetTokens / 4))}`
    room -= estimateTokensFromText(quote) + 1
    if (room < 0) break
    quotes.unshift(quote)
  }
  const [, decisions] = HEADINGS[language === 'zh-CN' ? 0 : 1]!
  return [earlier, `## ${decisions}`, ...quotes].filter(Boolean).join('\n')
}

class TooLong extends Error {}

async function ask(
  { credential, sessionId, signal }: Summariser,
  system: string,
  record: string,
  budgetTokens: number,
): Promise<string> {
  let text = ''
  try {
    await streamNovelText({
      credential,
      systemPrompts: [system],
      messages: [{ role: 'user', content: record }],
      gatewayContext: { conversationId: sessionId, operationId: `summary:${crypto.randomUUID()}` },
      abortController: { signal },
      onDelta(delta) {
        // With a budget of 1000 it stops past 5064 characters. What has come so far is still
        // returned and judged like any other answer.
        text += delta
        // Whoever rambles is not waited for.
        if (text.length > budgetTokens * 5 + 64) throw new TooLong()
      },
    })
  } catch (error) {
    if (!(error instanceof TooLong)) throw error
  }
  return text
}
