/*
 * Turns a novel document into a plain text file piece by piece, so a caller can write it out
 * without first holding the whole text. `txtLines` decides the order of title page, chapters and
 * notes and yields lines without their endings; `txtParts` draws on it and adds what belongs to
 * the file as such, the mark at the start and the Windows line endings.
 */
import {
  type ExportOptions,
  renderBody,
  renderTitle,
  resolveExportPreset,
} from '../../../../shared/novel/index.ts'
import { fillCopy, TEXTS } from '../../../texts/index.ts'
import type { NovelDocument } from '../novel-document.ts'

/** Without it, Windows takes the text for one in the system's old encoding. */
const BOM = '\ufeff'
const RULE = '─'.repeat(16)
const DASHES = '———'

/** The lines of the file, laid out for the chosen platform; a line may hold line breaks of its own. */
export function* txtLines(document: NovelDocument, options: ExportOptions = {}): Generator<string> {
  const { includeTitlePage = true, includeChapterTitles = true, includeAuthorNotes = false } = options
  const preset = resolveExportPreset(options.exportPreset)
  const { title, author, language, chapters } = document
  const { titleLine, byline, aboutNotes, authorNote: noteLabel } = TEXTS[language].novel
  const hasNotes = includeAuthorNotes && chapters.some(({ authorNote }) => authorNote !== '')
  if (includeTitlePage) {
    yield fillCopy(titleLine, { title })
    if (author) yield fillCopy(byline, { author })
    if (hasNotes) yield* ['', aboutNotes]
    yield* ['', RULE]
  } else if (hasNotes) yield aboutNotes

  for (const [at, chapter] of chapters.entries()) {
    // The blank line parts a chapter from what precedes it, so without a title page the first
    // chapter gets none.
    if (at > 0 || includeTitlePage) yield ''
    if (includeChapterTitles) yield* [renderTitle(preset, chapter.number, chapter.title), '']
    const paragraphs = chapter.blocks.map(({ text }) => text)
    if (paragraphs.length) yield renderBody(preset, paragraphs)
    if (includeAuthorNotes && chapter.authorNote)
      yield* ['', `${DASHES} ${noteLabel} ${DASHES}`, chapter.authorNote]
  }
}

export function* txtParts(document: NovelDocument, options?: ExportOptions): Generator<string> {
  yield BOM
  // A body is one line here but may hold breaks between paragraphs, so the inner breaks are turned
  // too: 'a\nb' becomes 'a\r\nb\r\n'.
  for (const line of txtLines(document, options)) yield `${line.replaceAll('\n', '\r\n')}\r\n`
}
