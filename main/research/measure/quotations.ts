import {
  lettersOf,
  type ResearchAnalysis,
  REPORT_SECTION_KEYS,
  type ResearchReportStatistics,
} from '../../../shared/research/index.ts'
import { sourceQuotations } from '../reports/markdown.ts'
import type { ReadUnit } from './material.ts'

/** Words that a report says are the book's, and that were not read there. The model learns which. */
export class QuotationMismatchError extends Error {
  override name = 'QuotationMismatchError'
}

type LocatedQuotation = NonNullable<ResearchReportStatistics['quotes']>[number]

const MOST_QUOTATIONS = 80

/**
 * Looks for every quotation of a report in what was read, letter by letter, and answers where each stands. Those that are not
 * there are named all at once: each further attempt costs another request.
 */
export function assertReportSourceQuotes(
  analysis: ResearchAnalysis,
  material: readonly ReadUnit[],
): LocatedQuotation[] {
  /** Only a report that quotes anything has the whole book compared. */
  let units: string[][] | undefined
  const located = new Map<string, LocatedQuotation>()
  const wrong: string[] = []
  for (const key of REPORT_SECTION_KEYS) {
    sourceQuotations(analysis[key] ?? '').forEach((quotation, at) => {
      units ??= material.map(({ passages }) => passages.map(lettersOf))
      const letters = lettersOf(quotation.text)
      const unit = units.findIndex((passages) => passages.some((passage) => passage.includes(letters)))
      if (letters === '' || unit < 0) {
        wrong.push(
          `analysis.${key}: source quotation ${at + 1} does not match the material read. ` +
            'Correct that quotation or label it as an original demonstration.',
        )
        return
      }
      if (located.has(quotation.key)) return
      const text = units[unit]!.join('')
      located.set(quotation.key, { key: quotation.key, unit, at: share(text.indexOf(letters), text.length) })
    })
  }
  if (wrong.length > 0) throw new QuotationMismatchError(wrong.join('\n'))
  return [...located.values()].slice(0, MOST_QUOTATIONS)
}

/** How far into a whole something stands, from 0 to 1. */
export const share = (part: number, whole: number): number =>
  Math.round((1000 * part) / Math.max(1, whole)) / 1000
