/** So much two paragraphs must have in common to be one that was changed. */
const LEAST_LIKENESS = 0.3
const MAX_COMPARISONS = 100 * 100

type ParagraphPair = [before: string | undefined, after: string | undefined]

/**
 * Finds which of the new paragraphs came from which of the old ones, keeping the order of both. By their places alone
 * one new paragraph on top would make every later one look rewritten. Pauses often, because many take long.
 */
export function* pairParagraphs(
  before: readonly string[],
  after: readonly string[],
): Generator<void, ParagraphPair[]> {
  const pairs: ParagraphPair[] = []
  let [from, to] = [0, 0]
  const skipTo = (end: number, endAfter: number) => {
    for (; from < end; from++) pairs.push([before[from], undefined])
    for (; to < endAfter; to++) pairs.push([undefined, after[to]])
  }
  for (const [old, now] of yield* findAlike(before, after)) {
    skipTo(old, now)
    pairs.push([before[from++], after[to++]])
  }
  skipTo(before.length, after.length)
  return pairs
}

/** The pairs of positions, both rising, whose likenesses add up to the most. */
function* findAlike(
  before: readonly string[],
  after: readonly string[],
): Generator<void, [number, number][]> {
  const [rows, columns] = [before.length, after.length]
  // In the place of one paragraph stands one: that is the same place, whatever it says now.
  if (rows === 1 && columns === 1) return [[0, 0]]
  if (rows * columns > MAX_COMPARISONS) return []
  const alike = yield* likenesses(before, after)
  const best = new Float64Array((rows + 1) * (columns + 1))
  const bestAt = (row: number, column: number) => best[row * (columns + 1) + column]!
  for (let row = rows - 1; row >= 0; row--) {
    for (let column = columns - 1; column >= 0; column--) {
      const likeness = alike[row * columns + column]!
      best[row * (columns + 1) + column] = Math.max(
        likeness < LEAST_LIKENESS ? 0 : likeness + bestAt(row + 1, column + 1),
        bestAt(row + 1, column),
        bestAt(row, column + 1),
      )
    }
  }
  const found: [number, number][] = []
  for (let [row, column] = [0, 0]; row < rows && column < columns;) {
    const likeness = alike[row * columns + column]!
    const total = bestAt(row, column)
    if (likeness >= LEAST_LIKENESS && total === likeness + bestAt(row + 1, column + 1)) {
      found.push([row++, column++])
    } else if (total === bestAt(row + 1, column)) row++
    else column++
  }
  return found
}

/**
 * How alike each old paragraph is to each new one, from 0 to 1: by the pairs that both have. Any two paragraphs of an alphabet
 * share many pairs of letters, so there pairs of words are compared.
 */
function* likenesses(before: readonly string[], after: readonly string[]): Generator<void, Float64Array> {
  const pairsOf = [...before, ...after].some((text) => HAS_NO_SPACED_WORDS.test(text))
    ? characterPairs
    : wordPairs
  const sizes: number[] = []
  const holders = new Map<number | string, number[]>()
  for (const [row, paragraph] of before.entries()) {
    yield
    const pairs = pairsOf(paragraph)
    sizes.push(pairs.length)
    for (const pair of pairs) {
      const known = holders.get(pair)
      if (known) known.push(row)
      else holders.set(pair, [row])
    }
  }
  const alike = new Float64Array(before.length * after.length)
  for (const [column, paragraph] of after.entries()) {
    yield
    const pairs = pairsOf(paragraph)
    for (const pair of pairs) {
      for (const row of holders.get(pair) ?? []) alike[row * after.length + column]! += 2
    }
    for (const [row, size] of sizes.entries()) {
      alike[row * after.length + column]! /= Math.max(pairs.length + size, 1)
    }
  }
  return alike
}

const MAX_REPEATS = 64

/** Chinese and Japanese have none, Thai and its neighbours neither; Korean ones change with their endings. */
const HAS_NO_SPACED_WORDS =
  /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}\p{sc=Thai}\p{sc=Lao}\p{sc=Khmer}\p{sc=Myanmar}]/u

/** Every two characters that stand side by side. Each repetition is one of its own, so that it counts once. */
function characterPairs(text: string): number[] {
  if (text.length === 1) return [text.charCodeAt(0)]
  const repeats = new Map<number, number>()
  return Array.from({ length: text.length - 1 }, (_, at) => {
    const pair = text.charCodeAt(at) * 0x1_0000 + text.charCodeAt(at + 1)
    const repeat = repeats.get(pair) ?? 0
    repeats.set(pair, repeat + 1)
    return pair * MAX_REPEATS + Math.min(repeat, MAX_REPEATS - 1)
  })
}

/** Every two words, in the same way. */
function wordPairs(text: string): string[] {
  const words = text.toLowerCase().match(/[\p{L}\p{M}\p{N}]+/gu) ?? []
  if (words.length < 2) return words
  const repeats = new Map<string, number>()
  return words.slice(1).map((word, at) => {
    const pair = `${words[at]} ${word}`
    const repeat = repeats.get(pair) ?? 0
    repeats.set(pair, repeat + 1)
    return `${pair} ${repeat}`
  })
}
