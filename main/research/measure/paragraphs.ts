import { MAX_MEASURED_PARAGRAPHS, type ReportParagraphForm } from '../../../shared/research/index.ts'

const HAS_PROSE = /[\p{L}\p{N}]/u

/** The characters of a text without blanks; three stars between two scenes are none. */
export const proseLength = (text: string): number =>
  HAS_PROSE.test(text) ? text.replace(/\s+/g, '').length : 0

export const paragraphsOf = (passages: readonly string[]): string[] =>
  passages.flatMap((passage) => passage.split(/[\r\n]+/)).filter(HAS_PROSE.test.bind(HAS_PROSE))

const CLOSING: Record<string, string> = { '“': '”', '「': '」', '『': '』', '"': '"' }
const MARKS = /["“”「」『』]/g

/** The characters that stand between quotation marks. What is quoted within a quotation counts once, what is never closed not at all. */
export function measureReportText(text: string): number {
  const open: string[] = []
  let from = 0
  let quoted = 0
  for (const { 0: mark, index } of text.matchAll(MARKS)) {
    if (mark === open.at(-1)) {
      open.pop()
      if (open.length === 0) quoted += proseLength(text.slice(from, index))
    } else if (CLOSING[mark]) {
      if (open.length === 0) from = index + 1
      open.push(CLOSING[mark])
    }
  }
  return quoted
}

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

const CLOSERS = /[”」』"'’）)\s]+$/
const ENDINGS: readonly [RegExp, ReportParagraphForm][] = [
  [/[？?]$/, 'question'],
  [/[！!]$/, 'exclaim'],
  [/(?:…|\.\.\.|——)$/, 'ellipsis'],
]

/** How a chapter begins, or how it ends. */
export function paragraphForm(paragraph: string, edge: 'start' | 'end'): ReportParagraphForm {
  const text = paragraph.trim()
  if ((edge === 'start' ? /^[“「『"]/ : /[”」』"]$/).test(text)) return 'dialogue'
  const bare = text.replace(CLOSERS, '')
  return ENDINGS.find(([ending]) => ending.test(bare))?.[1] ?? 'statement'
}
