/*
 * Runs one measuring job in a worker thread and posts a single answer to the thread that started
 * it. The quotations are looked up first; only when all of them match are the statistics counted,
 * and the analysis is then cut down to what these bear out. Failures come back as answers, too.
 */
import { parentPort, workerData } from 'node:worker_threads'
import type { ResearchAnalysis, ResearchReportStatistics } from '../../../shared/research/index.ts'
import type { Language } from '../../../shared/text/index.ts'
import { bookLanguage } from './book-language.ts'
import type { ReadUnit } from './material.ts'
import { measureResearchReport, reconcileReportStructure } from './measure.ts'
import { assertReportSourceQuotes, QuotationMismatchError } from './quotations.ts'

export interface MeasureJob {
  analysis: ResearchAnalysis
  material: readonly ReadUnit[]
  /** Of the report; that of the book shows in its text. */
  language: Language
}

export interface MeasuredReport {
  /** Without what the reading doesn't cover. */
  analysis: ResearchAnalysis
  statistics: ResearchReportStatistics
}

export type MeasureAnswer =
  | { ok: true; report: MeasuredReport }
  /** With the words for the model. */
  | { ok: false; mismatch: string }
  | { ok: false; error: string }

export function runMeasureJob({ analysis, material, language }: MeasureJob): MeasureAnswer {
  try {
    const quotes = assertReportSourceQuotes(analysis, material)
    // Words are cut by the language of the book; that of the report stands in when none is found.
    const statistics = measureResearchReport(material, bookLanguage(material) ?? language, {
      ...analysis,
      quotes,
    })
    return { ok: true, report: { analysis: reconcileReportStructure(analysis, statistics), statistics } }
  } catch (error) {
    if (error instanceof QuotationMismatchError) return { ok: false, mismatch: error.message }
    return { ok: false, error: error instanceof Error ? error.message : String(error) }
  }
}

// On the main thread parentPort is null, and ?. then skips the argument as well, so importing this
// module there runs no job.
parentPort?.postMessage(runMeasureJob(workerData as MeasureJob))
