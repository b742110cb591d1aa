import { numberInTitle, type ProjectLanguage } from '../../../shared/novel/index.ts'
import { isChapterNumber, isHeading, isSerialHeading } from './headings.ts'

type Says = (line: string, at: number) => boolean

/** Where the usual headings stand. */
export function usualHeadings(lines: readonly string[], language: ProjectLanguage): number[] {
  return placesOf(lines, (line) => isHeading(line, language))
}

/**
 * The places of the lines that begin a chapter or a volume; `lines` are in their composed Unicode form. Where no chapter is
 * headed as usual, other ways are tried, each only if it divides a long text into long pieces.
 */
export function findHeadings(lines: readonly string[], language: ProjectLanguage): number[] {
  const usual = usualHeadings(lines, language)
  if (usual.some((at) => isChapterNumber(lines[at]!, language))) return withMissing(lines, usual, language)
  const isUsual = (line: string) => isHeading(line, language)
  const isAlone = standsAlone(lines)
  const ways: Says[] = [
    (line) => isUsual(line) || isSerialHeading(line, language),
    countsOn(isUsual, /^[\s\p{L}\p{N}-]+\.?\s*$/u),
    ...countAlike(lines).map(
      (isCounted): Says =>
        (line, at) =>
          isUsual(line) || isCounted(line, at),
    ),
    countsOn(isUsual, OPEN_END),
    (line, at) => isUsual(line) || isAlone(line, at),
  ]
  for (const way of ways) {
    const found = placesOf(lines, way)
    if (found.length > usual.length && divides(lines, found)) return found
  }
  return usual
}

/** A serial may head some of its chapters otherwise: those whose numbers the others lack, and side stories behind them all. */
function withMissing(
  lines: readonly string[],
  usual: readonly number[],
  language: ProjectLanguage,
): number[] {
  const told = new Set(usual.map((at) => numberInTitle(lines[at]!)))
  const known = new Set(usual)
  const end = usual.at(-1)!
  let last = 0
  return lines.flatMap((line, at) => {
    if (!known.has(at)) {
      if (line.length > LONGEST_NUMBERED || !isSerialHeading(line, language)) return []
      const number = numberInTitle(line)
      if (number === null ? at < end : number !== last + 1 || told.has(number)) return []
    }
    last = numberInTitle(line) ?? last
    return at
  })
}

const placesOf = (lines: readonly string[], isFound: Says): number[] =>
  lines.flatMap((line, at) => (isFound(line, at) ? at : []))

const LONGEST_NUMBERED = 100
/** Around a number that heads a chapter: “（二）”, “#2”, “◆二”. Between dashes stands that of a page. */
const SIGNS = /^\s*[#＃◆◇■□●○★☆（(【[<〈]+\s*|[）)】\]>〉]\s*$/gu
/** Not at the end of a clause. */
const OPEN_END = /(?:[^.,;。，；]|\.\.)\s*$/
/** Files that are made for lists of files have "001 The Ferry"; others "1) The Ferry". */
const LEADING = /^\d+(?=[)）]|(?<=\d{3})\s)/
/** A page ends in the middle of a sentence, a chapter doesn't. */
const GOES_ON = /[\p{Ll}\p{Script=Han}\p{Script=Hiragana},，、;；-]\s*$/u

/**
 * Lines like "12" or "XII", each with the number that comes next. Each part of a book may begin with 1, and so does the text
 * behind a table of contents.
 */
function countsOn(isUsual: (line: string) => boolean, form: RegExp): Says {
  let last = 0
  let mayBeginAnew = true
  let isInChapter = false
  let before = ''
  return (line) => {
    if (isUsual(line)) {
      mayBeginAnew = true
      isInChapter = false
      return true
    }
    const plain = line.length <= LONGEST_NUMBERED ? line.replace(SIGNS, '') : ''
    const number = form.test(plain) ? numberInTitle(LEADING.exec(plain)?.[0] ?? plain) : null
    const isNext = number === last + 1 && (mayBeginAnew || !GOES_ON.test(before))
    if (isNext || (number === 1 && mayBeginAnew)) {
      last = number
      isInChapter = true
      return true
    }
    if (line.trim() !== '') {
      mayBeginAnew &&= !isInChapter
      before = line
    }
    return false
  }
}

/** Pictures, tables and notes may be counted, too. */
const MOST_SERIES = 8
const UNSPACED_NUMBER = /^(\p{L}{0,2}?)([\d〇一二三四五六七八九十百千]+)(\p{L})/u

/** "Letter II" and "第二幕" have a word of the author's own, each time with the number that comes next. */
function countAlike(lines: readonly string[]): Says[] {
  const series = new Map<string, { last: number; places: Set<number> }>()
  lines.forEach((line, at) => {
    if (line.length > LONGEST_NUMBERED || !OPEN_END.test(line)) return
    const [, before = '', numeral = '', after = ''] = UNSPACED_NUMBER.exec(line.trim()) ?? []
    const [first = '', second = '', third = ''] = line.trim().split(/[\s.:：、)]+/, 3)
    const readings = [
      [before + after, numeral],
      [first, second],
      [`${first} ${second}`, third],
    ] as const
    const [word, number] =
      readings
        .map(([name, digits]) => [name.toLowerCase(), numberInTitle(digits)] as const)
        .find((reading) => reading[1] !== null) ?? []
    if (word === undefined || !number) return
    const known = series.get(word) ?? { last: 0, places: new Set() }
    // Plays repeat the act above each scene, and each part may begin anew.
    if (number !== known.last + 1 && number !== known.last && number !== 1) return
    known.last = number
    known.places.add(at)
    series.set(word, known)
  })
  return [...series.values()]
    .filter(({ last }) => last > 1)
    .sort((one, other) => other.last - one.last)
    .slice(0, MOST_SERIES)
    .map(
      ({ places }): Says =>
        (_line, at) =>
          places.has(at),
    )
}

/** Of a chapter, on average. */
const MOST_SCENES = 12
/** Begins with a letter, and doesn't end as a clause does. */
const NAME = /^\s*[\p{L}\p{N}].{0,60}(?<![.,;:。，；：])\s*$/u

/**
 * Names like "The Lamp" between two blank lines, as this program writes them, too. Where blank lines part all paragraphs, they
 * tell nothing.
 */
function standsAlone(lines: readonly string[]): Says {
  const isBlank = (at: number) => (lines[at] ?? '').trim() === ''
  // Below the name of the book stands a line.
  const isOfBook = (at: number) => at < 2 && /^[^\p{L}\p{N}]+$/u.test(lines[at + 2] ?? '')
  const names = new Set<number>()
  let blocks = 0
  lines.forEach((line, at) => {
    if (isBlank(at) || !isBlank(at - 1)) return
    blocks++
    if (isBlank(at + 1) && NAME.test(line) && !isOfBook(at)) names.add(at)
  })
  return (_line, at) => names.size * MOST_SCENES > blocks && names.has(at)
}

/** So long is a chapter: the entries of a list are shorter. */
const LONG_CHARS = 500

function divides(lines: readonly string[], headings: readonly number[]): boolean {
  const long = headings.filter((from, at) => {
    const to = headings[at + 1] ?? lines.length
    let length = 0
    for (let line = from + 1; line < to && length < LONG_CHARS; line++) length += lines[line]!.length
    return length >= LONG_CHARS
  })
  return long.length > 1 && long.length * 2 >= headings.length
}
