/** So much two paragraphs must have in common to be one that was changed. */
const LEAST_LIKENESS = 0.3
const MAX_COMPARISONS = 100 * 100

export type ParagraphPair = [before: string | undefined, after: string | undefined]

/**
 * Finds which of the new paragraphs came from which of the old ones, keeping the order of both. By their places alone
 * one new paragraph on top would make every later one look rewritten.
 */
export function pairParagraphs(before: readonly string[], after: readonly string[]): ParagraphPair[] {
  const pairs: ParagraphPair[] = []
  let [from, to] = [0, 0]
  const skipTo = (end: number, endAfter: number) => {
    for (; from < end; from++) pairs.push([before[from], undefined])
    for (; to < endAfter; to++) pairs.push([undefined, after[to]])
  }
  for (const [old, now] of findAlike(before, after)) {
    skipTo(old, now)
    pairs.push([before[from++], after[to++]])
  }
  skipTo(before.length, after.length)
  return pairs
}

/** The pairs of positions, both rising, whose likenesses add up to the most. */
function findAlike(before: readonly string[], after: readonly string[]): [number, number][] {
  const [rows, columns] = [before.length, after.length]
  if (rows * columns > MAX_COMPARISONS) return []
  const old = before.map(characterPairs)
  const now = after.map(characterPairs)
  const alike = new Float64Array(rows * columns)
  const best = new Float64Array((rows + 1) * (columns + 1))
  const bestAt = (row: number, column: number) => best[row * (columns + 1) + column]!
  for (let row = rows - 1; row >= 0; row--) {
    for (let column = columns - 1; column >= 0; column--) {
      const likeness = likenessOf(old[row]!, now[column]!)
      alike[row * columns + column] = likeness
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

/** Every two characters that stand side by side, as sorted numbers. */
function characterPairs(text: string): Uint32Array {
  const pairs = new Uint32Array(Math.max(text.length - 1, 1))
  // A single character counts as a pair of its own.
  if (text.length === 1) pairs[0] = text.charCodeAt(0)
  for (let at = 0; at + 1 < text.length; at++) {
    pairs[at] = text.charCodeAt(at) * 0x1_0000 + text.charCodeAt(at + 1)
  }
  return pairs.sort()
}

function likenessOf(one: Uint32Array, other: Uint32Array): number {
  const [shorter, longer] = one.length < other.length ? [one, other] : [other, one]
  // Even if all of it were shared.
  if (2 * shorter.length < LEAST_LIKENESS * (one.length + other.length)) return 0
  let shared = 0
  for (let at = 0, atLonger = 0; at < shorter.length && atLonger < longer.length;) {
    const difference = shorter[at]! - longer[atLonger]!
    if (difference === 0) shared++
    if (difference <= 0) at++
    if (difference >= 0) atLonger++
  }
  return (2 * shared) / (one.length + other.length)
}
