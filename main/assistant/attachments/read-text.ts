import { open, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { PlainTextIndex, TextPlace } from '../../novel/manuscripts/index.ts'
import { isMissing, type LocalDatabase } from '../../runtime/index.ts'
import { readLanguage } from './attachments.ts'
import { getSessionAttachmentDir, textPlaceOf } from './folder.ts'
import { makePlainText, type PlainTextMaker } from './text-thread.ts'

/** A file of the author's, ready to be read from anywhere in it. */
export interface OpenAttachment {
  index: PlainTextIndex
  /** Where its whole text lies. */
  textPath: string
  /** So many characters from there on. */
  read(offset: number, length: number): Promise<string>
  /** The character with which a line begins; lines count from 1. */
  offsetOfLine(line: number): Promise<number>
}

/** Makes the text anew if a crash came between. Throws when the file can't be read any more. */
export async function openAttachment(
  database: LocalDatabase,
  sessionId: string,
  file: string,
  makeText: PlainTextMaker = makePlainText,
): Promise<OpenAttachment> {
  const folder = getSessionAttachmentDir(sessionId)
  const place = textPlaceOf(folder, file)
  const index = (await readIndex(place)) ?? (await makeIndex())
  const textPath = `${place}.txt`

  async function makeIndex(): Promise<PlainTextIndex> {
    const language = database.read((db) => readLanguage(db, sessionId))
    const made = await makeText({ name: file, source: join(folder, file), place, language })
    if (!made.ok) throw new Error('code' in made ? made.code : made.error)
    return made.index
  }

  async function read(offset: number, length: number): Promise<string> {
    const { places, bytes, characters } = index
    const end = Math.min(offset + length, characters)
    if (end <= offset) return ''
    const from = places[lastPlace(places, (place) => place.offset <= offset)]!
    const to = places[lastPlace(places, (place) => place.offset < end) + 1]?.byte ?? bytes
    const text = await readBytes(textPath, from.byte, to)
    return text.slice(offset - from.offset, end - from.offset)
  }

  async function offsetOfLine(line: number): Promise<number> {
    const { places, characters } = index
    const at = lastPlace(places, (place) => place.line < line)
    if (line <= 1 || at < 0) return 0
    const { offset, line: known } = places[at]!
    const text = await read(offset, (places[at + 1]?.offset ?? characters) - offset)
    let start = 0
    for (let left = line - known; left > 0; left--) {
      start = text.indexOf('\n', start) + 1
      if (start === 0) return characters
    }
    return offset + start
  }

  return { index, textPath, read, offsetOfLine }
}

async function readIndex(place: string): Promise<PlainTextIndex | undefined> {
  try {
    return JSON.parse(await readFile(`${place}.json`, 'utf8')) as PlainTextIndex
  } catch (error) {
    if (isMissing(error)) return undefined
    throw error
  }
}

/** The last of those that are `before`, which all stand in front; -1 when none is. */
function lastPlace(places: readonly TextPlace[], isBefore: (place: TextPlace) => boolean): number {
  let low = 0
  let high = places.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (isBefore(places[middle]!)) low = middle + 1
    else high = middle
  }
  return low - 1
}

async function readBytes(path: string, from: number, to: number): Promise<string> {
  const file = await open(path, 'r')
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(to - from), 0, to - from, from)
    return buffer.toString('utf8', 0, bytesRead)
  } finally {
    await file.close()
  }
}
