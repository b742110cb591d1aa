// Documents that authors bring along, read into chapters. Plain functions: a thread calls them, never the main loop
// with anything large.
export { readReferenceArchive } from './archive.ts'
export {
  CHAPTER_PATTERNS,
  DEFAULT_CHAPTER_RE,
  isChapterNumber,
  isHeading,
  isVolumeHeading,
} from './headings.ts'
export {
  REFERENCE_LIMITS,
  REFERENCE_PARSER_VERSION,
  ReferenceImportError,
  type ReferenceImportErrorCode,
} from './limits.ts'
export type { PlainTextIndex, TextPlace } from './plain-text.ts'
export { type PlainTextAnswer, type PlainTextJob, runPlainTextJob } from './plain-text-job.ts'
export {
  type ParsedReferenceDocument,
  parseReferenceDocument,
  type ReferenceJob,
} from './reference-document.ts'
export {
  type ManuscriptBlock,
  type ParsedChapter,
  splitIntoChapters,
  splitManuscriptText,
} from './split-text.ts'
export { withoutEscapes, withPlainLineEnds } from './texts.ts'
export { parseDocxManuscript } from './word-document.ts'
export { joinWrappedLines } from './wrapped-lines.ts'
