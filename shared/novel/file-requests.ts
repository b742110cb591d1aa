import type { ExportPresetId } from './export-plan.ts'
import type { ProjectLanguage } from './options.ts'

/** How a manuscript becomes a novel, and a novel a file. */
export interface NovelFileRequests {
  projectImportPreview: { input: ImportPreviewInput; result: ImportPreview }
  projectImportCommit: { input: ImportCommitInput; result: ImportedNovel }
  projectCreateSample: { input: { language: ProjectLanguage }; result: ImportedNovel }
  projectExportPreview: { input: ExportNovelInput; result: ExportPreview }
  /** Asks the author where to save, and answers when the file is whole. */
  projectExport: { input: ExportNovelInput; result: ExportOutcome }
}

/** The largest DOCX manuscript in bytes. Of a text it is the number of characters, whatever its encoding takes. */
export const MANUSCRIPT_IMPORT_MAX_BYTES = 10_000_000
export const MANUSCRIPT_IMPORT_MAX_CHAPTERS = 10_000
export const CHAPTER_TITLE_MAX_CHARS = 500

export type ManuscriptSource = { format: 'txt' | 'md'; text: string } | { format: 'docx'; bytes: Uint8Array }

/** The first preview carries the manuscript; afterwards the id that it answered stands for it. */
export type ImportPreviewInput = ({ source: ManuscriptSource } | { sourceId: string }) & {
  language: ProjectLanguage
  /** A regular expression that finds the headings of a plain text; absent for the usual ones of the language. */
  patternSource?: string
}

export interface ImportPreview {
  /** Valid in this window until the page ends, the manuscript is imported or another one is sent. */
  sourceId: string
  chapters: ImportPreviewChapter[]
}

export interface ImportPreviewChapter {
  title: string
  /** What the whole book is called; only above its first chapter. */
  book?: string
  /** The title of the volume that begins here. */
  volume?: string
  /** Names the book and is no chapter, as long as its author doesn't want it to be one. */
  isTitlePage?: true
  /** Has italics, links or pictures, which stay behind. */
  hasLook?: true
  /** How the text begins. */
  bodyPreview: string
  charCount: number
}

export type ImportCommitInput = ImportPreviewInput & {
  title: string
  /** One for each chapter of the preview, in its order. */
  chapterEdits: ImportChapterEdit[]
}

export interface ImportChapterEdit {
  title: string
  mergeWithPrevious: boolean
  /** It does not come into the novel. */
  isLeftOut?: boolean
}

export interface ImportedNovel {
  projectId: string
  chapterCount: number
}

/**
 * Why a manuscript was refused: `details.reason` of the request's error. After "outdated_preview" the page sends
 * the manuscript again.
 */
export type ImportRefusal =
  | 'pattern'
  | 'empty'
  | 'too_large'
  | 'too_many_chapters'
  | 'damaged'
  | 'outdated_preview'

export const EXPORT_FORMATS = ['txt', 'markdown', 'docx', 'epub'] as const
export type ExportFormat = (typeof EXPORT_FORMATS)[number]

export interface ExportOptions {
  /** Absent or empty means the whole novel. */
  chapterIds?: string[]
  /** On when absent. */
  includeTitlePage?: boolean
  /** On when absent. */
  includeChapterTitles?: boolean
  /** Off when absent; only plain text carries them. */
  includeAuthorNotes?: boolean
  /** Only plain text is laid out for a platform. */
  exportPreset?: ExportPresetId
  author?: string
}

export interface ExportNovelInput {
  projectId: string
  format: ExportFormat
  options?: ExportOptions
}

export interface ExportPreview {
  title: string
  chapterCount: number
  /** How the file begins. */
  text: string
}

export interface ExportOutcome {
  /** "empty" when there was no text to write, "canceled" when the author chose no place for the file. */
  status: 'exported' | 'empty' | 'canceled'
  filePath: string | null
  chapterCount: number
  format: ExportFormat
}
