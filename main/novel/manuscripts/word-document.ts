import { MANUSCRIPT_IMPORT_MAX_BYTES, type ProjectLanguage } from '../../../shared/novel/index.ts'
import { isArchive, readReferenceArchive } from './archive.ts'
import { CHAPTER_PATTERNS } from './headings.ts'
import { MANUSCRIPT_LIMITS, MANUSCRIPT_PREAMBLE_TITLES, refuse } from './limits.ts'
import type { HeadingTag, ManuscriptBlock, ParsedChapter } from './split-text.ts'
import { readWordNotes, readWordParagraphs, type WordParagraph } from './word-paragraphs.ts'

type Entries = ReadonlyMap<string, Uint8Array>

/**
 * The chapters of a DOCX manuscript, with the headings inside them. An empty paragraph is an empty block: only its author's
 * habit says what it means.
 */
export function parseDocxManuscript(bytes: Uint8Array, language: ProjectLanguage): ParsedChapter[] {
  if (bytes.length > MANUSCRIPT_IMPORT_MAX_BYTES) refuse('document_too_large')
  if (!isArchive(bytes)) refuse('invalid_document')
  const paragraphs = paragraphsAsSeen(readReferenceArchive(bytes, MANUSCRIPT_LIMITS))
  const preambleTitle = MANUSCRIPT_PREAMBLE_TITLES[language]
  const chapters = divide(paragraphs, preambleTitle, (text) =>
    CHAPTER_PATTERNS[language].test(text.normalize('NFC')),
  )
  if (!chapters.some(({ title, body }) => body !== '' || title !== preambleTitle)) refuse('empty_document')
  return chapters
}

export function docxChapters(entries: Entries, asSeen: boolean): ParsedChapter[] {
  const paragraphs = asSeen ? paragraphsAsSeen(entries) : readWordParagraphs(entries)
  return divide(
    paragraphs.filter(({ text }) => text !== ''),
    'Text',
  )
}

const paragraphsAsSeen = (entries: Entries): readonly WordParagraph[] =>
  readWordParagraphs(entries, readWordNotes(entries)).filter(
    ({ text, isContents, isInside }) => !isContents && (text !== '' || !isInside),
  )

const HEADING_TAGS: readonly HeadingTag[] = ['h1', 'h2', 'h3', 'h4', 'h5', 'h6']

/** `isTitle` finds the titles of chapters in a document whose author has given them no style. */
function divide(
  paragraphs: readonly WordParagraph[],
  preambleTitle: string,
  isTitle: (text: string) => boolean = () => false,
): ParsedChapter[] {
  const chapterLevel = [0, 1].find((level) =>
    paragraphs.some((paragraph) => paragraph.level === level && paragraph.text !== ''),
  )
  const chapters: ParsedChapter[] = []
  let title = preambleTitle
  let blocks: ManuscriptBlock[] = []
  let notes: readonly string[] = []
  let hasHeading = false
  const close = () => {
    while (blocks.at(-1)?.text === '') blocks.pop()
    if (notes.length) blocks.push(...['', ...notes].map((text) => ({ type: 'paragraph', text }) as const))
    if (!blocks.length && !hasHeading) return
    const texts = blocks.map(({ text }) => text).filter((text) => text !== '')
    chapters.push({ title, body: texts.join('\n\n'), blocks })
  }
  for (const { text, level, notes: own } of paragraphs) {
    const begins = chapterLevel === undefined ? isTitle(text) : level === chapterLevel
    if (begins && text !== '') {
      close()
      title = text
      blocks = []
      notes = own
      hasHeading = true
      continue
    }
    if (own.length) notes = [...notes, ...own]
    const tag = level === null || text === '' ? undefined : HEADING_TAGS[level - (chapterLevel ?? -1) - 1]
    if (text !== '' || blocks.length) {
      blocks.push(tag ? { type: 'heading', tag, text } : { type: 'paragraph', text })
    }
  }
  close()
  return chapters
}
