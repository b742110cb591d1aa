/*
 * Builds a Word file from a novel document. The look of titles and headings lives in the
 * document's styles, while indent and line spacing are set on the body paragraphs themselves. Text
 * passes through `speakable` on its way in, since a docx is XML inside and one forbidden character
 * would spoil it. The paragraphs are generated in reading order, gathered into one section and
 * packed into a buffer.
 */
import {
  AlignmentType,
  Document,
  HeadingLevel,
  type IParagraphOptions,
  type IStylesOptions,
  Packer,
  Paragraph,
} from 'docx'
import type { ExportBlock, ExportOptions, ProjectLanguage } from '../../../../shared/novel/index.ts'
import type { NovelDocument } from '../novel-document.ts'
import { speakable } from './xml-text.ts'

/**
 * In twentieths of a point: 480 is 24 points, the width of two full-width characters at the 12
 * points of the body.
 */
const FIRST_LINE_INDENT = 480
/**
 * In 240ths of a line, so 360 is one and a half lines.
 */
const LINE_SPACING = 360

export function formatNovelAsDocx(document: NovelDocument, options: ExportOptions = {}): Promise<Uint8Array> {
  const { title, author } = document
  // The fallback also serves an author made up only of characters that XML cannot hold, as the
  // check comes after the cleaning.
  const creator = speakable(author) || 'Larkspindle'
  const file = new Document({
    styles: stylesFor(document.language),
    creator,
    lastModifiedBy: creator,
    title: speakable(title),
    sections: [{ children: [...paragraphsOf(document, options)] }],
  })
  return Packer.toBuffer(file)
}

/** The serif that every computer of the country has; other letters stand in the one for all. */
const SERIFS: Partial<Record<ProjectLanguage, string>> = {
  'zh-CN': 'SimSun',
  'ja-JP': 'MS Mincho',
  'ko-KR': 'Batang',
}
const SERIF = 'Times New Roman'

/** As editors expect a manuscript: black, in 12 points. In the styles, so that whoever wants it otherwise changes it once. */
function stylesFor(language: ProjectLanguage): IStylesOptions {
  const font = { ascii: SERIF, hAnsi: SERIF, cs: SERIF, eastAsia: SERIFS[language] ?? SERIF }
  // Takes points and converts them: `size` counts half points and `spacing` twentieths, so
  // `title(16, 48)` gives a size of 32 and 960 before. `keepNext` keeps a heading from being left
  // alone at the foot of a page.
  const title = (points: number, before = 12) => ({
    run: { font, size: points * 2, bold: true, italics: false, color: '000000' },
    paragraph: { keepNext: true, spacing: { before: before * 20, after: 240 } },
  })
  return {
    default: {
      document: { run: { font, size: 24 } },
      title: title(22, 160),
      heading1: title(16, 48),
      heading2: title(14),
      heading3: title(12),
      heading4: title(12),
      heading5: title(12),
      heading6: title(12),
    },
  }
}

/**
 * Empty text adds no `text` at all, which leaves a bare paragraph that can still carry a page
 * break.
 */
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
    // The first chapter breaks only after a title page; otherwise the file would open with an
    // empty page.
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

/**
 * Level 1 becomes HEADING_2 and level 5 HEADING_6; deeper levels run past the list and stay at
 * HEADING_6.
 */
const lookOf = (block: ExportBlock): IParagraphOptions =>
  block.type === 'heading'
    ? { heading: HEADINGS[block.level - 1] ?? HeadingLevel.HEADING_6 }
    : { indent: { firstLine: FIRST_LINE_INDENT }, spacing: { line: LINE_SPACING } }
