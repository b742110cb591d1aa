/*
 * Turns a manuscript into a list of chapters and applies the author's edits to it. A Word file is
 * divided by its parser and keeps its blocks, while plain text and Markdown are divided by
 * headings, wording or a pattern. Both then pass through the same steps for contents, repeated
 * titles, volumes and the title page. Edits are matched to chapters by position alone, so the same
 * source, language and pattern must lead to the same list each time. Input that cannot be used
 * ends in a refusal with a reason.
 */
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
import { withoutLayouts } from '../documents/body/layout.ts'
import {
  joinWrappedLines,
  type ManuscriptBlock,
  type ParsedChapter,
  parseDocxManuscript,
  ReferenceImportError,
  type ReferenceImportErrorCode,
  splitIntoChapters,
  splitManuscriptText,
  withoutEscapes,
  withPlainLineEnds,
} from '../manuscripts/index.ts'
import { refuseManuscript } from './refusal.ts'
import { markTitlePage } from './title-page.ts'
import { type FoundChapter, gatherVolumes, withoutContents, withoutRepeatedTitles } from './volumes.ts'

export interface SplitJob {
  source: ManuscriptSource
  language: ProjectLanguage
  patternSource?: string | undefined
  /** What the author made of the chapters that an equal job without edits found. */
  chapterEdits?: ImportChapterEdit[]
}

/** Finds the chapters of a manuscript, as the author wants them. */
export function splitManuscript({ source, language, patternSource, chapterEdits }: SplitJob): FoundChapter[] {
  // Compiled before the format is looked at, so a broken pattern refuses a Word or Markdown file
  // as well, although only plain text is divided by it.
  const pattern = patternSource ? compilePattern(patternSource) : undefined
  const divided =
    source.format === 'docx' ? readDocx(source.bytes, language) : splitText(source, language, pattern)
  // gatherVolumes takes an empty body as a sign of a volume, so contents and repeated titles,
  // which are empty chapters too, have to go first. markTitlePage comes last because it uses the
  // book name found there.
  const chapters = markTitlePage(
    gatherVolumes(withoutRepeatedTitles(withoutContents(divided)), language),
    language,
  )
  if (chapters.length > MANUSCRIPT_IMPORT_MAX_CHAPTERS) refuseManuscript('too_many_chapters')
  const length = chapters.reduce((sum, { body }) => sum + body.length, 0)
  if (length > MANUSCRIPT_IMPORT_MAX_BYTES) refuseManuscript('too_large')
  if (!chapters.some(({ body }) => body.trim() !== '')) refuseManuscript('empty')
  return chapterEdits ? applyEdits(chapters, chapterEdits) : chapters
}

const BODY_PREVIEW_CHARS = 120

/**
 * Optional marks are left off when they are not set. The count is that of the whole body in UTF-16
 * code units: a body of 500 has a preview of at most 120 and a charCount of 500.
 */
export const previewOf = ({ title, body, ...found }: FoundChapter): ImportPreviewChapter => ({
  title,
  ...(found.book && { book: found.book }),
  ...(found.volume && { volume: found.volume }),
  ...(found.isTitlePage && { isTitlePage: true }),
  ...(found.hasLook && { hasLook: true }),
  // Half of a character of two code units would show as a question mark.
  bodyPreview: body.slice(0, BODY_PREVIEW_CHARS).replace(/[\ud800-\udbff]$/, ''),
  charCount: body.length,
})

function compilePattern(source: string): RegExp {
  try {
    // With the m flag, ^ and $ match at each line and not only at the ends of the text.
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
    return withoutEmptyLayout(parseDocxManuscript(bytes, language))
  } catch (error) {
    return refuseManuscript((error instanceof ReferenceImportError && REASONS[error.code]) || 'damaged')
  }
}

/** Many press Enter twice after each paragraph, others only where a scene ends. */
function withoutEmptyLayout(chapters: ParsedChapter[]): ParsedChapter[] {
  for (const chapter of chapters) chapter.title = chapter.title.replace(/[ \t\n\u00a0]+/g, ' ')
  const isSimple = ({ text }: ManuscriptBlock) => text !== '' && !text.includes('\n')
  if (chapters.every(({ blocks = [] }) => blocks.every(isSimple))) return chapters
  // Each block becomes exactly one line, its own breaks turned into spaces, so that blocksIn can
  // match the lines that are left to their blocks.
  const texts = chapters.map(({ blocks = [] }) =>
    blocks.map(({ text }) => text.replaceAll('\n', ' ')).join('\n'),
  )
  return withoutLayouts(texts).map((text, at) => {
    const chapter = chapters[at]!
    const { blocks = [] } = chapter
    const left = text === texts[at] ? blocks : blocksIn(text.split('\n'), blocks)
    return { ...chapter, blocks: inLines(left) }
  })
}

const EMPTY: ManuscriptBlock = { type: 'paragraph', text: '' }

/** The blocks whose texts are left, with as many empty ones between them. */
function blocksIn(lines: readonly string[], blocks: readonly ManuscriptBlock[]): ManuscriptBlock[] {
  const written = blocks.filter(({ text }) => text !== '').values()
  // Each line with text takes the next block with text: from the blocks A, empty, empty, B, the
  // lines A, empty, B give A, one empty block and B. This needs lines with text to keep their
  // number and order.
  return lines.flatMap((line) => (line ? (written.next().value ?? []) : EMPTY))
}

/** The editor has a paragraph for each line, so an empty one has to part two stanzas. */
const inLines = (blocks: readonly ManuscriptBlock[]): ManuscriptBlock[] =>
  blocks.flatMap((block, at) => {
    if (!block.text.includes('\n')) return block
    const lines = block.text.split('\n').map((text) => ({ ...block, text: text.trim() }))
    // A block with the lines a and b followed by one with c and d gives a, b, an empty block, c
    // and d.
    return blocks[at - 1]?.text.includes('\n') ? [EMPTY, ...lines] : lines
  })

function splitText(
  { text, format }: { text: string; format: 'txt' | 'md' },
  language: ProjectLanguage,
  pattern: RegExp | undefined,
): ParsedChapter[] {
  if (text.includes('\0')) refuseManuscript('damaged')
  // FRONT_MATTER matches only at the very first character, so a byte order mark in front would
  // hide it.
  const plain = withPlainLineEnds(text.startsWith('\ufeff') ? text.slice(1) : text)
  const isMarkdown = format === 'md'
  const divide = () => {
    if (isMarkdown)
      return withNamed(
        splitIntoChapters(plain.replace(FRONT_MATTER, ''), { language, markdown: true }),
        language,
      )
    return pattern ? splitIntoChapters(plain, { language, pattern }) : splitManuscriptText(plain, language)
  }
  const chapters = divide()
  // Escapes go only after the division, so that an escaped # is not taken for the mark of a
  // heading.
  const asWritten = (written: string) => (isMarkdown ? withoutEscapes(written) : written)
  const bodies = joinWrappedLines(
    chapters.map(({ body }) => body),
    isMarkdown,
  )
  return withoutLayouts(bodies.map(asWritten)).map((body, at) => ({
    ...chapters[at],
    title: asWritten(chapters[at]!.title),
    body: body.trim(),
  }))
}

/** Where only the parts of a book are marked as headings, its chapters are told by their words, as in a Word file. */
function withNamed(marked: ParsedChapter[], language: ProjectLanguage): ParsedChapter[] {
  const divided = marked.map((chapter) => {
    const inside = splitIntoChapters(chapter.body, { language })
    const opening = inside[0]?.isOpening ? inside.shift() : undefined
    const below = inside.map((one) => ({ ...one, level: (chapter.level ?? 0) + 1 }))
    // The marked heading keeps the text before its first named chapter, or an empty body, by which
    // gatherVolumes can know it as a volume. An opening with nothing left of its own is dropped.
    const above = chapter.isOpening && !opening ? [] : [{ ...chapter, body: opening?.body ?? '' }]
    return { above, below }
  })
  const found = divided.reduce((sum, { below }) => sum + below.length, 0)
  // Three marked parts with 30 named chapters inside are divided further, into 33 entries. Ten
  // marked chapters in which two lines merely read like headings stay ten.
  return found > marked.length ? divided.flatMap(({ above, below }) => [...above, ...below]) : marked
}

/** What writing programs note down about the text in front of it: lines with a name and a value between two rules. */
const FRONT_MATTER =
  /^---[^\S\n]*\n(?=[^\s:][^:\n]*:)(?:(?:[^\s:][^:\n]*:(?:\s.*)?|[-#\s].*|)\n)+?(?:---|\.\.\.)[^\S\n]*(?:\n|$)/

function applyEdits(chapters: readonly FoundChapter[], edits: readonly ImportChapterEdit[]): FoundChapter[] {
  if (edits.length !== chapters.length || edits[0]?.mergeWithPrevious) refuseManuscript('outdated_preview')
  const kept: { title: string; bodies: string[]; blocks: ParsedChapter['blocks']; volume?: string }[] = []
  /** Of a chapter that was merged or left out: its volume begins with the next one. */
  let openVolume: string | undefined
  // A chapter without a volume of its own takes over the open one: if the chapter that begins
  // Volume 2 is left out, the next one kept on its own begins it.
  chapters.forEach(({ body, blocks, volume = openVolume }, at) => {
    if (edits[at]?.isLeftOut) {
      openVolume = volume
      return
    }
    const title = edits[at]?.title.trim() ?? ''
    if (title === '' || title.length > CHAPTER_TITLE_MAX_CHARS) refuseManuscript('outdated_preview')
    const previous = kept.at(-1)
    // When all chapters before it were left out, there is nothing to merge with, and the chapter
    // stands on its own.
    if (!previous || !edits[at]?.mergeWithPrevious) {
      kept.push({ title, bodies: body ? [body] : [], blocks, ...(volume && { volume }) })
      openVolume = undefined
      return
    }
    openVolume = volume
    // The title of a merged chapter stays in the text as a line above its body, and in the blocks
    // as a heading.
    previous.bodies.push(body ? `${title}\n${body}` : title)
    if (previous.blocks && blocks) {
      previous.blocks = [...previous.blocks, { type: 'heading', tag: 'h1', text: title }, ...blocks]
    }
  })
  if (!kept.length) refuseManuscript('empty')
  // Merged bodies are parted by an empty line, and empty ones were never added, so no stray gap
  // opens the text.
  return kept.map(({ bodies, blocks, ...chapter }) => ({
    ...chapter,
    body: bodies.join('\n\n'),
    ...(blocks && { blocks }),
  }))
}
