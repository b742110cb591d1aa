import { MANUSCRIPT_IMPORT_MAX_BYTES, type ProjectLanguage } from '../../../shared/novel/index.ts'
import { TEXTS } from '../../texts/index.ts'
import { isArchive, readReferenceArchive } from './archive.ts'
import { findHeadings, usualHeadings } from './find-headings.ts'
import { isHeading, isVolumeHeading } from './headings.ts'
import { MANUSCRIPT_LIMITS, refuse } from './limits.ts'
import { type HeadingTag, type ManuscriptBlock, namingLanguageOf, type ParsedChapter } from './split-text.ts'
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
  const preambleTitle = TEXTS[language].novel.preamble
  const chapters = divide(paragraphs, preambleTitle, language)
  if (!chapters.some(({ title, body }) => body !== '' || title !== preambleTitle)) refuse('empty_document')
  return chapters
}

export function docxChapters(entries: Entries, asSeen: boolean): ParsedChapter[] {
  const all = asSeen ? paragraphsAsSeen(entries) : readWordParagraphs(entries)
  const paragraphs = all.filter(({ text }) => text !== '')
  const language = asSeen ? namingLanguageOf(paragraphs.map(({ text }) => text).join('\n')) : undefined
  return divide(paragraphs, language ? TEXTS[language].novel.preamble : 'Text', language)
}

const paragraphsAsSeen = (entries: Entries): readonly WordParagraph[] =>
  readWordParagraphs(entries, readWordNotes(entries)).filter(
    ({ text, isContents, isInside }) => !isContents && (text !== '' || !isInside),
  )

const HEADING_TAGS: readonly HeadingTag[] = ['h1', 'h2', 'h3', 'h4', 'h5', 'h6']

/** Without a language only styles tell where chapters begin: so the first version divided books. */
function divide(
  paragraphs: readonly WordParagraph[],
  preambleTitle: string,
  language?: ProjectLanguage,
): ParsedChapter[] {
  const chapterLevel = findChapterLevel(paragraphs, language)
  const named = language ? findNamed(paragraphs, chapterLevel, language) : NONE
  const chapters: ParsedChapter[] = []
  let begun: Omit<ParsedChapter, 'body' | 'blocks'> = {
    title: preambleTitle,
    ...(language && { isOpening: true }),
  }
  let blocks: ManuscriptBlock[] = []
  let notes: readonly string[] = []
  let hasHeading = false
  const close = () => {
    while (blocks.at(-1)?.text === '') blocks.pop()
    if (notes.length) blocks.push(...['', ...notes].map((text) => ({ type: 'paragraph', text }) as const))
    if (!blocks.length && !hasHeading) return
    const texts = blocks.map(({ text }) => text).filter((text) => text !== '')
    chapters.push({ ...begun, body: texts.join('\n\n'), blocks })
  }
  for (const [at, paragraph] of paragraphs.entries()) {
    const { text, level, notes: own } = paragraph
    const begins = isStyled(paragraph, chapterLevel) || named.has(at)
    if (begins) {
      close()
      // What only its words tell stands below the titles that have a style.
      const place = level ?? (chapterLevel === undefined ? undefined : chapterLevel + 1)
      begun = { title: text, ...(place !== undefined && { level: place }) }
      blocks = []
      notes = own
      hasHeading = true
    }
    if (paragraph.hasLook) begun.hasLook = true
    if (begins) continue
    if (paragraph.isBookTitle && begun.isOpening) begun.book ??= text
    if (paragraph.isLink && begun.isOpening) begun.links = [...(begun.links ?? []), text]
    if (own.length) notes = [...notes, ...own]
    const tag = level === null || text === '' ? undefined : HEADING_TAGS[level - (chapterLevel ?? -1) - 1]
    if (text !== '' || blocks.length) {
      blocks.push(tag ? { type: 'heading', tag, text } : { type: 'paragraph', text })
    }
  }
  close()
  return chapters
}

const NONE: ReadonlySet<number> = new Set()

const isStyled = ({ text, level }: WordParagraph, chapterLevel: number | undefined) =>
  text !== '' && chapterLevel !== undefined && level !== null && level <= chapterLevel

/**
 * The places of the chapters where their words tell them, not their style: many authors give one to the titles of the book
 * and its parts alone, or a smaller one to the chapters.
 */
function findNamed(
  paragraphs: readonly WordParagraph[],
  chapterLevel: number | undefined,
  language: ProjectLanguage,
): ReadonlySet<number> {
  const texts = paragraphs.map(({ text }) => text.normalize('NFC'))
  const styled = paragraphs.filter((paragraph) => isStyled(paragraph, chapterLevel)).length
  // Below several titles with a style, a number alone is a scene.
  const found = styled > 1 ? usualHeadings(texts, language) : findHeadings(texts, language)
  const chapters = found.filter(
    (at) => !isStyled(paragraphs[at]!, chapterLevel) && !isVolumeHeading(texts[at]!, language),
  )
  return styled === 0 || chapters.length > styled ? new Set(found) : NONE
}

/** The level in the outline at which chapters begin; undefined where the author has given their titles no style. */
function findChapterLevel(
  paragraphs: readonly WordParagraph[],
  language: ProjectLanguage | undefined,
): number | undefined {
  const headings = paragraphs.filter(({ text, level }) => text !== '' && level !== null)
  const highest = [0, 1].find((wanted) => headings.some(({ level }) => level === wanted))
  if (highest === undefined || !language) return highest
  const isVolume = ({ text }: WordParagraph) => isVolumeHeading(text.normalize('NFC'), language)
  /** Of the whole book, or of a volume. */
  const isAboveChapters = (heading: WordParagraph) =>
    isVolume(heading) || (heading === headings[0] && !isHeading(heading.text.normalize('NFC'), language))
  const hasChaptersBelow = (wanted: number) => {
    const beside = headings.filter(({ level }) => level === wanted)
    // A prologue has nothing below it.
    const above = headings.filter(
      ({ level }, at) => level === wanted && (headings[at + 1]?.level ?? wanted) > wanted,
    )
    return (
      headings.filter(({ level }) => level === wanted + 1).length > 1 &&
      (beside.every(isAboveChapters) || (above.length > 0 && above.every(isVolume)))
    )
  }
  let chapterLevel = highest
  while (hasChaptersBelow(chapterLevel)) chapterLevel++
  return chapterLevel
}
