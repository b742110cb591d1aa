import { mkdir, open, rename } from 'node:fs/promises'
import { dirname } from 'node:path'
import { REFERENCE_MAX_FILE_BYTES } from '../../../shared/research/books.ts'
import { decodeAnyText, type Language } from '../../../shared/text/index.ts'
import { isArchive } from './archive.ts'
import { refuse } from './limits.ts'
import { parseReferenceDocument, type ReferenceJob } from './reference-document.ts'
import { withPlainLineEnds } from './texts.ts'

// What a file says, as one text in which one can search and from which one can read any part at once.

interface TextSection {
  title: string
  /** Of what stands below the title: from which character and line on, and how many characters. */
  offset: number
  line: number
  length: number
}

/** Where reading can begin without reading everything before. */
export interface TextPlace {
  offset: number
  line: number
  byte: number
}

export interface PlainTextIndex {
  format: 'text' | 'epub' | 'docx'
  characters: number
  lines: number
  bytes: number
  places: TextPlace[]
  /** Of books and documents; a text is read by its characters or lines. */
  sections: TextSection[]
}

/** Characters between two places. */
const STRIDE = 16_384

/** Makes the text of a file, with composed accents, and what leads through it. */
async function readPlainText(
  job: ReferenceJob,
  language: Language,
): Promise<{ text: string; index: PlainTextIndex }> {
  const { format, text, sections } = await readFormat(job, language)
  const places: TextPlace[] = []
  let line = 1
  let byte = 0
  for (let offset = 0; offset < text.length;) {
    places.push({ offset, line, byte })
    const end = isHighSurrogate(text.charCodeAt(offset + STRIDE - 1)) ? offset + STRIDE - 1 : offset + STRIDE
    const piece = text.slice(offset, end)
    line += countLineEnds(piece)
    byte += Buffer.byteLength(piece)
    offset = end
  }
  const index = {
    format,
    characters: text.length,
    lines: line,
    bytes: byte,
    places,
    sections,
  } as const
  return { text, index }
}

async function readFormat(
  job: ReferenceJob,
  language: Language,
): Promise<{
  format: PlainTextIndex['format']
  text: string
  sections: TextSection[]
}> {
  const { name, bytes } = job
  if (bytes.length > REFERENCE_MAX_FILE_BYTES) refuse('document_too_large')
  const format = /\.(epub|docx)$/i.exec(name)?.[1]?.toLowerCase() as 'epub' | 'docx' | undefined
  if (!format) {
    const text = await readText(bytes, language)
    return { format: 'text', text, sections: [] }
  }
  const { chapters } = await parseReferenceDocument(job)
  const sections: TextSection[] = []
  let text = ''
  let line = 1
  for (const chapter of chapters) {
    const title = chapter.title.normalize('NFC').replace(/\s+/g, ' ')
    const body = chapter.body.normalize('NFC')
    sections.push({
      title,
      offset: text.length + title.length + 1,
      line: line + 1,
      length: body.length,
    })
    const whole = `${title}\n${body}\n\n`
    text += whole
    line += countLineEnds(whole)
  }
  return { format, text, sections }
}

/** Formats that begin like a text and are none. */
const MARKED_UP = /^\s*(?:%PDF-|\{\\rtf|%!PS)/

async function readText(bytes: Uint8Array, language: Language): Promise<string> {
  const head = Buffer.from(bytes.subarray(0, 1024)).toString('latin1')
  if (MARKED_UP.test(head) || isArchive(bytes)) refuse('unsupported_format')
  // Whatever is no text has a form that nobody here knows.
  const { text } = (await decodeAnyText(bytes, language)) ?? refuse('unsupported_format')
  return text.trim() ? withPlainLineEnds(text.normalize('NFC')) : refuse('empty_document')
}

const isHighSurrogate = (code: number) => code >= 0xd800 && code < 0xdc00

function countLineEnds(text: string): number {
  let count = 0
  for (let at = text.indexOf('\n'); at >= 0; at = text.indexOf('\n', at + 1)) count++
  return count
}

/** Writes both beside each other. The index comes last: where there is one, the text is whole. */
export async function keepPlainText(
  job: ReferenceJob,
  { place, language }: { place: string; language: Language },
): Promise<PlainTextIndex> {
  const { text, index } = await readPlainText(job, language)
  await mkdir(dirname(place), { recursive: true, mode: 0o700 })
  await writeWhole(`${place}.txt`, text)
  await writeWhole(`${place}.json`, JSON.stringify(index))
  return index
}

/** As the program's own durable files; a thread would have to load all of its runtime for them. */
async function writeWhole(path: string, content: string): Promise<void> {
  const temporary = `${path}.tmp`
  const file = await open(temporary, 'w', 0o600)
  try {
    await file.writeFile(content)
    await file.sync()
  } finally {
    await file.close()
  }
  await rename(temporary, path)
}
