import {
  MANUSCRIPT_IMPORT_MAX_BYTES,
  type ManuscriptSource,
  type ProjectLanguage,
} from '../../../shared/novel/index.ts'
import { decodeAnyText } from '../../../shared/text/index.ts'

/** "misnamed" is a file that holds something else than its name says. */
export type UnreadableManuscript = 'unknown_format' | 'misnamed' | 'too_large' | 'damaged'

export class UnreadableManuscriptError extends Error {
  override name = 'UnreadableManuscriptError'
  readonly reason: UnreadableManuscript
  constructor(reason: UnreadableManuscript) {
    super(`The manuscript cannot be read: ${reason}`)
    this.reason = reason
  }
}

function refuse(reason: UnreadableManuscript): never {
  throw new UnreadableManuscriptError(reason)
}

/** A character takes no more than this in any encoding. */
const MAX_BYTES_PER_CHARACTER = 4

export interface ReadManuscript {
  source: ManuscriptSource
  /** What the text was read in, as people write it. Absent where there was nothing to guess. */
  encoding?: string
}

/** Reads the file that an author has picked; `language` is what its text is most likely written in. */
export async function readManuscript(file: File, language: ProjectLanguage): Promise<ReadManuscript> {
  const format = /\.(txt|md|docx)$/i.exec(file.name)?.[1]?.toLowerCase() ?? refuse('unknown_format')
  const isDocx = format === 'docx'
  const maxBytes = MANUSCRIPT_IMPORT_MAX_BYTES * (isDocx ? 1 : MAX_BYTES_PER_CHARACTER)
  if (file.size > maxBytes) refuse('too_large')
  // Fails when the file has been changed or moved since it was picked. Whoever picks it again gets it as it is now.
  const bytes = new Uint8Array(await file.arrayBuffer())
  const isArchive = startsWith(bytes, 'PK\u0003\u0004')
  if (isDocx) return isArchive ? { source: { format, bytes } } : refuse('misnamed')
  if (isArchive || startsWith(bytes, '%PDF-')) refuse('misnamed')
  const { text, encoding } = (await decodeAnyText(bytes, language)) ?? refuse('damaged')
  return {
    source: { format: format === 'md' ? 'md' : 'txt', text },
    ...(encoding !== 'utf-8' && { encoding: displayName(encoding) }),
  }
}

const displayName = (encoding: string) =>
  /^(?:windows|shift|big5|macintosh)/.test(encoding)
    ? encoding.replace(/^./, (letter) => letter.toUpperCase()).replace('_jis', '_JIS')
    : encoding.toUpperCase()

const startsWith = (bytes: Uint8Array, mark: string) =>
  Array.from(mark, (character) => character.charCodeAt(0)).every((byte, at) => bytes[at] === byte)
