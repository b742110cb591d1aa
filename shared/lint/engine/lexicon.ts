/*
 * Finds the words of a lexicon rule in a text and turns them into violations, one for each word of
 * a paragraph or a single one for a whole chapter. Both ways pass through `collectHits`, which
 * searches a text of unified spelling, drops what is muted and maps the positions back to the text
 * as given. Prepared rules and muted sets are cached by object identity, so a rule or a
 * suppression snapshot must be replaced, not changed in place, for a change to take effect.
 */
import { comparableText, isWholeWord, placesInGiven, unifySpelling } from '../../text/index.ts'
import { buildAhoCorasick, type LexiconAutomaton, searchAhoCorasick } from './automaton.ts'
import { onlyMeet } from './chinese.ts'
import { resolveThresholds } from './thresholds.ts'
import type { LexiconGroup, LexiconRule, LintConfig, LintViolation, SuppressionSnapshot } from './types.ts'

interface CompiledLexicon {
  automaton: LexiconAutomaton
  /**
   * Runs parallel to the automaton's terms: if the first group has two terms, index 2 is the first
   * term of the second group.
   */
  groupByTerm: LexiconGroup[]
}

interface LexiconHit {
  group: LexiconGroup
  start: number
  end: number
}

const COMPILED = new WeakMap<LexiconRule, CompiledLexicon>()

function compile(rule: LexiconRule): CompiledLexicon {
  let compiled = COMPILED.get(rule)
  if (!compiled) {
    // Terms and text must go through the same unification, or a straight apostrophe would miss a
    // curly one.
    const terms = rule.groups.flatMap((group) => group.terms.map((term) => unifySpelling(term)))
    const groupByTerm = rule.groups.flatMap((group) => group.terms.map(() => group))
    compiled = { automaton: buildAhoCorasick(terms), groupByTerm }
    COMPILED.set(rule, compiled)
  }
  return compiled
}

/**
 * The one form of a term that is muted, however it stands in the text. Stored keys end with it, behind their last "|", so
 * that it has none itself.
 */
export const normalizeSuppressedTerm = (term: string): string =>
  comparableText(term).trim().replaceAll(/\s+/g, ' ').replaceAll('|', '｜')

const MUTED = new WeakMap<SuppressionSnapshot, ReadonlySet<string>>()

/** Muted categories, and muted terms under theirs. */
function mutedBy(suppressions: SuppressionSnapshot): ReadonlySet<string> {
  const muted =
    MUTED.get(suppressions) ??
    new Set([
      ...suppressions.categories,
      ...suppressions.terms.map(({ category, term }) => `${category}|${normalizeSuppressedTerm(term)}`),
    ])
  MUTED.set(suppressions, muted)
  return muted
}

/** The words of a rule that stand in a text, without those that the author has muted. */
function collectHits(rule: LexiconRule, text: string, { suppressions }: LintConfig): LexiconHit[] {
  const { automaton, groupByTerm } = compile(rule)
  const unified = unifySpelling(text)
  const matches = searchAhoCorasick(
    automaton,
    unified,
    (start, end) => isWholeWord(unified, start, end) && !(rule.areWords && onlyMeet(unified, start, end)),
  )
  // Most of the remaining work is needed only where something was found.
  if (matches.length === 0) return []
  const placeInGiven = placesInGiven(text)
  const muted = mutedBy(suppressions)
  // Muting comes after the search has settled overlaps, so a muted longer term still hides a
  // shorter one inside it.
  return matches.flatMap(({ termIndex, start, end }) => {
    const group = groupByTerm[termIndex]!
    const term = normalizeSuppressedTerm(automaton.terms[termIndex]!)
    if (muted.has(group.category) || muted.has(`${group.category}|${term}`)) return []
    return { group, start: placeInGiven(start), end: placeInGiven(end) }
  })
}

export function runLexiconOnParagraph(rule: LexiconRule, text: string, config: LintConfig): LintViolation[] {
  const hits = collectHits(rule, text, config)
  const { clusterMinHits = 0 } = rule.mode === 'cluster' ? resolveThresholds(rule, config) : {}
  // One word alone is never a cluster, even under a lower threshold, and a threshold of `Infinity`
  // turns the paragraph report off.
  if (rule.mode === 'cluster' && hits.length < Math.max(2, clusterMinHits)) return []
  return hits.map(({ group, start, end }) => ({
    ruleId: rule.id,
    category: group.category,
    severity: rule.severity,
    start,
    end,
    excerpt: text.slice(start, end),
    messageKey: group.messageKey,
  }))
}

/** Whether a whole chapter is full of such words. */
export function runLexiconOnChapter(rule: LexiconRule, text: string, config: LintConfig): LintViolation[] {
  const { densityMinChars = 0, densityMinHits = 0 } = rule.gates
  if (rule.mode !== 'cluster' || text.length < densityMinChars) return []
  const hits = collectHits(rule, text, config)
  // A rule without a density threshold can't be reached by any count. With a threshold of 2, a
  // chapter of 3000 characters needs 6 hits.
  const { densityPerThousand = Infinity } = resolveThresholds(rule, config)
  const isDense = (hits.length / text.length) * 1000 >= densityPerThousand
  // At least two hits are certain before `dominantGroup` runs, so it has counts to compare.
  const group = hits.length >= Math.max(2, densityMinHits) && isDense ? dominantGroup(hits) : undefined
  if (!group?.densityMessageKey) return []
  const { category, densityMessageKey: messageKey } = group
  const { id: ruleId, severity } = rule
  return [{ ruleId, category, severity, start: 0, end: text.length, excerpt: '', messageKey }]
}

/** The one with most hits; of equals the one that the text has first. */
function dominantGroup(hits: readonly LexiconHit[]): LexiconGroup | undefined {
  // A `Map` keeps the order of insertion, which decides ties: hits in groups A, B, B, A give two
  // each, and A is found first.
  const counts = new Map<LexiconGroup, number>()
  for (const { group } of hits) counts.set(group, (counts.get(group) ?? 0) + 1)
  const most = Math.max(...counts.values())
  return [...counts].find(([, count]) => count === most)?.[0]
}
