import { Lexer } from 'marked'
import type { ProjectLanguage } from '../../../shared/novel/index.ts'
import { CHAPTER_PATTERNS } from './headings.ts'
import { MANUSCRIPT_PREAMBLE_TITLES } from './limits.ts'

export type HeadingTag = 'h1' | 'h2' | 'h3' | 'h4' | 'h5' | 'h6'

export type ManuscriptBlock =
  | { type: 'heading'; tag: HeadingTag; text: string }
  | { type: 'paragraph'; text: string }

export interface ParsedChapter {
  title: string
  body: string
  /** What the document says about its paragraphs; plain text and Markdown say nothing. */
  blocks?: ManuscriptBlock[]
}

interface SplitOptions {
  language?: ProjectLanguage
  markdown?: boolean
  /** The author's own idea of a heading; Markdown has its own. */
  pattern?: RegExp | undefined
}

/** Cuts a text with plain line ends at its headings. */
export function splitIntoChapters(
  text: string,
  { language = 'zh-CN', markdown = false, pattern }: SplitOptions = {},
): ParsedChapter[] {
  const preambleTitle = MANUSCRIPT_PREAMBLE_TITLES[language]
  if (markdown) return splitMarkdown(text, preambleTitle)
  if (pattern) return splitLines(text, (line) => pattern.test(line), preambleTitle)
  const usual = CHAPTER_PATTERNS[language]
  // Asked once for the whole text: only a text in another form has lines that need it.
  const isComposed = text.normalize('NFC') === text
  const isHeading = (line: string) => usual.test(isComposed ? line : line.normalize('NFC'))
  return splitLines(text, isHeading, preambleTitle)
}

function splitLines(
  text: string,
  isHeading: (line: string) => boolean,
  preambleTitle: string,
): ParsedChapter[] {
  const chapters = new ChapterCollector(text, preambleTitle)
  for (let at = 0; at < text.length;) {
    const lineEnd = text.indexOf('\n', at)
    const end = lineEnd < 0 ? text.length : lineEnd
    const line = text.slice(at, end)
    if (isHeading(line)) chapters.begin(line.trim(), at, end)
    at = end + 1
  }
  return chapters.finish()
}

function splitMarkdown(text: string, preambleTitle: string): ParsedChapter[] {
  const chapters = new ChapterCollector(text, preambleTitle)
  let at = 0
  for (const token of new Lexer().blockTokens(text)) {
    const end = at + token.raw.length
    if (token.type === 'heading' && token.depth <= 2) chapters.begin(token.text as string, at, end)
    at = end
  }
  return chapters.finish()
}

/** Takes the text between the headings out of the whole in one piece each. */
class ChapterCollector {
  readonly #text: string
  readonly #preambleTitle: string
  readonly #chapters: ParsedChapter[] = []
  #title: string | undefined
  #bodyAt = 0

  constructor(text: string, preambleTitle: string) {
    this.#text = text
    this.#preambleTitle = preambleTitle
  }

  begin(title: string, headingAt: number, headingEnd: number): void {
    this.#close(headingAt)
    this.#title = title
    this.#bodyAt = headingEnd
  }

  #close(end: number): void {
    // The first line keeps its indent, which says what an indent means in this text.
    const body = this.#text
      .slice(this.#bodyAt, end)
      .trimEnd()
      .replace(/^\s*\n/, '')
    if (this.#title !== undefined) this.#chapters.push({ title: this.#title, body })
    else if (body !== '') this.#chapters.push({ title: this.#preambleTitle, body })
  }

  finish(): ParsedChapter[] {
    this.#close(this.#text.length)
    return this.#chapters.length ? this.#chapters : [{ title: this.#preambleTitle, body: '' }]
  }
}
