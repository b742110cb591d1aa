import {
  MANUSCRIPT_IMPORT_MAX_BYTES,
  type ManuscriptSource,
  type ProjectLanguage,
} from '../../../shared/novel/index.ts'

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
  const bytes = new Uint8Array(await file.arrayBuffer().catch(() => refuse('damaged')))
  const isArchive = startsWith(bytes, 'PK\u0003\u0004')
  if (isDocx) return isArchive ? { source: { format, bytes } } : refuse('misnamed')
  if (isArchive || startsWith(bytes, '%PDF-')) refuse('misnamed')
  const { text, encoding } = await decodeText(bytes, language)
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

async function decodeText(
  bytes: Uint8Array,
  language: ProjectLanguage,
): Promise<{ text: string; encoding: string }> {
  for (const encoding of ['utf-8', ...(await guessEncodings(bytes, language))]) {
    const text = decode(bytes, encoding)
    // Some encodings write an accent as a character of its own.
    if (text !== undefined) return { text: encoding === 'utf-8' ? text : text.normalize('NFC'), encoding }
  }
  return refuse('damaged')
}

/** Undefined when the bytes are no text in this encoding, or the browser does not know it. */
function decode(bytes: Uint8Array, encoding: string): string | undefined {
  try {
    const text = new TextDecoder(encoding, { fatal: true }).decode(bytes)
    return text.includes('\0') ? undefined : text
  } catch {
    return undefined
  }
}

/** What texts in a language were saved as before they were UTF-8. */
const USUAL_ENCODINGS: Partial<Record<ProjectLanguage, string>> = {
  'zh-CN': 'gb18030',
  'ja-JP': 'shift_jis',
  'ko-KR': 'euc-kr',
  'vi-VN': 'windows-1258',
  'th-TH': 'windows-874',
}

/** Names of the detector that browsers have under another one. */
const BROWSER_NAMES: Record<string, string> = {
  cp932: 'shift_jis',
  cp949: 'euc-kr',
  cp874: 'windows-874',
  macroman: 'macintosh',
  'utf-16-le': 'utf-16le',
  'utf-16-be': 'utf-16be',
}

const SAMPLE_BYTES = 200_000
const HALF_SURE = 0.5
/** In these any bytes are text, so the detector names them when it knows nothing better. */
const WESTERN = /^(?:windows-1252|iso-?8859-\d+|cp85\d|macintosh)$/

async function guessEncodings(bytes: Uint8Array, language: ProjectLanguage): Promise<string[]> {
  if (startsWith(bytes, '\u00ff\u00fe')) return ['utf-16le']
  if (startsWith(bytes, '\u00fe\u00ff')) return ['utf-16be']
  const { detectAll } = await import('jschardet')
  // Plain English in front says nothing.
  const from = Math.max(
    0,
    bytes.findIndex((byte) => byte >= 0x80 || byte === 0),
  )
  const start = from - (from % 2)
  const found = detectAll(bytes.subarray(start, start + SAMPLE_BYTES))
  const names = found.flatMap(({ encoding }) => {
    const name = encoding?.toLowerCase()
    return name ? [BROWSER_NAMES[name] ?? name] : []
  })
  const isLost = (found[0]?.confidence ?? 0) <= HALF_SURE && WESTERN.test(names[0] ?? 'windows-1252')
  const usual = USUAL_ENCODINGS[language]
  return isLost && usual ? [usual, ...names] : names
}
