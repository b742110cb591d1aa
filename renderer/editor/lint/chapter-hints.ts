import {
  type LintLine,
  type LintRequest,
  type LintResponse,
  type LintViolation,
  toParagraphInputs,
} from '../../../shared/lint/index.ts'
import type { LintOccurrence } from '../../shell/index.ts'

/** A line of the chapter as the painter has it. */
interface Line {
  index: number
  text: string
}

interface HintedLine {
  text: string
  hints: readonly LintViolation[]
}

/** What is said about a whole chapter stands at its first words. */
const ANCHOR_CHARACTERS = 12

/** What is found in a line depends on nothing else, so that the answer holds wherever the line stands by then. */
const keyOf = ({ text, isChapterEnd }: { text: string; isChapterEnd: boolean }) =>
  (isChapterEnd ? 'end:' : 'line:') + text

/** Such a hint outlasts a change of single words, and one about the words themselves does not. */
const isAboutSentences = ({ category }: LintViolation): boolean =>
  ['phrasing.repetition', 'phrasing.modifiers', 'phrasing.ending'].includes(category)

/**
 * Knows the hints of one chapter, and asks for those of lines that it doesn't know. Until there is an answer, the hints from
 * before stay at their words, so that none blinks while somebody types or changes what is checked.
 */
export function createChapterHints(ask: (request: LintRequest) => void) {
  let identity: string | undefined
  let lines: LintLine[] = []
  let found = new Map<string, readonly LintViolation[]>()
  const asked = new Set<string>()
  /** The lines as they were when all of them were known last, by their number. */
  let settled = new Map<number, HintedLine>()
  let aboutChapter: readonly LintViolation[] = []
  /** What is not answered yet. */
  let chapterRequest: LintRequest | undefined
  let sequence = 0

  const nextId = (kind: string) => `${kind}${++sequence}`

  const askForMissing = () => {
    if (identity === undefined) return
    const missing = new Map<string, LintLine>()
    for (const line of lines) {
      const key = keyOf(line)
      if (!found.has(key) && !asked.has(key)) missing.set(key, line)
    }
    for (const key of missing.keys()) asked.add(key)
    const paragraphs = Array.from(missing, ([key, { text, isChapterEnd }]) => ({ key, text, isChapterEnd }))
    if (paragraphs.length > 0) ask({ kind: 'paragraphs', requestId: nextId('p'), identity, paragraphs })
  }

  const settle = () => {
    const known = lines.map((line) => found.get(keyOf(line)))
    if (known.includes(undefined)) return
    found = new Map(lines.map((line, index) => [keyOf(line), known[index]!]))
    settled = new Map(
      lines.flatMap(({ key, text }, index) => {
        const hints = known[index]!
        return hints.length > 0 ? [[Number(key), { text, hints }]] : []
      }),
    )
  }

  const hintsOfLine = ({ index, text }: Line): readonly LintViolation[] => {
    const isChapterEnd = index === Number(lines.at(-1)?.key)
    return found.get(keyOf({ text, isChapterEnd })) ?? carryOver(text, [index, index - 1, index + 1])
  }

  /** A line that was typed in, parted or joined keeps the hints at the words that it still has. */
  const carryOver = (text: string, near: number[]): LintViolation[] => {
    const carried = new Map<string, LintViolation>()
    for (const before of near.flatMap((index) => settled.get(index) ?? [])) {
      const [head, tail] = countShared(before.text, text)
      const moved = text.length - before.text.length
      const tailStart = before.text.length - tail
      const isOneChange = head + tail >= Math.min(before.text.length, text.length)
      const movesOf = (hint: LintViolation): [start: number, end: number] | undefined => {
        if (hint.end <= head) return [0, 0]
        if (hint.start >= tailStart) return [moved, moved]
        const isAround = hint.start < Math.min(head, hint.end + moved) && hint.end > tailStart
        return isAround && isOneChange && isAboutSentences(hint) ? [0, moved] : undefined
      }
      for (const hint of before.hints) {
        const moves = movesOf(hint)
        if (!moves) continue
        const [start, end] = [hint.start + moves[0], hint.end + moves[1]]
        carried.set(`${hint.ruleId} ${start}`, { ...hint, start, end })
      }
    }
    return [...carried.values()]
  }

  const hintsAtStart = ({ index, text }: Line): LintViolation[] => {
    if (index !== Number(lines[0]?.key)) return []
    const start = text.length - text.trimStart().length
    const end = Math.min(text.trimEnd().length, start + ANCHOR_CHARACTERS)
    return end > start ? aboutChapter.map((hint) => ({ ...hint, start, end })) : []
  }

  const hintsIn = (line: Line): readonly LintViolation[] => {
    const atStart = hintsAtStart(line)
    const hints = hintsOfLine(line)
    return atStart.length > 0 ? [...hints, ...atStart] : hints
  }

  return {
    hintsIn,
    /** Answers of another configuration count no more, but what they said stays until there are new ones. */
    setIdentity(next: string) {
      identity = next
      found = new Map()
      asked.clear()
      chapterRequest = undefined
      askForMissing()
    },
    checkLines(prose: string) {
      lines = toParagraphInputs(prose)
      askForMissing()
      settle()
    },
    checkChapter(prose: string) {
      if (identity === undefined) return
      chapterRequest = { kind: 'chapter', requestId: nextId('c'), identity, text: prose }
      ask(chapterRequest)
    },
    /** From now on nobody checks the chapter as a whole, and what was said about it would never change. */
    forgetChapter() {
      aboutChapter = []
      chapterRequest = undefined
    },
    /** False for what nobody waits for any more. */
    receive(response: LintResponse): boolean {
      if (response.identity !== identity) return false
      if (response.kind === 'chapter') {
        if (response.requestId !== chapterRequest?.requestId) return false
        chapterRequest = undefined
        aboutChapter = response.violations
        return true
      }
      for (const { key, violations } of response.results) {
        asked.delete(key)
        found.set(key, violations)
      }
      settle()
      return true
    },
    /** Whoever should have answered is gone. */
    askAgain() {
      asked.clear()
      askForMissing()
      if (chapterRequest) ask(chapterRequest)
    },
    /** All hints of the chapter, each with the line in which it stands. */
    list(): (LintOccurrence & { line: number; start: number; end: number })[] {
      const counts = new Map<string, number>()
      return lines.flatMap(({ key, text }) =>
        hintsIn({ index: Number(key), text }).map(({ ruleId, category, start, end }) => {
          const quote = text.slice(start, end)
          const name = `${ruleId}|${quote}`
          const before = counts.get(name) ?? 0
          counts.set(name, before + 1)
          return { id: `${name}|${before}`, category, quote, line: Number(key), start, end }
        }),
      )
    },
  }
}

/** How many units two texts share at their beginning, and how many at their end. */
function countShared(one: string, other: string): [head: number, tail: number] {
  const most = Math.min(one.length, other.length)
  const moved = other.length - one.length
  let [head, tail] = [0, 0]
  while (head < most && one.charCodeAt(head) === other.charCodeAt(head)) head++
  for (let at = one.length - 1; tail < most && one.charCodeAt(at) === other.charCodeAt(at + moved); at--)
    tail++
  return [head, tail]
}
