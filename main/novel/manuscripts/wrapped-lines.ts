import { columnsOf, FIRST_WIDE, isHangul } from '../../../shared/text/index.ts'

type Lines = readonly string[]

/**
 * Joins lines that a program has broken at the edge of its page, as mail, old word processors and converters do. Such a break
 * comes where the next word had no room. A text in which nearly all come there was broken so; any other is left as it is.
 * Markdown means no line break anywhere, unless it says so, or its author knows nothing of that.
 */
export function joinWrappedLines(chapters: readonly string[], isMarkdown = false): readonly string[] {
  const sample = beginningOf(chapters)
  const mayFollow = continuationIn(sample, isMarkdown)
  if (isMarkdown && hasParagraphs(sample)) {
    return chapters.map((text) =>
      HAS_LINES_TOGETHER.test(text) ? joinLines(text.split('\n'), mayFollow, 0).join('\n') : text,
    )
  }
  const breaks = sample.flatMap((lines) => breaksIn(lines, mayFollow))
  const width = findPageWidth(breaks)
  if (width === undefined || isVerse(sample, mayFollow, width) || hasLostBlanks(breaks, width))
    return chapters
  return chapters.map((text) => joinLines(text.split('\n'), mayFollow, width).join('\n'))
}

/** So many lines tell how a manuscript was written; a long one has half a million. */
const TELLING_LINES = 10_000

function beginningOf(chapters: readonly string[]): Lines[] {
  let left = TELLING_LINES
  return chapters.flatMap((text) => {
    if (left <= 0) return []
    const lines = text.split('\n', left)
    left -= lines.length
    return [lines]
  })
}

const HAS_LINES_TOGETHER = /[^\n]\n[^\n]/

/** Whether blank lines part the paragraphs, and not only a scene here and there. */
function hasParagraphs(chapters: readonly Lines[]): boolean {
  const lines = chapters.flat()
  const blank = lines.filter((line) => line.trim() === '').length
  return blank * 10 >= lines.length
}

type Judge = (line: string, next: string) => boolean

/** Says of two lines whether they could be parts of one paragraph: the second begins nothing of its own. */
function continuationIn(chapters: readonly Lines[], isMarkdown: boolean): Judge {
  // Where paragraphs begin with an indent, each indented line begins one. Elsewhere whole letters stand further in.
  let indents = 0
  let blocks = 0
  for (const lines of chapters) {
    for (let at = 1; at < lines.length; at++) {
      const indent = indentOf(lines[at - 1]!)
      if (indent === 0 || lines[at] === '') continue
      const next = indentOf(lines[at]!)
      if (next === 0) indents++
      else if (next === indent) blocks++
    }
  }
  const isIndented = indents * 10 > blocks
  return (line, next) => {
    if (line === '' || next === '') return false
    if (isMarkdown && (HARD_BREAK.test(line) || NO_PROSE.test(line) || NO_PROSE.test(next))) return false
    const lead = leadOf(next)
    if (lead === '') return true
    const isBeginning =
      lead.length === next.length || BEGINNING.test(lead) || lead.length > leadOf(line).length
    return !isBeginning && !(isIndented && lead.trim() === '' && indentOf(line) === lead.length)
  }
}

const HARD_BREAK = /(?: {2}|\\)$/
/** Headings, rules, tables, code and markup. */
const NO_PROSE = /^\s*(?:#{1,6}\s|[|<]|```|~~~|([-*_=])\s*(?:\1\s*)*$)/
/** An item, or the indent of Chinese and Japanese paragraphs. */
const BEGINNING = /[^\s>]|\u3000/
/** What stands before the words of a line: an indent, the mark of a quotation, the sign or the number of an item. */
const leadOf = (line: string) => /^[\s>]*(?:(?:[-*+•]|\d{1,3}[.)])\s+)?/.exec(line)?.[0] ?? ''
const indentOf = (line: string) => line.length - line.trimStart().length

/** In columns. */
const NARROWEST_PAGE = 50
const WIDEST_PAGE = 200
const MIN_BREAKS = 6
const MIN_SHARE = 0.8

interface LineBreak {
  /** How wide the line is, and what the beginning of the next would have added to it. */
  columns: number
  wanted: number
  /** Marks at its end, which may hang over the edge. */
  hanging: number
  /** Between two letters of a script that may be broken with a blank or without one. */
  isUnclear: boolean
}

function breaksIn(lines: Lines, mayFollow: Judge): LineBreak[] {
  const breaks: LineBreak[] = []
  for (let at = 1; at < lines.length; at++) {
    const line = lines[at - 1]!
    const next = lines[at]!
    if (!mayFollow(line, next)) continue
    const columns = line.length > WIDEST_PAGE ? Infinity : columnsOf(line)
    const isUnclear = KOREAN_OR_THAI.test(jointOf(line, next))
    const hanging = columnsOf(MARKS_AT_END.exec(line)?.[0] ?? '')
    breaks.push({ columns, wanted: columnsOfFirstWord(next), hanging, isUnclear })
  }
  return breaks
}

/** The width at which nearly all lines would have been broken where they are. */
function findPageWidth(breaks: readonly LineBreak[]): number | undefined {
  /** How many more breaks each width explains than the one before it. */
  const change = new Int32Array(WIDEST_PAGE + 2)
  for (const { columns, wanted, hanging } of breaks) {
    if (columns > WIDEST_PAGE) continue
    change[columns - hanging]!++
    change[Math.min(columns + wanted, WIDEST_PAGE + 1)]!--
  }
  let explained = 0
  let best = { explained: 0, width: 0 }
  change.forEach((difference, width) => {
    explained += difference
    if (explained > best.explained) best = { explained, width }
  })
  const isWrapped = breaks.length >= MIN_BREAKS && best.explained >= breaks.length * MIN_SHARE
  return isWrapped && best.width >= NARROWEST_PAGE ? best.width : undefined
}

/** A paragraph ends anywhere on its last line. Where the last lines are as long as all others, the author has counted them. */
function isVerse(chapters: readonly Lines[], mayFollow: Judge, width: number): boolean {
  const ends = chapters.flatMap((lines) =>
    lines.filter((line, at) => line !== '' && !mayFollow(line, lines[at + 1] ?? '')),
  )
  return ends.filter((line) => columnsOf(line) > width - 2).length * 2 > ends.length
}

/**
 * Lines that were broken at blanks leave half a word's room on average. Korean and Thai lines that are fuller were broken
 * anywhere, and nobody can tell any more where a blank has been.
 */
function hasLostBlanks(breaks: readonly LineBreak[], width: number): boolean {
  const unclear = breaks.filter(({ columns, isUnclear }) => isUnclear && columns <= width)
  const sum = (valueOf: (one: LineBreak) => number) => unclear.reduce((total, one) => total + valueOf(one), 0)
  return sum(({ columns }) => width - columns) * 4 < sum(({ wanted }) => wanted)
}

/** Lines that were broken by hand, or mended afterwards, end a little before the edge. */
const FULL = 0.9

function joinLines(lines: Lines, mayFollow: Judge, width: number): Lines {
  const joined: string[] = []
  lines.forEach((next, at) => {
    const line = lines[at - 1] ?? ''
    if (!mayFollow(line, next) || columnsOf(line) + columnsOfFirstWord(next) <= width * FULL) {
      joined.push(next)
      return
    }
    const blank = CHINESE_OR_JAPANESE.test(jointOf(line, next)) ? '' : ' '
    joined.push(joined.pop()!.trimEnd() + blank + next.slice(leadOf(next).length))
  })
  return joined
}

/** The last character of a line and the first of the next. */
const jointOf = (line: string, next: string) => line.trimEnd().slice(-1) + next.charAt(leadOf(next).length)
const KOREAN_OR_THAI = /[\u0e00-\u0e7f\uac00-\ud7af]{2}/
const CHINESE_OR_JAPANESE =
  /[\u2e80-\u9fff\uf900-\uffef][\u2014-\u2026\u2e80-\u9fff\uf900-\uffef]|[\u2014-\u2026][\u2e80-\u9fff]/

/** A line never begins with one of these. */
const MARK = /[、。，．！？：；）」』】》”’…—]/
const MARKS_AT_END = /[、。，．！？：；）」』】》”’…—]+$/
/** What would have had to fit: the first word and the blank before it, or the first Chinese or Japanese character with the marks after it. */
function columnsOfFirstWord(line: string): number {
  const from = leadOf(line).length
  let to = from
  for (; to < line.length && line.charAt(to).trim() !== ''; to++) {
    const code = line.charCodeAt(to)
    if (code < FIRST_WIDE || isHangul(code)) continue
    do to++
    while (MARK.test(line.charAt(to)))
    return columnsOf(line.slice(from, to))
  }
  return columnsOf(line.slice(from, to)) + 1
}
