import {
  CHAPTER_TITLE_MAX_CHARS,
  type ImportChapterEdit,
  type ImportPreviewChapter,
  type ImportRefusal,
  MANUSCRIPT_IMPORT_MAX_BYTES,
  MANUSCRIPT_IMPORT_MAX_CHAPTERS,
  type ManuscriptSource,
  type ProjectLanguage,
} from '../../../shared/novel/index.ts'
import { withoutLayout } from '../documents/body/layout.ts'
import {
  type ParsedChapter,
  parseDocxManuscript,
  ReferenceImportError,
  type ReferenceImportErrorCode,
  splitIntoChapters,
  withPlainLineEnds,
} from '../manuscripts/index.ts'
import { refuseManuscript } from './refusal.ts'

export interface SplitJob {
  source: ManuscriptSource
  language: ProjectLanguage
  patternSource?: string | undefined
  /** What the author made of the chapters that an equal job without edits found. */
  chapterEdits?: ImportChapterEdit[]
}

/** Finds the chapters of a manuscript, as the author wants them. */
export function splitManuscript({
  source,
  language,
  patternSource,
  chapterEdits,
}: SplitJob): ParsedChapter[] {
  const pattern = patternSource ? compilePattern(patternSource) : undefined
  const chapters =
    source.format === 'docx' ? readDocx(source.bytes, language) : splitText(source, language, pattern)
  if (chapters.length > MANUSCRIPT_IMPORT_MAX_CHAPTERS) refuseManuscript('too_many_chapters')
  const length = chapters.reduce((sum, { body }) => sum + body.length, 0)
  if (length > MANUSCRIPT_IMPORT_MAX_BYTES) refuseManuscript('too_large')
  if (!chapters.some(({ body }) => body.trim() !== '')) refuseManuscript('empty')
  return chapterEdits ? applyEdits(chapters, chapterEdits) : chapters
}

const BODY_PREVIEW_CHARS = 120

export const previewOf = ({ title, body }: ParsedChapter): ImportPreviewChapter => ({
  title,
  // Half of a character of two code units would show as a question mark.
  bodyPreview: body.slice(0, BODY_PREVIEW_CHARS).replace(/[\ud800-\udbff]$/, ''),
  charCount: body.length,
})

function compilePattern(source: string): RegExp {
  try {
    return new RegExp(source, 'm')
  } catch {
    return refuseManuscript('pattern')
  }
}

const REASONS: Partial<Record<ReferenceImportErrorCode, ImportRefusal>> = {
  document_too_large: 'too_large',
  empty_document: 'empty',
}

function readDocx(bytes: Uint8Array, language: ProjectLanguage): ParsedChapter[] {
  try {
    return parseDocxManuscript(bytes, language)
  } catch (error) {
    return refuseManuscript((error instanceof ReferenceImportError && REASONS[error.code]) || 'damaged')
  }
}

function splitText(
  { text, format }: { text: string; format: 'txt' | 'md' },
  language: ProjectLanguage,
  pattern: RegExp | undefined,
): ParsedChapter[] {
  if (text.includes('\0')) refuseManuscript('damaged')
  const plain = withPlainLineEnds(text.startsWith('\ufeff') ? text.slice(1) : text)
  const isMarkdown = format === 'md'
  return splitIntoChapters(plain, { language, markdown: isMarkdown, pattern }).map(({ title, body }) => ({
    title: isMarkdown ? withoutEscapes(title) : title,
    body: withoutLayout(isMarkdown ? withoutEscapes(body) : body),
  }))
}

/** A backslash in Markdown only says that the next character is no markup, or that a line ends there. */
const withoutEscapes = (markdown: string) => markdown.replace(/\\([!-/:-@[-`{-~]|(?=\n))/g, '$1')

function applyEdits(
  chapters: readonly ParsedChapter[],
  edits: readonly ImportChapterEdit[],
): ParsedChapter[] {
  if (edits.length !== chapters.length || edits[0]?.mergeWithPrevious) refuseManuscript('outdated_preview')
  const kept: { title: string; bodies: string[]; blocks: ParsedChapter['blocks'] }[] = []
  chapters.forEach(({ body, blocks }, at) => {
    const title = edits[at]?.title.trim() ?? ''
    if (title === '' || title.length > CHAPTER_TITLE_MAX_CHARS) refuseManuscript('outdated_preview')
    const previous = kept.at(-1)
    if (!previous || !edits[at]?.mergeWithPrevious) {
      kept.push({ title, bodies: body ? [body] : [], blocks })
      return
    }
    previous.bodies.push(body ? `${title}\n${body}` : title)
    if (previous.blocks && blocks) {
      previous.blocks = [...previous.blocks, { type: 'heading', tag: 'h1', text: title }, ...blocks]
    }
  })
  return kept.map(({ title, bodies, blocks }) => ({
    title,
    body: bodies.join('\n\n'),
    ...(blocks && { blocks }),
  }))
}
