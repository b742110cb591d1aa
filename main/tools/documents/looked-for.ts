import { AnchorText } from './edits/anchors.ts'
import type { Passage } from './edits/edits.ts'

/** Finds where something stands in a text. */
export type LookedFor = (text: string) => Iterable<Passage>

/** One reading of all that readers take for the same: capitals, accents, the shape and width of signs, line breaks. */
export const readAlike = (text: string): string => alikeIn(text).alike.trim()

function alikeIn(text: string) {
  const source = new AnchorText(text)
  const { text: alike, starts, ends } = source.at('punctuation')
  const placeOf = (at: number, length: number): Passage => ({
    start: source.placeOf(starts[at]!),
    end: source.placeOf(ends[at + length - 1]!),
  })
  // Of this letter alone the small one is longer.
  return { alike: alike.replaceAll('İ', 'I').toLowerCase(), placeOf }
}

/** What `alikeIn` would make a letter of, or join letters by. */
const IS_UNUSUAL = /[\uff10-\uff19\uff21-\uff3a\uff41-\uff5aİ\u00ad\u200b\u2060]/

/** Tells quickly of most texts that they lack the words. */
function mayHave(words: readonly string[]): (text: string) => boolean {
  const parts = words.flatMap((word) => word.match(/[\p{L}\p{N}]+/gu) ?? [])
  return (text) => {
    const plain = text.normalize('NFC').toLowerCase()
    return parts.every((part) => plain.includes(part)) || IS_UNUSUAL.test(text)
  }
}

export function lookForPhrase(query: string): LookedFor {
  const wanted = readAlike(query)
  const isPossible = mayHave([wanted])
  return function* (text) {
    if (!isPossible(text)) return
    const { alike, placeOf } = alikeIn(text)
    for (let at = alike.indexOf(wanted); wanted && at >= 0; at = alike.indexOf(wanted, at + wanted.length))
      yield placeOf(at, wanted.length)
  }
}

/** The paragraphs in which all words of a query stand, in any order. Undefined for a single word. */
export function lookForWords(query: string): LookedFor | undefined {
  const words = [...new Set(readAlike(query).split(/[^\p{L}\p{M}\p{N}]+/u))].filter(Boolean)
  if (words.length < 2) return undefined
  const isPossible = mayHave(words)
  return function* (text) {
    if (!isPossible(text)) return
    const whole = readAlike(text)
    if (!words.every((word) => whole.includes(word))) return
    let from = 0
    for (const line of text.split('\n')) {
      const { alike, placeOf } = alikeIn(line)
      const places = words.map((word) => alike.indexOf(word))
      if (places.every((place) => place >= 0)) {
        const found = words.map((word, index) => placeOf(places[index]!, word.length))
        const start = Math.min(...found.map((place) => place.start))
        yield { start: from + start, end: from + Math.max(...found.map(({ end }) => end)) }
      }
      from += line.length + 1
    }
  }
}

export const isIn = (lookedFor: LookedFor, text: string): boolean => {
  for (const _place of lookedFor(text)) return true
  return false
}
