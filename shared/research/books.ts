import type { AiAgentTaskReference, AssistantRunEvent } from '../assistant/index.ts'

/** The largest file that is read as a reference work. */
export const REFERENCE_MAX_FILE_BYTES = 32 * 1024 * 1024

/** A chip in a message has room for both. */
export const BOOK_TITLE_MAX_CHARS = 200
export const BOOK_AUTHOR_MAX_CHARS = 80

/** A reference work as it was brought once. What the assistant read of it belongs to this revision for good. */
export interface ReferenceSourceSummary {
  id: string
  revisionId: string
  title: string
  /** Empty when nobody has said. */
  bookAuthor: string
  format: 'txt' | 'md' | 'epub' | 'docx' | 'web'
  /** "text" when no division into chapters was found. */
  structure: 'chapters' | 'text'
  chapterCount: number
  charCount: number
  createdAt: number
  /** It was deleted, and what the assistant kept of it is still being removed. */
  deletionPending?: true
  /** Its text is still in memory. Without that the author has to choose the same file again before the assistant reads on. */
  hasText: boolean
}

export interface ReferenceSource extends ReferenceSourceSummary {
  contentHash: string
  parserVersion: string
  chapters: { id: string; ordinal: number; title: string; charCount: number }[]
}

/** What was found in a file, before anything of it is kept. */
export interface ReferencePreview {
  stagingId: string
  format: ReferenceSource['format']
  structure: ReferenceSource['structure']
  charCount: number
  chapters: { ordinal: number; title: string; charCount: number; excerpt: string }[]
  /** As the file says itself. */
  title?: string
  bookAuthor?: string
  /** The same text was brought before, under this name: reading goes on with it. */
  known?: { revisionId: string; title: string; bookAuthor: string }
}

export type ReferenceImportFailure =
  | 'unsafe_archive'
  | 'document_too_large'
  | 'invalid_document'
  | 'encrypted_document'
  | 'unsupported_format'
  | 'empty_document'
  | 'cancelled'
  | 'timed_out'

export type StagedReference =
  | { status: 'ready'; preview: ReferencePreview }
  | { status: 'failed'; reason: ReferenceImportFailure }

export interface ReferenceCommit {
  stagingId: string
  title: string
  bookAuthor: string
  /** The revision with the same text that the file brings back. */
  reattachRevisionId?: string
}

/** Something of the research library that a message can point at. */
export interface ResearchCatalogItem {
  key: string
  label: string
  /** Of a book the number of its chapters, of a report the book that it is about. */
  description: string
  createdAt: number
  reference: AiAgentTaskReference
}

/** What is there of a book, before its author deletes it. */
export interface ReferenceDeletionImpact {
  sourceId: string
  revisions: { id: string; title: string; bookAuthor: string }[]
  /** By the titles of the conversations that write them; they go in any case. */
  unfinished: { id: string; title: string }[]
  /** These may stay. */
  reports: { id: string; title: string }[]
  /** What the author has written beside those reports; it goes with them. */
  notes: { id: string }[]
  /** Made from those reports; they stay in any case, as the novels do that were made with them. */
  templates: { id: string; title: string }[]
  projects: { id: string; title: string }[]
  /** It was deleted before, and not all of it is gone. */
  pending: boolean
}

interface Paged {
  /** The last one of the page before. */
  cursor?: string
  limit?: number
}

/** What an earlier version meant to read of a book, a page of its chapters at a time. */
export interface ReadingPlanPage {
  total: number
  catalogComplete: boolean
  windows: { kind: string; chapters: number }[]
  chapters: { id: string; ordinal: number; title: string; available: boolean }[]
}

export interface BookRequests {
  deconstructionPlan: { input: { taskId: string; offset: number }; result: ReadingPlanPage | null }
  /** What a run has done that reads a book, as its journal has it. */
  deconstructionAgentEvents: {
    input: { taskId: string; sessionId: string; runId: string; afterSequence?: number }
    result: AssistantRunEvent[]
  }
  referenceSourceList: {
    input: Paged | void
    result: { items: ReferenceSourceSummary[]; nextCursor: string | null }
  }
  referenceSourceGet: { input: { revisionId: string }; result: ReferenceSource | null }
  /** Whether a message as long as a passage will be stored: it is, where it can be told from the books that it is about. */
  researchWordsStored: {
    input: { sessionId: string; isAboutBook: boolean; revisionIds: string[] }
    result: boolean
  }
  /** Whether words repeat nothing of the books that they are about, and may be kept until they are sent. */
  researchWordsOwn: {
    input: { sessionId: string; revisionIds: string[]; words: string }
    result: boolean
  }
  /** The page makes the id of the request, by which it can be taken back. */
  referenceSourceStage: {
    input: { kind: 'file'; name: string; bytes: Uint8Array; requestId: string }
    result: StagedReference
  }
  referenceSourceCancelStage: { input: { requestId: string }; result: void }
  referenceSourceDiscardStage: { input: { stagingId: string }; result: void }
  referenceSourceDeleteImpact: { input: { sourceId: string }; result: ReferenceDeletionImpact | null }
  referenceSourceDelete: { input: { sourceId: string; deleteReports: boolean }; result: void }
  /** Of a task: everything but its report. */
  deconstructionClearMaterials: { input: { id: string }; result: void }
  deconstructionDeleteReport: { input: { id: string }; result: void }
  referenceSourceCommit: { input: ReferenceCommit; result: ReferenceSourceSummary }
  researchCatalogList: {
    input: Paged & { kind: 'source' | 'report'; query?: string }
    result: { items: ResearchCatalogItem[]; nextCursor: string | null }
  }
}
