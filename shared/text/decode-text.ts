import type { Language } from './language.ts'

/**
 * Reads a text as its author wrote it, whatever program has saved it; `language` is what it is most likely written in.
 * Undefined when the bytes are no text. Accents come composed where the encoding has them as characters of their own.
 */
export async function decodeAnyText(
  bytes: Uint8Array,
  language: Language,
): Promise<{ text: string; encoding: string } | undefined> {
  const known = isMailJapanese(bytes) ? ['iso-2022-jp', 'utf-8'] : ['utf-8']
  for (const encoding of [...known, ...(await guessEncodings(bytes, language))]) {
    const text = decode(bytes, encoding)
    if (text !== undefined) return { text: encoding === 'utf-8' ? text : text.normalize('NFC'), encoding }
  }
  return undefined
}

/** All of its bytes are ASCII, too, and it switches between the two with an escape. */
function isMailJapanese(bytes: Uint8Array): boolean {
  const escapeAt = bytes.indexOf(0x1b)
  return escapeAt >= 0 && bytes[escapeAt + 1] === 0x24
}

/** Undefined when the bytes are no text in this encoding, or nobody here knows it. */
function decode(bytes: Uint8Array, encoding: string): string | undefined {
  try {
    const decoder = new TextDecoder(encoding, { fatal: true })
    // In one go, Node reads windows-1252 as latin1, and curly quotes and dashes are lost.
    const text = decoder.decode(bytes, { stream: true }) + decoder.decode()
    return text.includes('\0') ? undefined : text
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
/** In these any bytes are text, so the detector names them when it knows nothing better. */
const WESTERN = /^(?:windows-1252|iso-?8859-\d+|cp85\d|macintosh)$/

async function guessEncodings(bytes: Uint8Array, language: Language): Promise<string[]> {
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

const startsWith = (bytes: Uint8Array, mark: string) =>
  Array.from(mark, (character) => character.charCodeAt(0)).every((byte, at) => bytes[at] === byte)
