import { Lexer } from 'marked'
import { PROJECT_LANGUAGES, type ProjectLanguage } from '../../../shared/novel/index.ts'
import { TEXTS } from '../../texts/index.ts'
import { findHeadings } from './find-headings.ts'
import { DEFAULT_CHAPTER_RE, isHeading, withoutPrintersNotes } from './headings.ts'

export type HeadingTag = 'h1' | 'h2' | 'h3' | 'h4' | 'h5' | 'h6'

export type ManuscriptBlock =
  | { type: 'heading'; tag: HeadingTag; text: string }
  | { type: 'paragraph'; text: string }

export interface ParsedChapter {
  title: string
  body: string
  /** Its place in the outline of the document, from the highest on; plain text has none. */
  level?: number
  /** What the document says about its paragraphs; plain text and Markdown say nothing. */
  blocks?: ManuscriptBlock[]
  /** Stands in front of the first heading. */
  isOpening?: true
  /** What the whole book is called, as its title page says. */
  book?: string
  /** Lines in front of the first heading that only lead elsewhere, as "Download the book" does. */
  links?: readonly string[]
  /** Has italics, links or pictures, which only its document can show. */
  hasLook?: true
}

interface SplitOptions {
  /** Of a manuscript. Books to look things up in have none: they are divided as they always were. */
  language?: ProjectLanguage
  markdown?: boolean
  /** The author's own idea of a heading; Markdown has its own. */
  pattern?: RegExp | undefined
}

/** Cuts a text with plain line ends at its headings. */
export function splitIntoChapters(
  text: string,
  { language, markdown = false, pattern }: SplitOptions = {},
): ParsedChapter[] {
  const preambleTitle = TEXTS[language ?? 'zh-CN'].novel.preamble
  if (markdown) return splitMarkdown(text, preambleTitle)
  if (pattern) return splitLines(text, (line) => pattern.test(line), preambleTitle)
  // Asked once for the whole text: only a text in another form has lines that need it.
  const isComposed = text.normalize('NFC') === text
  const isUsual = language
    ? (line: string) => isHeading(line, language)
    : (line: string) => DEFAULT_CHAPTER_RE.test(line)
  return splitLines(text, (line) => isUsual(isComposed ? line : line.normalize('NFC')), preambleTitle)
}

/** Nobody says what language a book is in. Its headings do: it is the one in which there are most. */
export function languageOf(text: string): ProjectLanguage {
  const counts = PROJECT_LANGUAGES.map((language) => splitIntoChapters(text, { language }).length)
  return PROJECT_LANGUAGES[counts.indexOf(Math.max(...counts))]!
}

/** The language for whatever the program names itself in a book: English where no heading tells, and no letter is Chinese. */
export function namingLanguageOf(text: string): ProjectLanguage {
  const language = languageOf(text)
  return language === 'zh-CN' && !/\p{sc=Han}/u.test(text) ? 'en-US' : language
}

/** Cuts a novel in plain text, whose headings may be unlike those of any other. */
export function splitManuscriptText(text: string, language: ProjectLanguage): ParsedChapter[] {
  const headings = new Set(findHeadings(text.normalize('NFC').split('\n'), language))
  const chapters = splitLines(text, (_line, at) => headings.has(at), TEXTS[language].novel.preamble)
  return chapters.map((chapter) => ({ ...chapter, title: withoutPrintersNotes(chapter.title).trim() }))
}

function splitLines(
  text: string,
  isHeading: (line: string, at: number) => boolean,
  preambleTitle: string,
): ParsedChapter[] {
  const chapters = new ChapterCollector(text, preambleTitle)
  for (let at = 0, line = 0; at < text.length; line++) {
    const lineEnd = text.indexOf('\n', at)
    const end = lineEnd < 0 ? text.length : lineEnd
    const written = text.slice(at, end)
    if (isHeading(written, line)) chapters.begin({ title: written.trim() }, at, end)
    at = end + 1
  }
  return chapters.finish()
}

function splitMarkdown(text: string, preambleTitle: string): ParsedChapter[] {
  const chapters = new ChapterCollector(text, preambleTitle)
  let at = 0
  for (const token of new Lexer().blockTokens(text)) {
    const end = at + token.raw.length
    if (token.type === 'heading' && token.depth <= 2) {
      chapters.begin({ title: token.text as string, level: token.depth }, at, end)
    }
    at = end
  }
  return chapters.finish()
}

/** Takes the text between the headings out of the whole in one piece each. */
class ChapterCollector {
  readonly #text: string
  readonly #preambleTitle: string
  readonly #chapters: ParsedChapter[] = []
  #heading: Pick<ParsedChapter, 'title' | 'level'> | undefined
  #bodyAt = 0

  constructor(text: string, preambleTitle: string) {
    this.#text = text
    this.#preambleTitle = preambleTitle
  }

  begin(heading: Pick<ParsedChapter, 'title' | 'level'>, headingAt: number, headingEnd: number): void {
    this.#close(headingAt)
    this.#heading = heading
    this.#bodyAt = headingEnd
  }

  #close(end: number): void {
    // The first line keeps its indent, which says what an indent means in this text.
    const body = this.#text
      .slice(this.#bodyAt, end)
      .trimEnd()
      .replace(/^\s*\n/, '')
    if (this.#heading) this.#chapters.push({ ...this.#heading, body })
    else if (body !== '') this.#chapters.push({ title: this.#preambleTitle, body, isOpening: true })
  }

  finish(): ParsedChapter[] {
    this.#close(this.#text.length)
    return this.#chapters.length ? this.#chapters : [{ title: this.#preambleTitle, body: '' }]
  }
}
