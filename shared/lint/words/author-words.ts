import { CUSTOM_BANNED_WORD_LENGTH, CUSTOM_BANNED_WORDS_MAX } from '../../preferences/index.ts'
import type { LexiconRule } from '../engine/types.ts'

/** Of words that differ in blanks or capitals alone the first one stays. */
export function normalizeCustomBannedWords(words: readonly unknown[]): string[] {
  const kept = new Map<string, string>()
  for (const given of words) {
    if (typeof given !== 'string') continue
    const word = given.normalize('NFC').trim().replaceAll(/\s+/g, ' ')
    if (word === '' || word.length > CUSTOM_BANNED_WORD_LENGTH) continue
    if (!kept.has(word.toLowerCase())) kept.set(word.toLowerCase(), word)
    if (kept.size === CUSTOM_BANNED_WORDS_MAX) break
  }
  return [...kept.values()]
}

const LISTS = {
  /** Words that must not stand in the prose. */
  'compliance.banned': { severity: 'danger', messageKey: 'textLint.custom.term' },
  /** Words that their author would rather do without. */
  'phrasing.avoid': { severity: 'info', messageKey: 'textLint.avoid.term' },
} as const

/** The rule of one of the author's lists; none for an empty one. */
export function authorWords(category: keyof typeof LISTS, words: readonly string[]): LexiconRule | undefined {
  if (words.length === 0) return undefined
  const { severity, messageKey } = LISTS[category]
  // Where a sentence begins with it, a word has a capital.
  const terms = [...new Set(words.flatMap((word) => [word, word.charAt(0).toUpperCase() + word.slice(1)]))]
  return {
    kind: 'lexicon',
    id: `author.${category}`,
    tier: 'low',
    severity,
    mode: 'each',
    groups: [{ id: category, category, messageKey, terms }],
    thresholds: {},
    gates: {},
  }
}
