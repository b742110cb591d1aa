/** The passage that is most like one that could not be found. */
export interface AnchorCandidate {
  text: string
  offset: number
  /** From 0 to 1. */
  similarity: number
}

const MAX_LENGTH = 300
const SURROUNDINGS = 30

/**
 * Compares pairs of neighbouring characters: those that a passage shares with the one that is wanted, by the different
 * pairs of both. They are counted while the window moves, so a long document is read once.
 */
export function closestAnchor(text: string, anchor: string): AnchorCandidate {
  const wanted = anchor.slice(0, MAX_LENGTH)
  const wantedPairs = new Set(
    Array.from({ length: Math.max(0, wanted.length - 1) }, (_, at) => pair(wanted, at)),
  )
  const windowLength = Math.min(MAX_LENGTH, wanted.length + SURROUNDINGS)
  const step = Math.max(1, Math.floor(wanted.length / 4))
  const counts = new Map<number, number>()
  let shared = 0
  let [from, to] = [0, 0]
  let best: AnchorCandidate = { text: text.slice(0, MAX_LENGTH), offset: 0, similarity: 0 }
  for (let offset = 0; offset < text.length; offset += step) {
    const end = Math.min(text.length, offset + windowLength)
    for (; to < end - 1; to++) {
      const entering = pair(text, to)
      const count = counts.get(entering) ?? 0
      if (!count && wantedPairs.has(entering)) shared++
      counts.set(entering, count + 1)
    }
    for (; from < Math.min(offset, to); from++) {
      const leaving = pair(text, from)
      const count = counts.get(leaving)!
      if (count > 1) counts.set(leaving, count - 1)
      else {
        counts.delete(leaving)
        if (wantedPairs.has(leaving)) shared--
      }
    }
    const similarity = (2 * shared) / Math.max(1, wantedPairs.size + counts.size)
    if (similarity > best.similarity) best = { text: text.slice(offset, end), offset, similarity }
  }
  return best
}

const pair = (text: string, at: number): number => text.charCodeAt(at) * 0x10000 + text.charCodeAt(at + 1)
