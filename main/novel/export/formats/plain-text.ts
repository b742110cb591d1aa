import {
  type ExportOptions,
  renderBody,
  renderTitle,
  resolveExportPreset,
} from '../../../../shared/novel/index.ts'
import type { NovelDocument } from '../novel-document.ts'

/** Without it, Windows takes the text for one in the system's old encoding. */
const BOM = '\ufeff'
const RULE = '─'.repeat(16)
const ARCHIVAL_HEADER =
  '【导出说明】本文件包含「作者的话」归档内容。发布时请使用平台专用的「作者有话说 / 作家的话」入口填写，不要粘贴进正文。'
const AUTHOR_NOTE_LABEL = '——— 作者的话（归档，请勿粘贴进正文）———'

/** The lines of the file, laid out for the chosen platform; a line may hold line breaks of its own. */
export function* txtLines(document: NovelDocument, options: ExportOptions = {}): Generator<string> {
  const { includeTitlePage = true, includeChapterTitles = true, includeAuthorNotes = false } = options
  const preset = resolveExportPreset(options.exportPreset)
  const { title, author, description, chapters } = document
  const hasNotes = includeAuthorNotes && chapters.some(({ authorNote }) => authorNote !== '')
  if (includeTitlePage) {
    yield `《${title}》`
    if (author) yield `作者：${author}`
    if (description) yield* ['', description]
    if (hasNotes) yield* ['', ARCHIVAL_HEADER]
    yield* ['', RULE]
  } else if (hasNotes) yield ARCHIVAL_HEADER

  for (const [at, chapter] of chapters.entries()) {
    if (at > 0 || includeTitlePage) yield ''
    if (includeChapterTitles) yield* [renderTitle(preset, chapter.number, chapter.title), '']
    const paragraphs = chapter.blocks.map(({ text }) => text)
    if (paragraphs.length) yield renderBody(preset, paragraphs)
    if (includeAuthorNotes && chapter.authorNote) yield* ['', AUTHOR_NOTE_LABEL, chapter.authorNote]
  }
}

export function* txtParts(document: NovelDocument, options?: ExportOptions): Generator<string> {
  yield BOM
  for (const line of txtLines(document, options)) yield `${line.replaceAll('\n', '\r\n')}\r\n`
}
