import type { Language } from '../text/index.ts'
import type { ReportPlace } from './sections.ts'
import type { ResearchReportSnapshot } from './snapshot.ts'

export interface ResearchReport {
  id: string
  taskId: string
  origin: 'mine' | 'official'
  /** Of an official report, if its book can be read on the web. */
  sourceUrl?: string
  publishedAt?: number
  /** Ends in the time at which it was published, in UTC. */
  title: string
  bookTitle: string
  bookAuthor: string
  language: Language
  snapshot: ResearchReportSnapshot
  /** Made from it, and still there. */
  templates: { id: string; title: string }[]
  createdAt: number
}

/** A passage of a report, as its reader has selected it. It never changes, only what was noted beside it does. */
export interface ReportPassage {
  reportId: string
  sectionId: ReportPlace
  /** Within the section as it is drawn. */
  start: number
  end: number
  quote: string
}

export interface ReportNote extends ReportPassage {
  id: string
  comment: string
  createdAt: number
  updatedAt: number
}

export const MAX_NOTE_QUOTE = 20_000
export const MAX_NOTE_COMMENT = 10_000

export interface ReportRequests {
  deconstructionReport: { input: { id: string }; result: ResearchReport | null }
  reportNoteList: { input: { reportId: string }; result: ReportNote[] }
  /** The page makes the id, so that the same request twice makes one note. */
  reportNoteSave: {
    /** `before` is the comment as its author knows it. The request is refused where another one stands there by now. */
    input: ReportPassage & { id?: string; comment: string; before?: { comment: string } }
    result: ReportNote
  }
  reportNoteDelete: { input: { reportId: string; id: string }; result: void }
}
