import { FIRST_WIDE } from '../../../../shared/text/index.ts'

// Plain text shows by blank lines or by indents where a paragraph begins. The editor shows it by itself, so that is taken
// away. Hardly any author does it throughout: the lines of a song or a letter stand close together in every text. What goes
// beyond the habit of a text means something, such as a blank line between two scenes, and stays.

/** A passage without its indents, unless one of the texts around it has some. */
export const withoutStrangeIndents = (text: string, ...around: readonly string[]): string =>
  around.some(usualIndent) ? text : withoutIndents(text)

/** So many characters of a chapter say as much about it as the rest of the manuscript. */
const TELLING_CHARS = 2000
/** Blank lines stand between nearly all paragraphs, or they mean something. */
const NEARLY_ALL = 0.7

/**
 * The chapters of a manuscript without its layout. One that is short, or little but a poem, tells little of its author's
 * habit, and is read like the others.
 */
export function withoutLayouts(chapters: readonly string[]): string[] {
  const spacings = chapters.map(measureSpacing)
  const usual = shareAlone({
    alone: spacings.reduce((sum, { alone }) => sum + alone, 0),
    together: spacings.reduce((sum, { together }) => sum + together, 0),
  })
  return chapters.map((text, at) => {
    const { alone, together } = spacings[at]!
    const isSpaced = alone + usual * TELLING_CHARS >= (alone + together + TELLING_CHARS) * NEARLY_ALL
    return withoutIndents(isSpaced ? withoutUsualGaps(text) : text)
  })
}

/**
 * How much of a text stands in lines with a blank line on either side, and how much in lines that follow each other: in
 * characters, of which those of short lines hardly count. The lines of a song, or of quick talk, would outweigh the prose.
 */
interface Spacing {
  alone: number
  together: number
}

const shareAlone = ({ alone, together }: Spacing) => (alone === 0 ? 0 : alone / (alone + together))

function measureSpacing(text: string): Spacing {
  const spacing = { alone: 0, together: 0 }
  let hasGap = false
  let length = 0
  let lines = 0
  const close = () => {
    spacing[lines === 1 ? 'alone' : 'together'] += length
    length = lines = 0
  }
  forEachLine(text, (from, to) => {
    if (beginningOf(text, from, to) < to) {
      length += isShort(text, from, to) ? (to - from) / 10 : to - from
      lines++
      return
    }
    // A text that begins or ends with a line break has no blank line there.
    hasGap ||= from > 0 && to < text.length
    close()
  })
  close()
  // One paragraph alone says nothing.
  return hasGap ? spacing : { alone: 0, together: spacing.together }
}

const SHORT_COLUMNS = 50
/** A letter in the middle tells how wide the others are. */
function isShort(text: string, from: number, to: number): boolean {
  const isWide = text.charCodeAt((from + to) >> 1) >= FIRST_WIDE
  return to - from < (isWide ? SHORT_COLUMNS / 2 : SHORT_COLUMNS)
}

/** Long manuscripts have half a million lines: whoever only looks at them makes no texts of them. */
function forEachLine(text: string, look: (from: number, to: number) => void): void {
  for (let from = 0; from <= text.length;) {
    const end = text.indexOf('\n', from)
    const to = end < 0 ? text.length : end
    look(from, to)
    from = to + 1
  }
}

/** Where the words of a line begin; its end when it has none. */
function beginningOf(text: string, from: number, to: number): number {
  let at = from
  while (at < to && isSpace(text.charCodeAt(at))) at++
  return at
}

const isSpace = (code: number) =>
  code <= 0x20 || code === 0xa0 || code === 0x3000 || (code >= 0x2000 && code <= 0x200b) || code === 0xfeff

/**
 * Leaves of each gap what goes beyond the usual one. An empty paragraph is set apart like any other, so three blank lines
 * are one where one is usual. Two stanzas stay apart: nothing else would show where one ends.
 */
function withoutUsualGaps(text: string): string {
  const lines = text.split('\n')
  const gaps = gapsIn(lines)
  const usual = usualGap(gaps.map(({ blankLines }) => blankLines).filter((count) => count > 0))
  const left: string[] = []
  let at = 0
  for (const [index, { from, to, blankLines }] of gaps.entries()) {
    const isBetweenStanzas = from - at > 1 && (gaps[index + 1]?.from ?? lines.length) - to > 1
    for (; at < from; at++) left.push(lines[at]!)
    const empty = Math.ceil((blankLines - usual) / (usual + 1))
    const kept = Math.max(empty, isBetweenStanzas ? 1 : 0) + (to - from - blankLines)
    for (let count = 0; count < kept; count++) left.push('')
    at = to
  }
  for (; at < lines.length; at++) left.push(lines[at]!)
  return left.join('\n')
}

/** The smallest that is no exception: where scenes end often, their gaps may even outnumber it. */
function usualGap(blankLines: readonly number[]): number {
  const common = [...countEach(blankLines)].filter(([, times]) => times * 3 >= blankLines.length)
  return common.length ? Math.min(...common.map(([count]) => count)) : mostFrequent(blankLines)
}

interface Gap {
  from: number
  to: number
  blankLines: number
}

function gapsIn(lines: readonly string[]): Gap[] {
  const gaps: Gap[] = []
  const isBlank = (line: string) => beginningOf(line, 0, line.length) === line.length
  for (let from = 0; from < lines.length; from++) {
    if (!isBlank(lines[from]!)) continue
    let to = from + 1
    while (to < lines.length && isBlank(lines[to]!)) to++
    const isAtEdge = from === 0 || to === lines.length
    gaps.push({ from, to, blankLines: to - from - (isAtEdge ? 1 : 0) })
    from = to
  }
  return gaps
}

/** Takes from each line as much white space as most lines begin with. Verses stand further in, and still do then. */
function withoutIndents(text: string): string {
  const usual = usualIndent(text)
  if (usual === 0) return text
  const left: string[] = []
  forEachLine(text, (from, to) => {
    left.push(text.slice(Math.min(beginningOf(text, from, to), from + usual), to))
  })
  return left.join('\n')
}

/** 0 where most lines have none. The first has often lost its own already. */
function usualIndent(text: string): number {
  const indents: number[] = []
  let lines = 0
  forEachLine(text, (from, to) => {
    const indent = beginningOf(text, from, to) - from
    if (from + indent === to) return
    lines++
    if (indent > 0) indents.push(indent)
  })
  return indents.length * 2 >= lines ? mostFrequent(indents) : 0
}

/** 0 when there is none. */
function mostFrequent(values: readonly number[]): number {
  const [most] = [...countEach(values)].sort(([, times], [, others]) => others - times)
  return most?.[0] ?? 0
}

function countEach(values: readonly number[]): Map<number, number> {
  const counts = new Map<number, number>()
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1)
  return counts
}
