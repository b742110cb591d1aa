import { decodeAnyText, decodeAs, type Language, nearestLanguage } from '../../../shared/text/index.ts'

export interface DecodedPage {
  text: string
  /** Where the server has named a charset that nobody knows: that one, and the one that took its place. */
  charsetFallback: CharsetFallback | null
}

export interface CharsetFallback {
  declared: string
  used: string
}

const MARKS: readonly [encoding: string, ...mark: number[]][] = [
  ['utf-8', 0xef, 0xbb, 0xbf],
  ['utf-16le', 0xff, 0xfe],
  ['utf-16be', 0xfe, 0xff],
]
/** The first would let a page hide what it says, the others mean no text. */
const DENIED = new Set(['utf-7', 'x-user-defined', 'replacement'])

/**
 * Goes by the mark at the beginning, by what the server has said, by what the page says of itself, and last by what the bytes
 * look like; `language` is what they are most likely written in. Undefined when they are no text.
 */
export async function decodePage(
  bytes: Uint8Array,
  { charset, isMarkup, language }: { charset: string | null; isMarkup: boolean; language: Language },
): Promise<DecodedPage | undefined> {
  const [marked] = MARKS.find(([, ...mark]) => mark.every((byte, at) => bytes[at] === byte)) ?? []
  const head = isMarkup ? readHead(bytes) : undefined
  for (const name of [marked, charset, !charset && head?.charset]) {
    const text = name && !DENIED.has(name) ? decodeAs(bytes, name) : undefined
    if (text !== undefined) return { text, charsetFallback: null }
  }
  const found = await decodeAnyText(bytes, head?.language ?? language)
  if (!found) return undefined
  const { text, encoding: used } =
    (head?.isTraditional && found.encoding !== 'utf-8' && asBig5(bytes)) || found
  return { text, charsetFallback: charset ? { declared: charset, used } : null }
}

/** Nothing in the bytes tells traditional characters from simplified ones for sure; a page that says its region does. */
function asBig5(bytes: Uint8Array): { text: string; encoding: string } | undefined {
  const text = decodeAs(bytes, 'big5') ?? ''
  const lost = text.split('\ufffd').length - 1
  return lost * 100 <= text.length ? { text, encoding: 'big5' } : undefined
}

const HEAD_BYTES = 16_384

interface PageHead {
  charset: string | undefined
  language: Language | undefined
  isTraditional: boolean
}

/** What a page says of itself stands in letters that nearly every charset has in common. */
function readHead(bytes: Uint8Array): PageHead {
  const head = Buffer.from(bytes.subarray(0, HEAD_BYTES))
    .toString('latin1')
    .replace(/<!--[^]*?-->/g, '')
  const named = (
    /<meta\b[^>]*?\bcharset\s*=\s*["']?\s*([\w:.-]+)/i.exec(head)?.[1] ??
    /^\s*<\?xml[^>]*?\bencoding\s*=\s*["']([\w:.-]+)/i.exec(head)?.[1]
  )?.toLowerCase()
  const language = /<html\b[^>]*?\blang\s*=\s*["']?([\w-]+)/i.exec(head)?.[1]
  return {
    // In any of these, the line that says so could not have been read.
    charset: named?.startsWith('utf-16') ? 'utf-8' : named,
    language: language ? nearestLanguage(language) : undefined,
    isTraditional: /^zh-(?:tw|hk|mo|hant)/i.test(language ?? ''),
  }
}
