// A report quotes its book in block quotes whose last paragraph says where the words come from. The main process looks
// for them in the text that was read, and pages show how far into a chapter each stands: both find them by these functions.

/** A node of the syntax tree that pages draw. */
export interface MarkdownNode {
  type: string
  value?: string
  alt?: string | null
  children?: MarkdownNode[]
}

const SOURCE_MARK = /^\s*(?:[—–-]+|出处|来源|source\s*(?=[:：]))\s*[:：]?\s*/i

/** What a reader sees of a node. The numbers of footnotes are no part of the words. */
export function markdownText({ type, value, alt, children }: MarkdownNode): string {
  if (type === 'text' || type === 'inlineCode' || type === 'code') return value ?? ''
  if (type === 'break') return '\n'
  if (type === 'image' || type === 'imageReference') return alt ?? ''
  return (children ?? []).map(markdownText).join('')
}

/** A block quote that names its source. */
export interface SourceQuotation {
  text: string
  /** The same for the same words, in the report and in its statistics. */
  key: string
  attribution: MarkdownNode
}

/** Nothing for boxes such as a tip, and for quotes that don't say where they come from: those are the report's own words. */
export function sourceQuotationOf(quote: MarkdownNode): SourceQuotation | undefined {
  if (quote.type !== 'blockquote') return undefined
  const paragraphs = (quote.children ?? []).filter(({ type }) => type === 'paragraph')
  const attribution = paragraphs.pop()
  if (!attribution || !SOURCE_MARK.test(markdownText(attribution))) return undefined
  const text = paragraphs.map(markdownText).join('\n')
  if (!text.trim() || text.startsWith('[!')) return undefined
  return { text, key: reportQuoteKey(text), attribution }
}

/** The line below a quotation without the dash or the word before it. */
export const withoutSourceMark = (attribution: string): string => attribution.replace(SOURCE_MARK, '')

const NO_LETTERS = /[^\p{L}\p{M}\p{N}]+/gu

/** Letters and digits alone: quotes, dashes and line ends differ between a book and whoever copies from it. */
export const lettersOf = (text: string): string =>
  text.normalize('NFKC').toLowerCase().replace(NO_LETTERS, '')

export function reportQuoteKey(quotation: string): string {
  const letters = lettersOf(quotation)
  return `${letters.length}-${hash(letters, 0x811c9dc5)}${hash(letters, 0x9747b28c)}`
}

/** FNV-1a, since pages can't wait for a digest. */
function hash(text: string, seed: number): string {
  let value = seed
  for (let at = 0; at < text.length; at++) value = Math.imul(value ^ text.charCodeAt(at), 0x01000193)
  return (value >>> 0).toString(16).padStart(8, '0')
}
