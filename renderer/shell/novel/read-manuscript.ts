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
  /** So many damaged characters show as "\ufffd". */
  lostCharacters?: number
}

/** Reads the file that an author has picked; `language` is what its text is most likely written in. */
export async function readManuscript(file: File, language: ProjectLanguage): Promise<ReadManuscript> {
  const format = /\.(txt|md|docx)$/i.exec(file.name)?.[1]?.toLowerCase() ?? refuse('unknown_format')
  const isDocx = format === 'docx'
  const maxBytes = MANUSCRIPT_IMPORT_MAX_BYTES * (isDocx ? 1 : MAX_BYTES_PER_CHARACTER)
  if (file.size > maxBytes) refuse('too_large')
  // Fails when the file has been changed or moved since it was picked. Whoever picks it again gets it as it is now.
  const bytes = new Uint8Array(await file.arrayBuffer())
  const head = String.fromCharCode(...bytes.subarray(0, 100))
  const isArchive = head.startsWith(ARCHIVE)
  if (isDocx) {
    // Books and documents of other programs are archives, too, and name their type first.
    const isOther = !isArchive || head.startsWith('mimetype', 30)
    return isOther ? refuse('misnamed') : { source: { format, bytes } }
  }
  if (isArchive || head.startsWith(OLD_WORD_DOCUMENT) || MARKED_UP.test(head)) refuse('misnamed')
  const { text, encoding, lost } = (await decodeAnyText(bytes, language)) ?? refuse('damaged')
  return {
    source: { format: format === 'md' ? 'md' : 'txt', text },
    ...(encoding !== 'utf-8' && { encoding: displayName(encoding) }),
    ...(lost > 0 && { lostCharacters: lost }),
  }
}

const ARCHIVE = 'PK\u0003\u0004'
const OLD_WORD_DOCUMENT = '\u00d0\u00cf\u0011\u00e0'
const MARKED_UP = /^(?:\xef\xbb\xbf)?\s*(?:%PDF-|%!PS|\{\\rtf|<!doctype html|<html|<\?xml)/i

const displayName = (encoding: string) =>
  /^(?:windows|shift|big5|macintosh)/.test(encoding)
    ? encoding.replace(/^./, (letter) => letter.toUpperCase()).replace('_jis', '_JIS')
    : encoding.toUpperCase()
