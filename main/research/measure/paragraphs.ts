import { findSpeech } from '../../../shared/lint/engine/index.ts'
import { MAX_MEASURED_PARAGRAPHS, type ReportParagraphForm } from '../../../shared/research/index.ts'

const HAS_PROSE = /[\p{L}\p{N}]/u

/** The characters of a text without blanks; three stars between two scenes are none. */
export const proseLength = (text: string): number =>
  HAS_PROSE.test(text) ? text.replace(/\s+/g, '').length : 0

export const paragraphsOf = (passages: readonly string[]): string[] =>
  passages.flatMap((passage) => passage.split(/[\r\n]+/)).filter(HAS_PROSE.test.bind(HAS_PROSE))

const MARK = /^[-–—„“”‚‘「『«»‹›"']|[”“’‘」』»«›‹"']$/g

/** The characters that are spoken, without the marks around them. What is never closed isn't. */
export const measureReportText = (text: string): number =>
  findSpeech(text).reduce(
    (sum, { start, end }) => sum + proseLength(text.slice(start, end).replace(MARK, '')),
    0,
  )

/** How long the paragraphs are and how much of each is spoken. Of very many, neighbours are added up. */
export function fingerprint(paragraphs: readonly string[]): { paragraphs: number[]; dialogue: number[] } {
  let rows = paragraphs.map((text) => {
    const length = proseLength(text)
    return [length, Math.min(length, measureReportText(text))] as const
  })
  while (rows.length > MAX_MEASURED_PARAGRAPHS) {
    const pairs = rows
    rows = pairs.flatMap(([length, spoken], at) => {
      if (at % 2 === 1) return []
      const [nextLength, nextSpoken] = pairs[at + 1] ?? [0, 0]
      return [[length + nextLength, spoken + nextSpoken] as const]
    })
  }
  return { paragraphs: rows.map(([length]) => length), dialogue: rows.map(([, spoken]) => spoken) }
}

const CLOSERS = /[”“’‘」』»«›‹"'）)\s]+$/
const ENDINGS: readonly [RegExp, ReportParagraphForm][] = [
  [/[？?]$/, 'question'],
  [/[！!]$/, 'exclaim'],
  [/(?:…|\.\.\.|——)$/, 'ellipsis'],
]

/** How a chapter begins, or how it ends. */
export function paragraphForm(paragraph: string, edge: 'start' | 'end'): ReportParagraphForm {
  const text = paragraph.trim()
  if ((edge === 'start' ? /^[-–—„“”‚‘「『«»‹›"']/ : /[”“」』»«"]$|\p{P}[’‘›‹']$/u).test(text))
    return 'dialogue'
  const bare = text.replace(CLOSERS, '')
  return ENDINGS.find(([ending]) => ending.test(bare))?.[1] ?? 'statement'
}
