/*
 * Makes readable text of a server's bytes or a browser's string. Bytes are decoded first, then the
 * kind is settled, and only HTML goes through the check for verification pages and the extraction;
 * other text is passed on trimmed and cut. Expected refusals are returned as answers, while
 * unexpected errors are thrown.
 */
import { cutText, type Language } from '../../../shared/text/index.ts'
import type { WebRefusal } from '../../network/index.ts'
import { TooComplexPageError } from '../html.ts'
import { type CharsetFallback, decodePage } from './decode-page.ts'
import { type MediaType, type PageKind, sniffTextualKind } from './media-type.ts'
import { extractVisibleHtml } from './visible-html.ts'

export const MAX_EXTRACTED_CHARS = 200_000
const MAX_ELEMENTS = 30_000

/** What came from a server, or what a browser has made of it. Crosses into a thread. */
export interface PageJob {
  source: Uint8Array | string
  media: MediaType
  url: string
  /** Where the page doesn't say what it is written in. */
  language: Language
}

export interface PageText {
  title: string
  text: string
  truncated: boolean
  hasScripts: boolean
  extractionMethod: 'visible-document' | 'passthrough'
  charsetFallback: CharsetFallback | null
}

/**
 * A refusal is a value because `readInThread` replaces anything thrown by a general 'unreadable',
 * and the reason would be lost.
 */
export type PageAnswer =
  | { ok: true; page: PageText }
  | { ok: false; code: 'unsupported-binary' | 'parse'; refusal: WebRefusal }

const refuse = (code: 'unsupported-binary' | 'parse', refusal: WebRefusal): PageAnswer => ({
  ok: false,
  code,
  refusal,
})

export async function readPageText({ source, media, url, language }: PageJob): Promise<PageAnswer> {
  // A string is already decoded, so its charset no longer matters.
  const decoded =
    typeof source === 'string'
      ? { text: source, charsetFallback: null }
      : await decode(source, media, language)
  const kind = decoded && kindOf(source, decoded.text, media)
  // Covers both bytes that are no text and a type that is denied.
  if (!kind) return refuse('unsupported-binary', 'unsupportedType')
  const { text, charsetFallback } = decoded
  if (kind !== 'html') {
    const whole = text.trim()
    const shown = { title: url, text: cutText(whole, MAX_EXTRACTED_CHARS), hasScripts: false }
    // Measured before the cut: 200,000 characters are whole, 200,001 are truncated.
    const truncated = whole.length > MAX_EXTRACTED_CHARS
    return { ok: true, page: { ...shown, truncated, extractionMethod: 'passthrough', charsetFallback } }
  }
  // Must come before the extraction, which could return the words of the verification page as if
  // they were the content.
  if (isVerificationPage(text)) return refuse('parse', 'verification')
  try {
    const page = extractVisibleHtml(text, { url, maxElements: MAX_ELEMENTS, maxChars: MAX_EXTRACTED_CHARS })
    if (!page) return refuse('parse', 'noText')
    return { ok: true, page: { ...page, extractionMethod: 'visible-document', charsetFallback } }
  } catch (error) {
    if (error instanceof TooComplexPageError) return refuse('parse', 'tooComplex')
    throw error
  }
}

/**
 * No bytes are empty text, not a failure. An unnamed type counts as markup here, so that its head
 * may name a charset.
 */
const decode = (bytes: Uint8Array, { kind, charset }: MediaType, language: Language) =>
  bytes.length === 0
    ? { text: '', charsetFallback: null }
    : decodePage(bytes, { charset, isMarkup: kind !== 'text' && kind !== 'json', language })

function kindOf(source: Uint8Array | string, text: string, { kind }: MediaType): PageKind | undefined {
  if (kind === 'binary-denied') return undefined
  return kind === 'needs-sniff' && typeof source !== 'string'
    ? sniffTextualKind(source, text)
    : (kind as PageKind)
}

/**
 * The title alone isn't proof: an article called "Just a moment" passes unless its source also has
 * one of the words tested below.
 */
const VERIFICATION_TITLE =
  /<title[^<>]*>\s*(?:just a moment|attention required|access denied|verify you are human)/i

/** Sites put it in the place of a page until they know that a person reads it. */
const isVerificationPage = (text: string): boolean =>
  VERIFICATION_TITLE.test(text) && /challenge|captcha|verification/i.test(text)
