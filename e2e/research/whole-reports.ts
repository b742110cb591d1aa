import type { ReadUnit } from '../../main/research/measure/index.ts'
import { runMeasureJob } from '../../main/research/measure/measure-worker.ts'
import type { ResearchAnalysis, ResearchReport } from '../../shared/research/index.ts'
import type { Language } from '../../shared/text/index.ts'
import { FERRY } from './ferry.ts'
import { LIGHTHOUSE } from './lighthouse.ts'
import { SALT } from './salt.ts'

/** A book and what the assistant has written about it. */
export interface MadeReport {
  title: string
  bookTitle: string
  bookAuthor: string
  language: Language
  chapters: readonly { title: string; text: string }[]
  analysis: ResearchAnalysis
}

export type WholeReport = Pick<ResearchReport, 'title' | 'bookTitle' | 'bookAuthor' | 'language' | 'snapshot'>

/** Measures the book and holds the report's quotations against it, as the program does before it publishes one. */
export function measured({ chapters, analysis, ...report }: MadeReport): WholeReport {
  const material = chapters.map(({ title, text }, ordinal): ReadUnit => ({
    ordinal,
    title,
    unit: 'chapter',
    complete: true,
    passages: [text],
  }))
  const answer = runMeasureJob({ analysis, material, language: report.language })
  if (!answer.ok) throw new Error('mismatch' in answer ? answer.mismatch : answer.error)
  const charactersRead = chapters.reduce((sum, { text }) => sum + text.length, 0)
  const count = chapters.length
  return {
    ...report,
    snapshot: {
      ...answer.report.analysis,
      version: 4,
      scope: {
        catalogComplete: true,
        knownChapters: count,
        readChapters: count,
        fullyReadChapters: count,
        charactersRead,
        limitation: '',
      },
      statistics: answer.report.statistics,
    },
  }
}

/** In English, Chinese and Japanese; the Chinese book has a thousand chapters. */
export const wholeReports = (): WholeReport[] => [FERRY, SALT, LIGHTHOUSE].map(measured)
