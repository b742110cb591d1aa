import { createHash } from 'node:crypto'
import { isBesideChapters, isNumberedTitle } from '../../../shared/novel/index.ts'
import { decodeAnyText } from '../../../shared/text/index.ts'
import { TEXTS } from '../../texts/index.ts'
import { bufferOf, isArchive, readReferenceArchive } from './archive.ts'
import {
  type DocumentLimits,
  FIRST_PARSER_VERSION,
  REFERENCE_LIMITS,
  REFERENCE_PARSER_VERSION,
  refuse,
} from './limits.ts'
import {
  languageOf,
  namingLanguageOf,
  type ParsedChapter,
  splitIntoChapters,
  splitManuscriptText,
} from './split-text.ts'
import { decodeText, withoutEscapes, withPlainLineEnds } from './texts.ts'
import { docxChapters } from './word-document.ts'

const FORMATS = ['txt', 'md', 'epub', 'docx'] as const
type ReferenceFormat = (typeof FORMATS)[number]

export interface ReferenceJob {
  /** The name of the file, whose ending says what it is. */
  name: string
  bytes: Uint8Array
  /** How the author recognises a heading in plain text. */
  patternSource?: string
  /**
   * As the first version read books. By the hash of that text, a book that was brought then is known again; otherwise
   * documents are read as whoever opens them sees them, with their notes.
   */
  asFirst?: boolean
}

export interface ParsedReferenceDocument {
  /** Where the document says it itself. */
  title?: string
  author?: string
  format: ReferenceFormat
  parserVersion: string
  /** "text" when no division into chapters was found. */
  structure: 'text' | 'chapters'
  /** Equal for equal chapters. */
  contentHash: string
  chapters: { title: string; body: string }[]
}

const TITLE_CHARS = 500
/** What a document without any heading is called. */
const WHOLE_TITLES = ['Text', ...Object.values(TEXTS).map(({ novel }) => novel.preamble)]

/** Reads a book that an author looks things up in. */
export async function parseReferenceDocument(
  job: ReferenceJob,
  overrides: Partial<DocumentLimits> = {},
): Promise<ParsedReferenceDocument> {
  const limits = { ...REFERENCE_LIMITS, ...overrides }
  if (job.bytes.length > limits.maxInputBytes) refuse('document_too_large')
  const format = formatOf(job)
  const { title: bookTitle, author, ...read } = await readDocument(format, job, limits)
  const chapters = (job.asFirst ? read.chapters : withNamesOfParts(read.chapters))
    .map(({ title, body }) => ({
      title: title.trim().slice(0, TITLE_CHARS),
      body: body.replace(/\r\n?/g, '\n').trim(),
    }))
    .filter(({ body }) => body !== '')
  const [first] = chapters
  if (!first) return refuse('empty_document')
  const length = chapters.reduce((sum, { body }) => sum + body.length, 0)
  if (chapters.length > limits.maxChapters || length > limits.maxTextChars) refuse('document_too_large')
  return {
    ...(bookTitle && { title: bookTitle }),
    ...(author && { author }),
    format,
    parserVersion: job.asFirst ? FIRST_PARSER_VERSION : REFERENCE_PARSER_VERSION,
    structure: chapters.length === 1 && WHOLE_TITLES.includes(first.title) ? 'text' : 'chapters',
    contentHash: createHash('sha256').update(JSON.stringify(chapters)).digest('hex'),
    chapters,
  }
}

/** Where each part has a "Chapter 1", readers say in which. A part has nothing but its chapters below its title. */
function withNamesOfParts(chapters: readonly ParsedChapter[]): readonly ParsedChapter[] {
  const told = chapters.filter(({ body }) => body.trim() !== '').map(({ title }) => headOf(title))
  const heads = new Set(told)
  const again = new Set(told.filter((head, at) => told.indexOf(head) < at))
  // A long serial counts one or another chapter twice.
  if (again.size * 2 < heads.size) return chapters
  const isPart = ({ title, body }: ParsedChapter) =>
    body.trim() === '' && !isBesideChapters(title) && !isNumberedTitle(title)
  // One alone names the book.
  if (chapters.filter(isPart).length < 2) return chapters
  let part = ''
  return chapters.map((chapter) => {
    const { title } = chapter
    if (isPart(chapter)) part = title.trim()
    const isInPart = part && chapter.body.trim() !== '' && !isBesideChapters(title)
    return isInPart ? { ...chapter, title: `${part} · ${title}` } : chapter
  })
}

/** "Scene II" of "Scene II. The forest". */
const headOf = (title: string) =>
  title
    .trim()
    .split(/[\s.:：]+/, 2)
    .join(' ')

const OLD_OFFICE_FILE = 'd0cf11e0a1b11ae1'

function formatOf({ name, bytes }: ReferenceJob): ReferenceFormat {
  const ending = name.slice(name.lastIndexOf('.') + 1).toLowerCase()
  const head = Buffer.from(bytes.subarray(0, 1024))
  const isOldFile = head.toString('hex', 0, 8) === OLD_OFFICE_FILE
  // Word puts a document with a password into a file of the old form.
  if (isOldFile && bufferOf(bytes).includes('EncryptedPackage', 0, 'utf16le')) refuse('encrypted_document')
  const isForeign = /^\s*%PDF-/.test(head.toString('latin1')) || isOldFile
  return (isForeign ? undefined : FORMATS.find((format) => format === ending)) ?? refuse('unsupported_format')
}

async function readDocument(
  format: ReferenceFormat,
  { bytes, patternSource, asFirst = false }: ReferenceJob,
  limits: DocumentLimits,
): Promise<{ title?: string; author?: string; chapters: ParsedChapter[] }> {
  const isPacked = format === 'epub' || format === 'docx'
  if (isPacked !== isArchive(bytes)) refuse('invalid_document')
  if (format === 'docx') return { chapters: docxChapters(readReferenceArchive(bytes, limits), !asFirst) }
  if (format === 'epub') {
    const entries = readReferenceArchive(bytes, limits)
    // Its parser takes longer to load than the others together, and few threads need it.
    const { readElectronicBook } = await import('./electronic-book.ts')
    return readElectronicBook(entries, asFirst)
  }
  const text = (asFirst && decodeFirst(bytes)) || (await decodeBook(bytes))
  const pattern = compilePattern(patternSource)
  if (format === 'md') {
    const chapters = splitIntoChapters(text, { markdown: true })
    if (asFirst) return { chapters }
    return {
      chapters: chapters.map(({ title, body }) => ({
        title: withoutEscapes(title),
        body: withoutEscapes(body),
      })),
    }
  }
  if (pattern) return { chapters: splitIntoChapters(text, { pattern }) }
  const asAlways = asFirst ? splitIntoChapters(text) : []
  if (asAlways.length > 1) return { chapters: asAlways }
  return {
    chapters: asFirst
      ? splitIntoChapters(text, { language: languageOf(text) })
      : splitManuscriptText(text, namingLanguageOf(text)),
  }
}

/** Many novels are older than UTF-8, and are passed on as their country once saved texts. */
async function decodeBook(bytes: Uint8Array): Promise<string> {
  // Nobody says what language a book is in, so the bytes alone have to tell: English adds no guess to that.
  const found = (await decodeAnyText(bytes, 'en-US')) ?? refuse('invalid_document')
  return withPlainLineEnds(found.text)
}

/** Undefined for what is no Unicode. */
function decodeFirst(bytes: Uint8Array): string | undefined {
  try {
    return decodeText(bytes)
  } catch {
    return undefined
  }
}

function compilePattern(source: string | undefined): RegExp | undefined {
  try {
    return source ? new RegExp(source, 'm') : undefined
  } catch {
    return refuse('invalid_document')
  }
}
