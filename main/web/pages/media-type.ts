/** What a server says of its answer, and what the answer itself shows where the server says nothing of use. */
export type PageKind = 'html' | 'json' | 'xml' | 'text'

export interface MediaType {
  kind: PageKind | 'binary-denied' | 'needs-sniff'
  /** As the server has named it, in small letters. */
  charset: string | null
}

const MEDIA_TYPE = /^([^\s/]+)\/([^\s/]+)$/
const BINARY_TYPES = /^(?:image|audio|video|font|model)$/
const BINARY_SUBTYPES =
  /^(?:pdf|zip|gzip|x-(?:gzip|bzip2?|xz|tar|7z-compressed|rar-compressed|shockwave-flash|font-\w+)|vnd\.rar|java-archive|epub\+zip|msword|vnd\.(?:ms-|openxmlformats|oasis\.|android\.).*|wasm)$/

export function classifyMediaType(header: string | null): MediaType {
  const [media = '', ...parameters] = (header ?? '').split(';')
  const charset = parseCharset(parameters)
  const [, type = '', subtype = ''] = MEDIA_TYPE.exec(media.trim().toLowerCase()) ?? []
  const is = (name: string) => subtype === name || subtype.endsWith(`+${name}`)
  if (is('xhtml+xml') || subtype === 'html' || subtype === 'xhtml') return { kind: 'html', charset }
  if (is('json')) return { kind: 'json', charset }
  if (is('xml')) return { kind: 'xml', charset }
  if (type === 'text') return { kind: 'text', charset }
  if (BINARY_TYPES.test(type) || BINARY_SUBTYPES.test(subtype))
    return { kind: 'binary-denied', charset: null }
  return { kind: 'needs-sniff', charset }
}

const CHARSET = /^\s*charset\s*=\s*(?:"([^"]*)"|'([^']*)'|([^;"\s]+))\s*$/i

/** The first one counts, even where it is empty. */
function parseCharset(parameters: readonly string[]): string | null {
  for (const parameter of parameters) {
    const found = CHARSET.exec(parameter)
    if (found) return (found[1] ?? found[2] ?? found[3] ?? '').trim().toLowerCase() || null
  }
  return null
}

const SAMPLE_BYTES = 8192
const MAX_CONTROLS = 0.01
const MIN_PRINTABLE = 0.65
/** Of 8 bits in each byte; what is compressed or encrypted comes near to that. */
const MAX_ENTROPY = 7.4

/** Judges an answer that nobody has named, once it is decoded. Undefined: it is no text. */
export function sniffTextualKind(bytes: Uint8Array, text: string): PageKind | undefined {
  if (!text) return 'text'
  let [characters, controls, printable] = [0, 0, 0]
  for (const character of text) {
    const code = character.codePointAt(0)!
    characters++
    if (code >= 32 && code !== 127) printable++
    else if (![9, 10, 12, 13].includes(code)) controls++
  }
  const isText =
    controls / characters <= MAX_CONTROLS &&
    printable / characters >= MIN_PRINTABLE &&
    byteEntropy(bytes.subarray(0, SAMPLE_BYTES)) <= MAX_ENTROPY
  if (!isText) return undefined
  const start = text.slice(0, 1024).trimStart()
  if (/^(?:<!doctype html|<html|<head|<body|<!--)/i.test(start)) return 'html'
  if (/^<\?xml|^<[a-z][\w:.-]*[^>]*xmlns/i.test(start)) return 'xml'
  if (/^(?:\{\s*["}]|\[\s*[\]{["\d])/.test(start)) return 'json'
  return /^<[a-z][^>]*>/i.test(start) ? 'html' : 'text'
}

function byteEntropy(bytes: Uint8Array): number {
  const counts = new Uint32Array(256)
  for (const byte of bytes) counts[byte]!++
  return counts.reduce((sum, count) => {
    const part = count / bytes.length
    return count ? sum - part * Math.log2(part) : sum
  }, 0)
}
