import type { ProjectLanguage } from '../../../shared/novel/index.ts'
import { columnsOf } from '../../../shared/text/index.ts'
import { isHeading } from '../manuscripts/index.ts'
import type { FoundChapter } from './volumes.ts'

/** Columns of a title page, a dedication or a blurb. Longer is a prologue, unless the page says in its style what it is. */
const LONGEST_PAGE = 1000
const LONGEST_STYLED_PAGE = 3000

/**
 * What stands in front of the first chapter is none, and would move the numbers of all others: it names the book. A title
 * above all other headings with a few words below it is one, too.
 */
export function markTitlePage(chapters: FoundChapter[], language: ProjectLanguage): FoundChapter[] {
  const [first, ...others] = chapters
  if (!first || !others.length) return chapters
  const { title, level, body, book, links, isOpening } = first
  const isAbove =
    level !== undefined && !isHeading(title, language) && others.every((other) => (other.level ?? 0) > level)
  const longest = isOpening && book ? LONGEST_STYLED_PAGE : LONGEST_PAGE
  if (!(isOpening || isAbove) || columnsOf(body) > longest) return chapters
  const name = book ?? (isAbove ? title : titleOn(body, language, links))
  return [{ ...first, isTitlePage: true, ...(name && { book: name }) }, ...others]
}

const LONGEST_TITLE = 60
/** Whom or what a first line names that is no title: an author, a person, a right, a place on the web. */
const NO_TITLE =
  /^(?:by|for|to|copyright|contents|作者|著者|지은이|目录|目次|차례)(?![\p{L}])|©|:\/\/|[.,:;。，：；]$/iu

function titleOn(page: string, language: ProjectLanguage, links: readonly string[] = []): string | undefined {
  // In Japanese such marks say how the word before them is read.
  const marked = language === 'ja-JP' ? undefined : /《([^》\n]+)》/.exec(page)?.[1]
  const lines = page.split('\n').map((line) => line.trim())
  const first = lines.find((line) => line !== '' && !links.includes(line)) ?? ''
  return marked ?? (first.length <= LONGEST_TITLE && !NO_TITLE.test(first) ? first : undefined)
}
