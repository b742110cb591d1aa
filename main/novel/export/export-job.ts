/*
 * Turns one export job into a file or a preview text. A single read transaction gives the chapter
 * count and the source of the document; the document is then either cut to an excerpt or turned
 * into parts that are appended to the target. Whether targetPath is set decides between the two,
 * and the connection is closed on both ways, also after an error.
 */
import { open } from 'node:fs/promises'
import Database from 'better-sqlite3'
import type { ExportFormat, ExportOptions, ExportPreview } from '../../../shared/novel/index.ts'
import { excerptOf } from './excerpt.ts'
import { markdownParts } from './formats/markdown.ts'
import { txtParts } from './formats/plain-text.ts'
import { buildNovelDocument, type NovelDocument } from './novel-document.ts'
import { readExportSource, readTxtExportPlan } from './read-novel.ts'

export interface ExportJob {
  dbPath: string
  projectId: string
  format: ExportFormat
  options?: ExportOptions | undefined
  /** A new file; absent for a preview. */
  targetPath?: string
}

export interface ExportResult {
  chapterCount: number
  empty: boolean
  preview?: ExportPreview
}

/** Reads the novel on a connection of its own, as last committed, and writes the file or says how it would begin. */
export async function runExportJob({
  dbPath,
  projectId,
  format,
  options = {},
  targetPath,
}: ExportJob): Promise<ExportResult> {
  const connection = new Database(dbPath, { readonly: true, fileMustExist: true })
  try {
    const { chapterIds } = options
    // A preview needs just the beginning. Its chapterCount comes from the plan and not from the
    // chapters read here, so a novel of four chapters still reports 4.
    const limit = targetPath ? -1 : 1
    // One transaction: what is written meanwhile belongs to the next export.
    const read = connection.transaction(() => ({
      plan: readTxtExportPlan(connection, projectId, chapterIds),
      source: readExportSource(connection, projectId, { ...(chapterIds && { chapterIds }), limit }),
    }))
    // transaction() has only wrapped the function; the reads happen in this call.
    const { plan, source } = read()
    if (!plan || !source) throw new Error('Project does not exist.')
    const { chapterCount } = plan
    const empty = chapterCount === 0
    const document = buildNovelDocument(source.project, source.chapters, options)
    if (!targetPath) {
      const text = excerptOf(document, format, options)
      return { chapterCount, empty, preview: { title: document.title, chapterCount, text } }
    }
    // A novel without text creates no file, so callers have to look at `empty` before they touch
    // targetPath.
    if (!empty) await streamToFile(targetPath, await partsOf(document, format, options))
    return { chapterCount, empty }
  } finally {
    connection.close()
  }
}

type Parts = Iterable<string | Uint8Array>

async function partsOf(
  document: NovelDocument,
  format: ExportFormat,
  options: ExportOptions,
): Promise<Parts> {
  if (format === 'txt') return txtParts(document, options)
  if (format === 'markdown') return markdownParts(document, options)
  if (format === 'docx') {
    // Loaded only when this format is asked for; the whole file comes back as a single part.
    const { formatNovelAsDocx } = await import('./formats/word.ts')
    return [await formatNovelAsDocx(document, options)]
  }
  if (format === 'epub') {
    const { formatNovelAsEpub } = await import('./formats/electronic-book.ts')
    return [await formatNovelAsEpub(document, options)]
  }
  throw new Error(`Unsupported worker export format: ${String(format)}`)
}

/**
 * Counted in UTF-16 units, not bytes. Short paragraphs gather up to this length, which saves an
 * append for each of them.
 */
const CHUNK_CHARS = 1_000_000

/** Writes the parts one after another; the file is on the disk when this resolves. */
export async function streamToFile(path: string, parts: Parts): Promise<void> {
  // 'wx' fails if the path already exists, so an existing file is never overwritten here.
  const file = await open(path, 'wx')
  try {
    let waiting = ''
    for (const part of parts) {
      if (typeof part === 'string') waiting += part
      else await file.appendFile(part)
      if (waiting.length < CHUNK_CHARS) continue
      await file.appendFile(waiting)
      waiting = ''
    }
    await file.appendFile(waiting)
    await file.sync()
  } finally {
    await file.close()
  }
}
