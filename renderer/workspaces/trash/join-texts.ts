import { diffArrays } from 'diff'
import { pairParagraphs } from '../../shell/index.ts'

interface JoinedText {
  text: string
  /** Every paragraph stands there once: nobody has to look before it is used. */
  isPlain: boolean
}

/**
 * Both texts in one. What only one of them has comes in at its place; where they differ, both stand there, one after the
 * other.
 */
export function joinTexts(mine: string, theirs: string): JoinedText {
  const lines: string[] = []
  let isPlain = true
  // Where blank lines part the paragraphs, two on neighbouring lines would read as one.
  const isSpaced = [mine, theirs].every((text) => text.includes('\n\n'))
  const blocks = diffArrays(mine.split('\n'), theirs.split('\n'))
  for (let at = 0; at < blocks.length; at++) {
    const { value, removed } = blocks[at]!
    const next = blocks[at + 1]
    if (!removed || !next?.added) {
      lines.push(...value)
      continue
    }
    for (const pair of pairedParagraphs(value, next.value)) {
      const [own, other] = pair.filter((line) => line !== undefined)
      lines.push(own!)
      if (other === undefined) continue
      isPlain = false
      if (isSpaced) lines.push('')
      lines.push(other)
    }
    at++
  }
  return { text: lines.join('\n'), isPlain: isPlain && !hasDoubled(lines, mine, theirs) }
}

function pairedParagraphs(mine: readonly string[], theirs: readonly string[]) {
  const pairing = pairParagraphs(mine, theirs)
  for (;;) {
    const step = pairing.next()
    if (step.done) return step.value
  }
}

/** A paragraph that one of them has moved stands in both places. */
function hasDoubled(lines: readonly string[], ...texts: readonly string[]): boolean {
  const most = countLines(lines)
  const known = texts.map((text) => countLines(text.split('\n')))
  return [...most].some(([line, count]) => known.every((counts) => (counts.get(line) ?? 0) < count))
}

function countLines(lines: readonly string[]): Map<string, number> {
  const counts = new Map<string, number>()
  for (const line of lines) if (line.trim() !== '') counts.set(line, (counts.get(line) ?? 0) + 1)
  return counts
}
