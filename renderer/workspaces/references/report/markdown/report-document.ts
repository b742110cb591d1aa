import { createContext, useContext } from 'react'
import { spellingsOf } from '../../../../../shared/research/index.ts'
import type { MarkdownReport, ResearchReportStatistics } from '../../../../../shared/research/index.ts'
import { createNameFinder } from '../../../../../shared/story/find-names.ts'
import type { Language } from '../../../../../shared/text/index.ts'
import type { TermFinder } from './transforms.ts'

/** What all texts of a report know of it. */
export interface ReportDocument {
  /** Of the report, not of the page around it. */
  language?: Language
  /** What its terms mean. */
  glossary: ReadonlyMap<string, string>
  findTerms?: TermFinder
  statistics?: ResearchReportStatistics
  /** Hands a step to whoever writes with the author. */
  write?: (text: string) => void
}

const NO_DOCUMENT: ReportDocument = { glossary: new Map() }

export const ReportDocumentContext = createContext(NO_DOCUMENT)

export const useReportDocument = (): ReportDocument => useContext(ReportDocumentContext)

/** Terms with a meaning, and how to find them: as they are counted in the book, by whole words. */
export function glossaryOf(
  terms: MarkdownReport['terms'] = [],
): Pick<ReportDocument, 'glossary' | 'findTerms'> {
  const glossary = new Map(terms.flatMap(({ term, gloss }) => (gloss ? [[term, gloss]] : [])))
  if (glossary.size === 0) return { glossary }
  const find = createNameFinder([...glossary.keys()].map((term) => ({ term, names: spellingsOf(term) })))
  return {
    glossary,
    findTerms: (text) =>
      find(text)
        .map(({ asset: { term }, start, end }) => ({ term, start, end }))
        .sort((one, other) => one.start - other.start),
  }
}
