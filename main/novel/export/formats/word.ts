import { AlignmentType, Document, HeadingLevel, type IParagraphOptions, Packer, Paragraph } from 'docx'
import type { ExportBlock, ExportOptions } from '../../../../shared/novel/index.ts'
import type { NovelDocument } from '../novel-document.ts'
import { speakable } from './xml-text.ts'

const FIRST_LINE_INDENT = 480
const LINE_SPACING = 360

export function formatNovelAsDocx(document: NovelDocument, options: ExportOptions = {}): Promise<Uint8Array> {
  const { title, author } = document
  const creator = speakable(author) || 'Larkspindle'
  const file = new Document({
    creator,
    lastModifiedBy: creator,
    title: speakable(title),
    sections: [{ children: [...paragraphsOf(document, options)] }],
  })
  return Packer.toBuffer(file)
}

const paragraph = (text: string, look: IParagraphOptions = {}) =>
  new Paragraph({ ...look, ...(text && { text: speakable(text) }) })

function* paragraphsOf(document: NovelDocument, options: ExportOptions): Generator<Paragraph> {
  const { includeTitlePage = true, includeChapterTitles = true } = options
  if (includeTitlePage) {
    const alignment = AlignmentType.CENTER
    yield paragraph(document.title, { heading: HeadingLevel.TITLE, alignment })
    if (document.author) yield paragraph(document.author, { alignment })
  }
  for (const [at, chapter] of document.chapters.entries()) {
    const pageBreakBefore = at > 0 || includeTitlePage
    if (includeChapterTitles) {
      yield paragraph(chapter.title, { heading: HeadingLevel.HEADING_1, pageBreakBefore })
    } else if (pageBreakBefore) yield paragraph('', { pageBreakBefore })
    for (const block of chapter.blocks) yield paragraph(block.text, lookOf(block))
  }
}

/** A heading stands below the title of its chapter. */
const HEADINGS = [
  HeadingLevel.HEADING_2,
  HeadingLevel.HEADING_3,
  HeadingLevel.HEADING_4,
  HeadingLevel.HEADING_5,
  HeadingLevel.HEADING_6,
]

const lookOf = (block: ExportBlock): IParagraphOptions =>
  block.type === 'heading'
    ? { heading: HEADINGS[block.level - 1] ?? HeadingLevel.HEADING_6 }
    : { indent: { firstLine: FIRST_LINE_INDENT }, spacing: { line: LINE_SPACING } }
