/*
 * Finds hints in the shape of a paragraph's sentences. `runStructureRule` picks a detector by the
 * rule's `detector` name and hands it the paragraph, the rule's gates and the thresholds as
 * sensitivity and genre have moved them. Detectors return bare ranges, which are then dressed with
 * the rule's id, severity and message. A missing run or modifier threshold counts as Infinity, so
 * that check stays silent, while missing gates have working defaults.
 */
import type { TextSpan } from '../../text/index.ts'
import { buildAhoCorasick, searchAhoCorasick } from './automaton.ts'
import {
  CIRCLED_ENUMERATION_PATTERN,
  CONNECTIVES_BY_LENGTH,
  countAdverbials,
  ENUMERATION_PATTERN,
  isSentimentalClosingSentence,
  MODIFIERS,
  SEPARATORS,
} from './chinese.ts'
import { buildExcerpt, type QuoteSpan } from './quotes.ts'
import { resolveThresholds } from './thresholds.ts'
import type { LintConfig, LintViolation, StructureRule } from './types.ts'

/** One paragraph, taken apart for those who look at its sentences. */
export interface LintContext {
  text: string
  isChapterEnd: boolean
  /**
   * Their `start` and `end` count from the beginning of `text`, as excerpts are cut from it by the
   * same numbers.
   */
  sentences: readonly TextSpan[]
  quotes: readonly QuoteSpan[]
}

/**
 * `end` is exclusive.
 */
interface Range {
  start: number
  end: number
}

type Detector = (
  context: LintContext,
  gates: StructureRule['gates'],
  thresholds: StructureRule['thresholds'],
) => Range[]

/** What a rule has to say about the shape of a paragraph's sentences. */
export function runStructureRule(
  rule: StructureRule,
  context: LintContext,
  config: LintConfig,
): LintViolation[] {
  const { id: ruleId, category, severity, messageKey, gates } = rule
  const ranges = DETECTORS[rule.detector](context, gates, resolveThresholds(rule, config))
  // Only `start` and `end` are taken over, since some detectors return whole sentences, which
  // carry their text as well.
  return ranges.map(({ start, end }) => ({
    ruleId,
    category,
    severity,
    start,
    end,
    excerpt: buildExcerpt(context.text, start, end),
    messageKey,
  }))
}

/** "首先，" and "1." explain where a story would show. Whoever speaks may do so. */
const detectExpository: Detector = ({ sentences, quotes }) =>
  sentences.flatMap((sentence) => {
    const skipped = leadOffset(sentence.text)
    const head = sentence.text.slice(skipped)
    const start = sentence.start + skipped
    // Judged at the first word, behind any opening marks. A word that starts right at a quote's
    // `end` is already narration.
    if (quotes.some((quote) => start >= quote.start && start < quote.end)) return []
    // The first match in the list wins, and a separator must follow at once. The separator itself
    // stays outside the marked range.
    const connective = CONNECTIVES_BY_LENGTH.find(
      (word) => head.startsWith(word) && SEPARATORS.has(head.charAt(word.length)),
    )
    const marker =
      connective ?? (ENUMERATION_PATTERN.exec(head) ?? CIRCLED_ENUMERATION_PATTERN.exec(head))?.[0].trimEnd()
    return marker ? { start, end: start + marker.length } : []
  })

/** Sentences in a row that begin alike, or are all of one length. */
const detectHeadRepetition: Detector = (
  { sentences },
  { headRepeatMinChars = 2, equalLengthMinChars = 4, equalLengthMaxChars = 12 },
  { headRepeatMinRun = Infinity, equalLengthMinRun = Infinity },
) => {
  // `to` is exclusive here, so the last sentence of the run is `to - 1`.
  const rangeOf = (from: number, to: number) => ({
    start: sentences[from]!.start,
    end: sentences[to - 1]!.end,
  })
  const ranges: Range[] = []
  const covered = new Set<number>()
  const heads = sentences.map(({ text }) => sentenceHead(text))
  for (let from = 0; from < heads.length;) {
    // Shrinks to what the whole run shares: "abcd", "abce" and "abxy" leave "abc", then "ab",
    // which still meets a minimum of 2.
    let prefix = heads[from]!
    let to = from + 1
    for (; to < heads.length; to++) {
      const shared = commonPrefix(prefix, heads[to]!)
      if (shared.length < headRepeatMinChars) break
      prefix = shared
    }
    // The prefix is measured again because a lone sentence never passed the test in the loop, and
    // its head may be empty.
    if (prefix.length >= headRepeatMinChars && to - from >= headRepeatMinRun) {
      ranges.push(rangeOf(from, to))
      for (let index = from; index < to; index++) covered.add(index)
      from = to
    } else {
      from++
    }
  }
  const lengths = sentences.map(({ text }) => coreLength(text))
  for (let from = 0, to = 0; from < lengths.length; from = to) {
    const length = lengths[from]!
    // Takes at least the sentence at `from`, so the outer loop moves on, and stops at the end,
    // where `undefined` equals no length.
    while (lengths[to] === length) to++
    const isUsual = length >= equalLengthMinChars && length <= equalLengthMaxChars
    // One sentence already told of for its head silences the whole run of equal lengths.
    const isTold = Array.from({ length: to - from }, (_, index) => covered.has(from + index)).includes(true)
    if (isUsual && to - from >= equalLengthMinRun && !isTold) ranges.push(rangeOf(from, to))
  }
  return ranges
}

/**
 * Built once on loading. Its hits and the adverbials are added up before they meet
 * `modifierMinCount`.
 */
const ADJECTIVE_AUTOMATON = buildAhoCorasick(MODIFIERS)

/** Sentences that carry more modifiers than a reader can see at once. */
const detectAdjectiveStack: Detector = ({ sentences }, _gates, { modifierMinCount = Infinity }) =>
  sentences.filter(
    ({ text }) =>
      countAdverbials(text) + searchAhoCorasick(ADJECTIVE_AUTOMATON, text).length >= modifierMinCount,
  )

/** A chapter that ends by saying what it should have made the reader feel. */
const detectSentimentalEnding: Detector = ({ isChapterEnd, sentences }, { endingTailSentences = 3 }) =>
  isChapterEnd
    ? sentences.slice(-endingTailSentences).filter(({ text }) => isSentimentalClosingSentence(text))
    : []

/**
 * Read only when a rule runs, so it may stand below its first use.
 */
const DETECTORS: Record<StructureRule['detector'], Detector> = {
  expository: detectExpository,
  'sentence-head-repetition': detectHeadRepetition,
  'adjective-stack': detectAdjectiveStack,
  'sentimental-ending': detectSentimentalEnding,
}

/** Marks before the first word of a sentence. */
const leadOffset = (text: string): number => /^[\s“”‘’"'「」『』（(《—…]*/.exec(text)?.[0].length ?? 0

const HEAD_CHARACTERS = 6

/**
 * Ends at the first blank or mark, so "Suddenly, he" gives "Sudden". A sentence without letters or
 * digits gives an empty head.
 */
const sentenceHead = (text: string): string =>
  /^[\p{L}\p{N}]*/u.exec(text.slice(leadOffset(text)))?.[0].slice(0, HEAD_CHARACTERS) ?? ''

function commonPrefix(one: string, other: string): string {
  let length = 0
  while (length < one.length && one[length] === other[length]) length++
  return one.slice(0, length)
}

/** How long a sentence is without its marks. */
const coreLength = (text: string): number => text.replaceAll(/[^\p{L}\p{N}]/gu, '').length
