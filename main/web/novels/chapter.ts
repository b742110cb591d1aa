/*
 * Turns the source of a page into a chapter's title and text with the links onward, or throws a
 * `SourceAcquisitionError`. The title and markup are judged first, then where "next" leads, and
 * the prose is read last, so a page refused early costs no reading. The prose comes from a wiki's
 * text, else from a known container, else from the general reader with `findMainPart`. Titles are
 * compared through `comparable`, both with the expected one and with what the head says of the
 * next page.
 */
import { type DefaultTreeAdapterTypes as Html, defaultTreeAdapter as tree } from 'parse5'
import { SourceAcquisitionError } from '../../network/index.ts'
import { attributeOf, elementsOf, putAhead, textOf } from '../html.ts'
import { extractReadableHtml, NOISE } from '../pages/readable-html.ts'
import { BLOCKS } from '../pages/visible-html.ts'
import { canonicalBookUrl, followable } from './addresses.ts'
import { findCatalogue } from './catalogue.ts'
import {
  classOf,
  documentOf,
  first,
  hasClass,
  hasId,
  isTag,
  type Test,
  textIn,
  wikiText,
} from './elements.ts'
import { anchorsOf, nextPage } from './links.ts'
import { findMainPart } from './main-part.ts'

export interface WebChapterPage {
  title: string
  text: string
  /** Where the same chapter goes on. */
  nextPage: string | null
  nextChapter: string | null
  catalogLinks: string[]
}

/**
 * Holds for wiki text and the known containers. What the general reader finds may be shorter, as
 * long as it isn't empty.
 */
const MIN_CHARS = 60
const MAX_CHARS = 200_000
const MAX_TITLE = 300

const isArticleBody: Test = (element) => attributeOf(element, 'itemprop') === 'articleBody'
/** Nothing but a chapter stands in these. */
const CHAPTER_FRAMES: readonly Test[] = [
  hasClass('prp-pages-output'),
  hasClass('chapter-inner'),
  hasId('chaptercontent'),
  hasClass('chapter-content'),
  hasClass('reading-content'),
  isArticleBody,
]
/**
 * Tried in this order. The slice drops the last frame, so `isArticleBody` has to stay last up
 * there; here it comes back after the id `content`.
 */
const CONTAINERS: readonly Test[] = [
  ...CHAPTER_FRAMES.slice(0, -1),
  hasId('content'),
  isArticleBody,
  isTag('article'),
  isTag('main'),
]
const isAdvertisement = hasClass(
  'ads',
  'advertisement',
  'ad-container',
  'chapter-nav',
  'chapter-control',
  'recommend',
  'related',
)

/**
 * Tested on the title alone, whereas `NO_TEXT` is tested on the first 250 signs of the prose:
 * further on, a story may use such words itself.
 */
const NO_PAGE =
  /captcha|verify you are human|access denied|just a moment|验证码|访问验证|页面不存在|chapter not found/i
const NO_TEXT =
  /请先?登录|登录后(?:继续)?阅读|(?:购买|订阅)本章|本章为VIP|verify you are human|enable javascript|chapter (?:not found|unavailable)/i
const CHAPTER_HEADING = /第.{1,12}[章回节]|(?:chapter|part)\s+[\divxlc]+/i
const NEXT_CHAPTER = /下一[章回节]|next\s+chapter|^next\s*:/i
const GOES_ON = /下一页|next\s*:.*continued/i

interface Expected {
  title?: string
  /** The addresses in the book's list of chapters, as far as it is known. */
  chapters?: readonly string[]
}

/** The prose of a chapter and where it leads; refuses whatever is none, or only a part of one. */
export function extractChapterPage(source: string, pageUrl: string, expected: Expected = {}): WebChapterPage {
  const page = documentOf(source)
  const url = canonicalBookUrl(pageUrl)
  const heading = first(page, hasClass('chapter-title')) ?? first(page, isTag('h1'))
  const title = textIn(heading) || textIn(first(page, isTag('title')))
  if (NO_PAGE.test(title)) refuse('invalid_chapter')
  // A chapter heading or frame outweighs the signs of a book page, so `isAboutBook`, which
  // searches for a whole list, runs just for pages with neither.
  const isChapter = CHAPTER_HEADING.test(title) || CHAPTER_FRAMES.some((test) => first(page, test))
  if (!isChapter && isAboutBook(page, url)) refuse('not_chapter')

  const anchors = anchorsOf(page).map((anchor) => ({ anchor, said: textOf(anchor).trim() }))
  const leadingTo = (test: RegExp) =>
    anchors.flatMap(({ anchor, said }) =>
      test.test(said) ? (followable(attributeOf(anchor, 'href')!, url) ?? []) : [],
    )
  // Many books call their next chapter the next page.
  const titled = nextWithOwnTitle(page, url, title)
  // The addresses are compared as plain text, so those in `expected.chapters` must have the form
  // that `canonicalBookUrl` gives.
  const isOtherChapter = (address: string | null | undefined): address is string =>
    typeof address === 'string' && (address === titled || expected.chapters?.includes(address) === true)
  const following = nextPage(page, url, 'chapter')
  const next = isOtherChapter(following) ? null : following
  const onward = anchors
    .filter(({ said }) => GOES_ON.test(said))
    .map(({ anchor }) => followable(attributeOf(anchor, 'href')!, url))
  // An anchor says that the text goes on, but no next page was found and the anchor leads to no
  // known other chapter: the page would pass for a whole chapter while being a part. Without such
  // anchors `every` is true and nothing is refused.
  if (!next && !onward.every(isOtherChapter)) refuse('invalid_chapter')

  const text = readChapter(page, source, url)
  if (text.length > MAX_CHARS) refuse('too_large')
  // Splitting at the replacement sign gives one piece more than there are signs. In a text of
  // 5,000 signs 50 of them pass and 51 don't.
  const unreadable = text.split('\uFFFD').length - 1
  if (!text || NO_TEXT.test(text.slice(0, 250)) || unreadable > text.length / 100) refuse('invalid_chapter')
  if (expected.title !== undefined && !isSameTitle(expected.title, title)) refuse('invalid_chapter')
  return {
    title: title.slice(0, MAX_TITLE),
    text,
    nextPage: next,
    nextChapter:
      leadingTo(NEXT_CHAPTER).find((address) => address !== next) ?? onward.find(isOtherChapter) ?? null,
    catalogLinks: leadingTo(/目录|contents|index/i),
  }
}

function refuse(code: 'not_chapter' | 'invalid_chapter' | 'too_large'): never {
  throw new SourceAcquisitionError(code)
}

/** What is said of any page that comes next, without its number. */
const NO_TITLE = /^(?:(?:next)?(?:page(?:of)?)?|下一?页|第.{0,3}页)$/

/** The page that comes next, where the head of this one names it otherwise than by its own title and a page number. */
function nextWithOwnTitle(page: Html.Document, url: string, title: string): string | undefined {
  const link = first(page, (element) => isTag('link')(element) && attributeOf(element, 'rel') === 'next')
  if (!link) return undefined
  // Digits go too, so "Chapter 5 - page 2" becomes "chapterpage", which starts with "chapter", the
  // rest of "Chapter 5": the same title. An empty text starts any other, so a link without a title
  // counts as the same as well.
  const [named, ...own] = [attributeOf(link, 'title') ?? '', title, textIn(first(page, isTag('title')))].map(
    (text) => comparable(text).replace(/\d+/g, ''),
  ) as [string, ...string[]]
  const isSame = own.some((known) => known.startsWith(named) || named.startsWith(known))
  return isSame || NO_TITLE.test(named) ? undefined : followable(attributeOf(link, 'href') ?? '', url)
}

const isBookInfo = hasClass('book-info', 'book-detail', 'book-intro')

function isAboutBook(page: Html.Document, url: string): boolean {
  const tellsOfBook: Test = (element) =>
    /^og:novel:(?:book_name|read_url)$/.test(attributeOf(element, 'property') ?? '') ||
    (attributeOf(element, 'itemtype') ?? '').endsWith('/Book') ||
    (classOf(element) !== '' && isBookInfo(element))
  return (
    first(page, tellsOfBook) !== undefined ||
    (findCatalogue(page, url, { isChapter: true })?.chapters.length ?? 0) >= 2
  )
}

function readChapter(page: Html.Document, source: string, url: string): string {
  const wiki = wikiText(page)
  // Above its first line a wiki page says where it comes from.
  const line = wiki?.childNodes.findIndex((node) => tree.isElementNode(node) && node.tagName === 'hr') ?? -1
  // `line` is -1 when there is no wiki text or no rule directly in it; both leave the prose empty
  // and lead on to the containers.
  const prose = line < 0 ? '' : readableText(wiki!.childNodes.slice(line + 1))
  if (prose.length >= MIN_CHARS) return prose
  for (const test of CONTAINERS)
    for (const element of elementsOf(page)) {
      // Menus can sit in a container too. The outer loop goes by test, so a surer container wins
      // even when a weaker one stands earlier on the page.
      if (!test(element) || isMostlyLinks(element)) continue
      const text = readableText([element])
      if (text.length >= MIN_CHARS) return text
    }
  const readable = extractReadableHtml(source, { url, maxChars: MAX_CHARS, readContent: findMainPart })
  // A text cut at the limit would be a part of a chapter, so it is refused instead of returned.
  if (readable?.truncated) refuse('too_large')
  // The whole text of the body is no sign of prose. The empty string given instead makes the
  // caller refuse the page.
  return readable && readable.method !== 'body-text' ? readable.text : ''
}

/**
 * More than a quarter of the text within links is too much: of 1,000 signs, 251.
 */
const isMostlyLinks = (element: Html.Element): boolean =>
  anchorsOf(element).reduce((sum, anchor) => sum + textOf(anchor).length, 0) > textOf(element).length / 4

/** A line for each paragraph. Where the source breaks its lines means nothing. */
function readableText(nodes: readonly Html.Node[]): string {
  const pieces: string[] = []
  // A stack whose top is read next, hence the reversal. It stands in for recursion, which deeply
  // nested pages would exhaust.
  const ahead: (Html.Node | string)[] = [...nodes].reverse()
  for (let next = ahead.pop(); next !== undefined; next = ahead.pop()) {
    if (typeof next === 'string') pieces.push(next)
    else if (tree.isTextNode(next)) pieces.push(next.value.replace(/\s+/g, ' '))
    else if (!tree.isElementNode(next)) putAhead(ahead, next)
    else if (next.tagName === 'br') pieces.push('\n')
    else if (!NOISE.has(next.tagName) && !isAdvertisement(next)) {
      // Pushed before the children, so it is popped after the last of them and ends the block's
      // line.
      if (BLOCKS.has(next.tagName)) ahead.push('\n')
      putAhead(ahead, next)
    }
  }
  return pieces
    .join('')
    .replace(/ +/g, ' ')
    .replace(/ ?\n ?/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

/** Sites add notes to their titles, and leave others out. */
function isSameTitle(expected: string, found: string): boolean {
  const [wanted, known] = [comparable(expected), comparable(found)]
  // One sign or none is too little to compare and passes. Otherwise either may contain the other:
  // "Chapter 5: Rain" becomes "chapter5rain", which a page titled "Chapter 5" matches.
  return wanted.length < 2 || (known !== '' && (known.includes(wanted) || wanted.includes(known)))
}

const comparable = (title: string): string =>
  title
    .toLowerCase()
    .replace(/\([^)]*\)|（[^）]*）/g, '')
    .replace(/[\p{P}\p{Z}\s]/gu, '')
