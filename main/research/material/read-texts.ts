import { lettersOf, sourceQuotationOf, WITHHELD_NOTICE } from '../../../shared/research/index.ts'

/** So many letters in a row are copied, no longer chance. With 24, one in six passages on another novel was taken for a copy. */
const COPIED_LETTERS = 40
/** One Chinese, Japanese or Korean character says about as much as two letters. */
const WIDE = /[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]/gu
const LONGEST_QUOTATION = 200

/** Of every text each eighth place is known by the letters behind it, so the shortest copy meets at least one. */
const KNOWN_LETTERS = 12
const STEP = 8

const weightOf = (letters: string): number => letters.length + (letters.match(WIDE)?.length ?? 0)

/**
 * What a conversation has read of books and pages. To look whether a text copies any of it takes as long as that text is,
 * however much was read.
 */
export class ReadTexts {
  readonly #texts: string[] = []
  readonly #seen = new Set<string>()
  readonly #titles = new Set<string>()
  /** By the hash of what stands there: the last such place, and from each place the one before. */
  readonly #latest = new Map<number, number>()
  /** Whether any place has a hash like this: most letters of an answer are done with by that. */
  readonly #isKnown = new Uint8Array(2 ** 19)
  readonly #places: { text: number; at: number; before: number | undefined }[] = []

  /** `titles` may be said in full, however long they are. Answers how many bytes it takes to remember the text. */
  add(text: string, titles: readonly string[] = []): number {
    for (const title of titles) {
      const letters = lettersOf(title)
      if (weightOf(letters) >= COPIED_LETTERS) this.#titles.add(letters)
    }
    const letters = lettersOf(text)
    if (this.#seen.has(letters)) return 0
    this.#seen.add(letters)
    const index = this.#texts.push(letters) - 1
    for (let at = 0; at + KNOWN_LETTERS <= letters.length; at += STEP) {
      const hash = hashAt(letters, at)
      this.#isKnown[(hash >>> 3) & 0x7ffff]! |= 1 << (hash & 7)
      this.#latest.set(hash, this.#places.push({ text: index, at, before: this.#latest.get(hash) }) - 1)
    }
    return 12 * letters.length
  }

  /** The text without the paragraphs that copy what was read; the same text when none does. */
  withoutCopies(text: string): string {
    const pieces = text.split(/(\n(?:[^\S\n]*\n)+)/)
    const starts: number[] = []
    let letters = ''
    for (const [index, piece] of pieces.entries()) {
      starts.push(letters.length)
      // A copy may run on over paragraphs, but not through a quotation that says so.
      if (index % 2 === 0) letters += isQuotation(piece) ? '\0' : lettersOf(piece)
    }
    const copied = new Set<number>()
    for (const [start, end] of this.#copies(letters)) {
      for (const [index, from] of starts.entries()) {
        const to = starts[index + 1] ?? letters.length
        if (index % 2 === 0 && from < end && to > start) copied.add(index)
      }
    }
    if (copied.size === 0) return text
    return pieces
      .map((piece, index) => {
        if (!copied.has(index)) return copied.has(index - 1) && copied.has(index + 1) ? '' : piece
        return copied.has(index - 2) ? '' : WITHHELD_NOTICE
      })
      .join('')
  }

  /** Whether any text in a value copies what was read. */
  areIn(value: unknown): boolean {
    if (typeof value === 'string') return this.withoutCopies(value) !== value
    return typeof value === 'object' && value !== null && Object.values(value).some((one) => this.areIn(one))
  }

  *#copies(letters: string): Generator<[start: number, end: number]> {
    for (let at = 0; at + KNOWN_LETTERS <= letters.length; at++) {
      const copy = this.#copyAt(letters, at)
      if (!copy) continue
      yield copy
      at = Math.max(at, copy[1] - KNOWN_LETTERS)
    }
  }

  #copyAt(letters: string, at: number): [start: number, end: number] | undefined {
    const hash = hashAt(letters, at)
    const mayBeKnown = this.#isKnown[(hash >>> 3) & 0x7ffff]! & (1 << (hash & 7))
    let place = mayBeKnown ? this.#latest.get(hash) : undefined
    while (place !== undefined) {
      const known = this.#places[place]!
      const source = this.#texts[known.text]!
      let start = 0
      while (
        at + start > 0 &&
        known.at + start > 0 &&
        letters[at + start - 1] === source[known.at + start - 1]
      )
        start--
      let end = 0
      while (at + end < letters.length && letters[at + end] === source[known.at + end]) end++
      if (end >= KNOWN_LETTERS && this.#isCopy(letters.slice(at + start, at + end))) {
        return [at + start, at + end]
      }
      place = known.before
    }
    return undefined
  }

  #isCopy(letters: string): boolean {
    if (weightOf(letters) < COPIED_LETTERS) return false
    let rest = letters
    for (const title of this.#titles) rest = title.includes(rest) ? '' : rest.replaceAll(title, '')
    return weightOf(rest) >= COPIED_LETTERS
  }
}

function hashAt(text: string, at: number): number {
  let hash = 0
  for (let place = at; place < at + KNOWN_LETTERS; place++) {
    hash = (Math.imul(hash, 0x01000193) + text.charCodeAt(place)) | 0
  }
  return hash
}

/** A short one that names its source; longer ones are copies all the same. */
function isQuotation(paragraph: string): boolean {
  const lines = paragraph.trim().split('\n')
  if (!lines.every((line, index) => (index === 0 ? /^\s*(?:[-*+]\s+|\d+\.\s+)?>/ : /^\s*>/).test(line))) {
    return false
  }
  const children = lines
    .map((line) => line.replace(/^[^>]*> ?/, ''))
    .join('\n')
    .split(/\n\s*\n/)
    .map((value) => ({ type: 'paragraph', children: [{ type: 'text', value }] }))
  const quotation = sourceQuotationOf({ type: 'blockquote', children })
  return quotation !== undefined && quotation.text.length <= LONGEST_QUOTATION
}
