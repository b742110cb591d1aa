/*
 * Shows how an export will begin by cutting the novel down to a small copy first and then
 * rendering that copy, so the cost does not grow with the book. Text and Markdown use the real
 * exporters; the other formats get an approximation in plain paragraphs.
 */
import type { ExportFormat, ExportOptions } from '../../../shared/novel/index.ts'
import { markdownParts } from './formats/markdown.ts'
import { txtParts } from './formats/plain-text.ts'
import type { NovelDocument } from './novel-document.ts'

const EXCERPT_CHARS = 1600
const EXCERPT_BLOCKS = 8
const NOTE_CHARS = 300

/** How the file will begin, as plain text. */
export function excerptOf(
  document: NovelDocument,
  format: ExportFormat,
  options: ExportOptions = {},
): string {
  // The spreads leave the caller's document untouched. Eight blocks of 1600 characters can still
  // make 12,800, hence the second cut after rendering.
  const beginning: NovelDocument = {
    ...document,
    chapters: document.chapters.slice(0, 1).map((chapter) => ({
      ...chapter,
      authorNote: chapter.authorNote.slice(0, NOTE_CHARS),
      blocks: chapter.blocks
        .slice(0, EXCERPT_BLOCKS)
        .map((block) => ({ ...block, text: block.text.slice(0, EXCERPT_CHARS) })),
    })),
  }
  return textOf(beginning, format, options).slice(0, EXCERPT_CHARS)
}

function textOf(document: NovelDocument, format: ExportFormat, options: ExportOptions): string {
  if (format === 'txt') return [...txtParts(document, options)].join('')
  if (format === 'markdown') return [...markdownParts(document, options)].join('')
  // Only docx and epub are left here, which the narrower parameter type has the compiler check.
  return richFormatExcerpt(document, format, options)
}

function richFormatExcerpt(
  { title, author, chapters }: NovelDocument,
  format: 'docx' | 'epub',
  { includeTitlePage = true, includeChapterTitles = true }: ExportOptions,
): string {
  const paragraphs = [
    ...(format === 'docx' && includeTitlePage ? [title, author] : []),
    ...chapters.flatMap((chapter) => [
      includeChapterTitles ? chapter.title : '',
      ...chapter.blocks.map(({ text }) => text),
    ]),
  ]
  // Drops switched-off or missing titles and empty blocks, which would otherwise leave wide gaps.
  return paragraphs.filter((paragraph) => paragraph !== '').join('\n\n')
}
