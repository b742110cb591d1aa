import type { Language } from './language.ts'

export interface DecodedText {
  text: string
  encoding: string
  /** Damaged places, each of which reads "\ufffd" now. */
  lost: number
}

/**
 * Reads a text as its author wrote it, whatever program has saved it; `language` is what it is most likely written in.
 * Undefined when the bytes are no text. Accents come composed where the encoding has them as characters of their own.
 */
export async function decodeAnyText(bytes: Uint8Array, language: Language): Promise<DecodedText | undefined> {
  const known = isMailJapanese(bytes) ? ['iso-2022-jp', 'utf-8'] : ['utf-8']
  for (const encoding of known) {
    const decoded = decode(bytes, encoding, isMostlyUnicode)
    if (decoded) return decoded
  }
  for (const encoding of await guessEncodings(bytes, language)) {
    const decoded = decode(bytes, encoding, isMostlyText)
    if (decoded) return { ...decoded, text: decoded.text.normalize('NFC') }
  }
  return undefined
}

/** All of its bytes are ASCII, too, and it switches between the two with an escape. */
function isMailJapanese(bytes: Uint8Array): boolean {
  const escapeAt = bytes.indexOf(0x1b)
  return escapeAt >= 0 && bytes[escapeAt + 1] === 0x24
}

const LOST = /\ufffd/g
const BEYOND_ASCII = /[^\0-\x7f\ufffd]/g

/** A file that was cut off, or that a bad disk has kept, is a text all the same. In no other encoding so much would be UTF-8. */
const isMostlyUnicode = (text: string, lost: number) => lost * 4 <= (text.match(BEYOND_ASCII)?.length ?? 0)
const isMostlyText = (text: string, lost: number) => lost * 100 <= text.length

/**
 * Undefined when the bytes are no text in this encoding, or nobody here knows it. `isStillText` judges a text with damaged
 * places.
 */
function decode(
  bytes: Uint8Array,
  encoding: string,
  isStillText: (text: string, lost: number) => boolean,
): DecodedText | undefined {
  const found =
    attempt(() => ({ text: read(bytes, encoding, true), encoding, lost: 0 })) ??
    attempt(() => {
      const text = read(bytes, encoding, false)
      return { text, encoding, lost: text.match(LOST)?.length ?? 0 }
    })
  if (!found || found.text.includes('\0')) return undefined
  return found.lost === 0 || isStillText(found.text, found.lost) ? found : undefined
}

function read(bytes: Uint8Array, encoding: string, fatal: boolean): string {
  const decoder = new TextDecoder(encoding, { fatal })
  // In one go, Node reads windows-1252 as latin1, and curly quotes and dashes are lost.
  return decoder.decode(bytes, { stream: true }) + decoder.decode()
}

/** For bytes that say what they are: damaged places read "\ufffd". Undefined for an encoding that nobody here knows. */
export const decodeAs = (bytes: Uint8Array, encoding: string): string | undefined =>
  attempt(() => read(bytes, encoding, false))

function attempt<T>(read: () => T): T | undefined {
  try {
    return read()
  } catch {
    return undefined
  }
}

/** What texts in a language were saved as before they were UTF-8. */
const USUAL_ENCODINGS: Partial<Record<Language, string>> = {
  'zh-CN': 'gb18030',
  'ja-JP': 'shift_jis',
  'ko-KR': 'euc-kr',
  'vi-VN': 'windows-1258',
  'th-TH': 'windows-874',
}

/** Names of the detector that decoders have under another one. */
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
const TELLING_BYTES = 6
/** In these any bytes are text, so the detector names them when it knows nothing better. */
const WESTERN = /^(?:windows-1252|iso-?8859-\d+|cp85\d|macintosh)$/

async function guessEncodings(bytes: Uint8Array, language: Language): Promise<string[]> {
  if (startsWith(bytes, '\u00ff\u00fe')) return ['utf-16le']
  if (startsWith(bytes, '\u00fe\u00ff')) return ['utf-16be']
  // Plain English in front says nothing.
  const from = Math.max(
    0,
    bytes.findIndex((byte) => byte >= 0x80 || byte === 0),
  )
  const start = from - (from % 2)
  const sample = bytes.subarray(start, start + SAMPLE_BYTES)
  const found = await detect(sample)
  const names = found.map(({ name }) => BROWSER_NAMES[name] ?? name)
  const isLost = (found[0]?.confidence ?? 0) <= HALF_SURE && WESTERN.test(names[0] ?? 'windows-1252')
  // A handful of accents fits many alphabets.
  const tellsNothing = !sample.includes(0) && sample.filter((byte) => byte >= 0x80).length < TELLING_BYTES
  const usual = USUAL_ENCODINGS[language] ?? (tellsNothing ? 'windows-1252' : undefined)
  return (isLost || tellsNothing) && usual ? [usual, ...names] : names
}

const PIECE_BYTES = 25_000

/** The likeliest encodings first. One damaged place misleads the detector about all that it is shown, so it gets pieces. */
async function detect(sample: Uint8Array): Promise<{ name: string; confidence: number }[]> {
  const { detectAll } = await import('jschardet')
  const pieces = piecesOf(sample)
  const sums = new Map<string, number>()
  for (const piece of pieces) {
    for (const { encoding, confidence } of detectAll(piece)) {
      const name = encoding?.toLowerCase()
      if (name) sums.set(name, (sums.get(name) ?? 0) + confidence)
    }
  }
  return [...sums]
    .map(([name, sum]) => ({ name, confidence: sum / pieces.length }))
    .sort((one, other) => other.confidence - one.confidence)
}

/**
 * Whole lines, or a piece might begin in the middle of a character; plain English says nothing here either. Where one holds a
 * zero, its bytes belong together in twos.
 */
function piecesOf(sample: Uint8Array): Uint8Array[] {
  if (sample.includes(0)) return [sample]
  const pieces: Uint8Array[] = []
  for (let from = 0; from < sample.length;) {
    const lineEnd = sample.indexOf(0x0a, from + PIECE_BYTES)
    const to = lineEnd < 0 ? sample.length : lineEnd + 1
    const piece = sample.subarray(from, to)
    if (piece.some((byte) => byte >= 0x80)) pieces.push(piece)
    from = to
  }
  return pieces
}

const startsWith = (bytes: Uint8Array, mark: string) =>
  Array.from(mark, (character) => character.charCodeAt(0)).every((byte, at) => bytes[at] === byte)
