import { CUSTOM_BANNED_WORD_LENGTH, CUSTOM_BANNED_WORDS_MAX } from '../../preferences/index.ts'
import type { LexiconRule } from '../engine/types.ts'

/** How a word is found: as it is written and, where a sentence begins with it, with a capital. */
const formsOf = (word: string) => [word, word.charAt(0).toUpperCase() + word.slice(1)]

export const normalizeAuthorWord = (word: string): string =>
  word.normalize('NFC').trim().replaceAll(/\s+/g, ' ')

/** Whether what is marked for one word holds the other. */
export const coversWord = (listed: string, word: string): boolean => formsOf(listed).includes(word)

/** Lists a word unless another one finds it already. It takes the place of those that it finds itself, as "damn" does with "Damn". */
export function withAuthorWord(words: readonly string[], word: string): string[] {
  if (words.some((listed) => coversWord(listed, word))) return [...words]
  return [...words.filter((listed) => !coversWord(word, listed)), word]
}

export function normalizeCustomBannedWords(given: readonly unknown[]): string[] {
  let words: string[] = []
  for (const one of given) {
    const word = typeof one === 'string' ? normalizeAuthorWord(one) : ''
    if (word === '' || word.length > CUSTOM_BANNED_WORD_LENGTH) continue
    words = withAuthorWord(words, word)
    if (words.length === CUSTOM_BANNED_WORDS_MAX) break
  }
  return words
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
  const terms = [...new Set(words.flatMap(formsOf))]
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
