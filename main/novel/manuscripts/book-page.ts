import { type DefaultTreeAdapterTypes as Html, defaultTreeAdapter as tree, html, parse } from 'parse5'
import { isNumberedTitle, numberInTitle, PROJECT_LANGUAGES } from '../../../shared/novel/index.ts'
import { isHeading, isVolumeHeading } from './headings.ts'
import type { ParsedChapter } from './split-text.ts'

const { TAG_ID } = html
const LEFT_OUT = new Set([
  TAG_ID.SCRIPT,
  TAG_ID.STYLE,
  TAG_ID.NAV,
  TAG_ID.IFRAME,
  TAG_ID.OBJECT,
  TAG_ID.SVG,
  TAG_ID.FORM,
  TAG_ID.HEAD,
])
/** How a word is said, above it. */
const READINGS = new Set([TAG_ID.RT, TAG_ID.RTC, TAG_ID.RP])
const ENDS_PARAGRAPH = [
  TAG_ID.P,
  TAG_ID.DIV,
  TAG_ID.LI,
  TAG_ID.SECTION,
  TAG_ID.H1,
  TAG_ID.H2,
  TAG_ID.H3,
  TAG_ID.BLOCKQUOTE,
]

/** What becomes of the elements of a page, and of its text. */
interface PageRules {
  titles: ReadonlySet<number>
  isLeftOut: (tag: number, element: Html.Element) => boolean
  endsParagraph: ReadonlySet<number>
  /** The number of a note stands apart from the word before it. */
  marksNotes: boolean
  /** Also where one begins, whatever stands before it. */
  beginsParagraph: boolean
  readText: (source: string) => string
  finish: (text: string) => string
  /** Which of the titles on a page begin a chapter. */
  chooseTitles: (titles: readonly Html.Element[]) => readonly (Html.Element | undefined)[]
  /** A title that no mark tells from the text: it is the first line. */
  findHeading: (text: string, usualTitle: string) => string | undefined
}

export const FIRST_PAGES: PageRules = {
  titles: new Set([TAG_ID.H1, TAG_ID.H2]),
  isLeftOut: (tag) => LEFT_OUT.has(tag),
  endsParagraph: new Set(ENDS_PARAGRAPH),
  beginsParagraph: false,
  marksNotes: false,
  readText: (source) => source,
  finish: (text) => text.trim(),
  chooseTitles: ([first]) => [first],
  findHeading: () => undefined,
}

/**
 * As a reader shows it: a line of the source is no line of the text, cells and small headings stand apart, and the reading
 * of a word stands above it, not inside of a name.
 */
export const SEEN_PAGES: PageRules = {
  titles: new Set([TAG_ID.H1, TAG_ID.H2, TAG_ID.H3]),
  isLeftOut: (tag, { attrs }) =>
    LEFT_OUT.has(tag) ||
    READINGS.has(tag) ||
    attrs.some(({ name, value }) => name === 'role' && value === 'navigation'),
  endsParagraph: new Set([
    ...ENDS_PARAGRAPH,
    TAG_ID.H4,
    TAG_ID.H5,
    TAG_ID.H6,
    TAG_ID.TD,
    TAG_ID.TH,
    TAG_ID.CAPTION,
    TAG_ID.FIGCAPTION,
    TAG_ID.DT,
    TAG_ID.DD,
    TAG_ID.ARTICLE,
    TAG_ID.ASIDE,
    TAG_ID.HEADER,
    TAG_ID.FOOTER,
    TAG_ID.PRE,
  ]),
  beginsParagraph: true,
  marksNotes: true,
  readText: (source) => source.replace(/[\u00ad\u200b]/g, '').replace(/[ \t]*\n[ \t\n]*/g, SOURCE_LINE),
  finish: (text) =>
    text
      .replace(BETWEEN_UNSPACED, '')
      .replace(/[ \t\r\u00a0]+/g, ' ')
      .replace(/ ?\n ?/g, '\n')
      .trim(),
  chooseTitles(titles) {
    const first = titles.find((title) => textOf(title).trim() !== '')
    if (first && isAnyOf(isVolumeHeading, textOf(first))) return [first, ...titlesBelowPart(titles, first)]
    // A number alone may count the scenes of a chapter.
    const numbered = titles.filter((title) => {
      const text = textOf(title)
      return /[^\d\sivxlc.]/i.test(text) && numberInTitle(text) !== null
    })
    const highest = numbered.map(({ tagName }) => tagName).sort()[0]
    const beside = titles.filter((title) => title.tagName === highest && !isSecondLine(title))
    const count = beside.filter((title) => numbered.includes(title)).length
    return [first, ...(count > 1 ? beside : [])]
  },
  findHeading(text, usualTitle) {
    const line = text.split('\n', 1)[0]!.trim()
    if (line === usualTitle) return line
    const isShort = isNumberedTitle(line) && /^\S+\s+\S+$/.test(line)
    return isShort || isAnyOf(isHeading, line) ? line : undefined
  },
}

/** A raised number that leads to a note: "the lamp" and "12" are no "lamp12". */
function isNoteReference(link: Html.Element): boolean {
  const isRaised = [link.parentNode, ...link.childNodes].some((node) => node?.nodeName === 'sup')
  const isNamed = link.attrs.some(({ value }) => /\bnoteref\b/.test(value))
  return (isRaised || isNamed) && /^\W*\d{1,4}\W*$/.test(textOf(link))
}

/** Whether a title stands right below another one, as "The Storm" below "Chapter 1" does. An epilogue has text above it. */
function isSecondLine(title: Html.Element): boolean {
  const siblings = title.parentNode?.childNodes ?? []
  const before = siblings.slice(0, siblings.indexOf(title)).findLast((node) => textOf(node).trim() !== '')
  return before !== undefined && /^h[1-6]$/.test(before.nodeName)
}

/** Those of its chapters, whatever they are called. One alone may be the second line of the part's own title. */
function titlesBelowPart(titles: readonly Html.Element[], part: Html.Element): readonly Html.Element[] {
  const below = titles.filter((title) => title !== part)
  const levels = [...new Set(below.map(({ tagName }) => tagName))].sort()
  const besides = levels.map((level) => below.filter(({ tagName }) => tagName === level))
  return besides.find((some) => some.length > 1 || some.some((one) => isNumberedTitle(textOf(one)))) ?? []
}

/** Nobody says in what language a page is. */
const isAnyOf = (judge: typeof isHeading, text: string): boolean =>
  PROJECT_LANGUAGES.some((language) => judge(text, language))

/** Only the whole text shows whether a blank or nothing stands there: Chinese and Japanese have none between words. */
const SOURCE_LINE = '\r'
const UNSPACED = String.raw`[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\u3000-\u303f\uff00-\uffef]`
const BETWEEN_UNSPACED = new RegExp(String.raw`(?<=${UNSPACED})\r+(?=${UNSPACED})`, 'gu')

/** Mostly one chapter. Books that were packed by their size, or not divided at all, have several on one page. */
export function readPage(
  source: string,
  usualTitle: string,
  rules: PageRules,
  labels: ReadonlyMap<string, string>,
): ParsedChapter[] {
  const { isLeftOut, endsParagraph, beginsParagraph, marksNotes, readText, finish } = rules
  const page = parse(withClosedElements(source))
  const beginnings = new Set<Html.Node | undefined>(rules.chooseTitles([...titlesOn(page, rules)]))
  /** Where no title is marked, the table of contents may say where several chapters begin. */
  const isLabelled = labels.size > 1 && ![...beginnings].some(Boolean)
  const chapters: ParsedChapter[] = []
  let title: string | undefined
  let text = ''
  const close = () => {
    const body = finish(text).replace(/\n{3,}/g, '\n\n')
    const heading = title ? undefined : rules.findHeading(body, usualTitle)
    if (heading === undefined) {
      const isRepeated = isLabelled && title && body.startsWith(`${title}\n`)
      chapters.push({
        title: title || usualTitle,
        body: isRepeated ? body.slice(title!.length).trim() : body,
      })
    } else {
      // A table of contents may name the chapter as well. It may also be that of another edition.
      const number = numberInTitle(heading)
      const isSame = number !== null && numberInTitle(usualTitle) === number
      chapters.push({ title: isSame ? usualTitle : heading, body: body.slice(heading.length).trim() })
    }
  }
  const read = (node: Html.Node): void => {
    if (tree.isTextNode(node)) text += readText(node.value)
    if (!('childNodes' in node)) return
    const tag = tree.isElementNode(node) ? html.getTagID(node.tagName) : undefined
    if (tag !== undefined && isLeftOut(tag, node as Html.Element)) return
    if (tag === TAG_ID.BR) text += '\n'
    if (marksNotes && tag === TAG_ID.A && isNoteReference(node as Html.Element)) {
      text += `[${textOf(node).replace(/\W/g, '')}]`
      return
    }
    const label = isLabelled && tree.isElementNode(node) ? labels.get(idOf(node)) : undefined
    if (label !== undefined) {
      if (title !== undefined || text.trim() !== '') close()
      text = ''
      title = label
    }
    if (beginnings.has(node)) {
      if (title !== undefined) {
        close()
        text = ''
      }
      const before = text
      text = ''
      node.childNodes.forEach(read)
      title = finish(text)
      text = before
      return
    }
    const isParagraph = tag !== undefined && endsParagraph.has(tag)
    if (isParagraph && beginsParagraph) text += '\n\n'
    node.childNodes.forEach(read)
    if (isParagraph) text += '\n\n'
  }
  read(page)
  close()
  return chapters
}

const idOf = ({ attrs }: Html.Element) => attrs.find(({ name }) => name === 'id')?.value ?? ''

function* titlesOn(node: Html.Node, rules: PageRules): Generator<Html.Element> {
  if (!('childNodes' in node)) return
  if (tree.isElementNode(node)) {
    const tag = html.getTagID(node.tagName)
    if (rules.isLeftOut(tag, node)) return
    if (rules.titles.has(tag)) return yield node
  }
  for (const child of node.childNodes) yield* titlesOn(child, rules)
}

const textOf = (node: Html.Node): string => {
  if (tree.isTextNode(node)) return node.value
  return 'childNodes' in node ? node.childNodes.map(textOf).join('') : ''
}

const NEVER_CLOSED = /^(?:area|base|br|col|embed|hr|img|input|link|meta|source|track|wbr)$/i

/**
 * These pages are XHTML, where `<title/>` is whole. An HTML parser takes it for the beginning of a title and the
 * book for its text.
 */
function withClosedElements(source: string): string {
  return source.replace(/<([a-z][\w:-]*)((?:\s[^<>]*)?)\/>/gi, (whole, name: string, attributes: string) =>
    NEVER_CLOSED.test(name) ? whole : `<${name}${attributes}></${name}>`,
  )
}
