/*
 * Finds the chapter list on a page by going from the surest sign to the weakest: the text of a
 * wiki page, a list marked by a known site or theme, then the best-scoring element that looks like
 * a list. Each way gathers its links with `links` and hands them to `answer`, which puts them into
 * reading order and adds the title and the next page of the list. A wiki page ends the search even
 * with too few links, while an empty marked list may let it go on.
 */
import type { DefaultTreeAdapterTypes as Html } from 'parse5'
import { attributeOf, elementsOf } from '../html.ts'
import { canonicalBookUrl } from './addresses.ts'
import {
  classOf,
  documentOf,
  first,
  hasClass,
  hasId,
  idOf,
  isTag,
  lengthOf,
  textIn,
  wikiText,
} from './elements.ts'
import { ascending, type ChapterLink, chapterNumber, isDescending, links, nextPage } from './links.ts'

export interface WebCatalogPage {
  /** On the page the newest chapter comes first. */
  descending: boolean
  adapter: 'mediawiki-v1' | 'site-v1' | 'madara-v1' | 'generic-v1'
  title: string
  /** In the order in which they are read. */
  chapters: ChapterLink[]
  nextCatalogPage: string | null
  /** Where the page gets its list from, when it has none itself. */
  ajaxCatalog: string | null
  confidence: 'adapter' | 'structured' | 'generic'
}

/** Sites that mark their lists in a way of their own: the id of the list, by host. */
const SITE_LISTS: Readonly<Record<string, string>> = { 'royalroad.com': 'chapters' }
const isThemeList = hasClass('listing-chapters_wrap', 'manga-chapters-holder')

/** Where a page lists the chapters of a book; null when it doesn't. */
export const discoverCatalogPage = (source: string, url: string): WebCatalogPage | null =>
  findCatalogue(documentOf(source), url)

export const pageTitle = (page: Html.Document): string =>
  textIn(first(page, isTag('h1'))) || textIn(first(page, isTag('title')))

/** With `isChapter` a list counts only when it is much of what the page says: books have menus on every page. */
export function findCatalogue(
  page: Html.Document,
  pageUrl: string,
  { isChapter = false } = {},
): WebCatalogPage | null {
  const url = canonicalBookUrl(pageUrl)
  // `rest` is spread last, so each way overrides just what differs for it, such as the adapter or
  // the confidence.
  const answer = (found: ChapterLink[], rest: Partial<WebCatalogPage>): WebCatalogPage => ({
    descending: isDescending(found),
    adapter: 'generic-v1',
    title: pageTitle(page),
    chapters: ascending(found),
    nextCatalogPage: nextPage(page, url, 'catalog'),
    ajaxCatalog: null,
    confidence: 'adapter',
    ...rest,
  })
  const wiki = wikiText(page)
  if (wiki) {
    // Chapters of a wiki book are its subpages. The closing slash matters: below `/wiki/Book`,
    // `/wiki/Book/1` counts and `/wiki/Bookshop/1` doesn't.
    const below = `${new URL(url).pathname.replace(/\/$/, '')}/`
    const found = links(wiki, url).filter((link) => new URL(link.url).pathname.startsWith(below))
    return found.length >= 2 ? answer(found, { adapter: 'mediawiki-v1', nextCatalogPage: null }) : null
  }
  const { hostname, pathname, origin } = new URL(url)
  const siteList = SITE_LISTS[hostname.replace(/^www\./, '')]
  const ofSite = siteList === undefined ? undefined : first(page, hasId(siteList))
  const container = ofSite ?? first(page, isThemeList)
  if (container) {
    const found = links(container, url)
    const path = pathname.replace(/\/$/, '')
    // A theme's container without links is taken as a list that is loaded later: `/manga/x/` gives
    // `/manga/x/ajax/chapters/`, and the answer then has no chapters yet. At the root of a site
    // `path` is empty, so no address is made and the search goes on.
    const ajaxCatalog = !ofSite && !found.length && path ? `${origin}${path}/ajax/chapters/` : null
    if (found.length > 0 || ajaxCatalog)
      return answer(found, { adapter: ofSite ? 'site-v1' : 'madara-v1', ajaxCatalog })
  }
  const list = bestList(page, url, isChapter)
  return list ? answer(list.found, { confidence: list.isStructured ? 'structured' : 'generic' }) : null
}

const ASIDE = new Set(['nav', 'header', 'footer', 'aside'])
const isAsideClass = hasClass('recommend', 'related', 'mw-portlet', 'vector-toc')
const isAside = (element: Html.Element): boolean =>
  ASIDE.has(element.tagName) || attributeOf(element, 'role') === 'navigation' || isAsideClass(element)

const LISTS = new Set(['ol', 'ul', 'dl', 'table', 'select'])
/**
 * `html` and `body` stay out, since a class such as `toc` on them would make the whole page one
 * list.
 */
const mayList = (element: Html.Element): boolean =>
  !['html', 'body'].includes(element.tagName) &&
  (LISTS.has(element.tagName) ||
    /^(?:list|listmain|toc)$|chapter/.test(idOf(element)) ||
    /chapter-list|catalog|toc/.test(classOf(element)))

const OTHER_BOOKS = /recommend|related|ranking|hot|popular/i
const STRUCTURED = /chapter|catalog|toc|listmain/i
const CHAPTER_TITLE = /第.{1,12}[章回节]|序章|番外|prologue|epilogue/i
/** Of the text of a page. */
const LEAST_SHARE = 0.2

interface FoundList {
  found: ChapterLink[]
  isStructured: boolean
  score: number
}

function bestList(page: Html.Document, url: string, isChapter: boolean): FoundList | undefined {
  const pageLength = lengthOf(page)
  let best: FoundList | undefined
  for (const element of elementsOf(page, isAside)) {
    const names = `${idOf(element)} ${classOf(element)}`
    if (!mayList(element) || OTHER_BOOKS.test(names)) continue
    const found = links(element, url)
    if (found.length < 2) continue
    const isStructured = STRUCTURED.test(names)
    const titles = found.reduce((sum, { title }) => sum + title.replace(/\s+/g, '').length, 0)
    // Neither length counts white space, so they can be compared: on a page of 10,000 signs the
    // titles need at least 2,000. A list with a telling id or class is spared this, unless the
    // page may be a chapter.
    if ((isChapter || !isStructured) && titles < LEAST_SHARE * pageLength) continue
    const repeated = largestFolder(found) / found.length
    const numbered = found.filter((link) => isChapterLink(link)).length / found.length
    // Without a telling name a list must prove itself: three links or more, titles that make up at
    // least half of its text, and either half of them numbered or four fifths in one folder.
    const isLoose = found.length < 3 || titles < lengthOf(element) / 2 || (numbered < 0.5 && repeated < 0.8)
    if (!isStructured && isLoose) continue
    // The number of links counts most, up to 1000. Fifty numbered links from one folder in a
    // structured list score 50 + 100 + 40 + 20 = 210. On a tie the element met first stays, which
    // is the outer one of two nested.
    const score = Math.min(found.length, 1000) + (isStructured ? 100 : 0) + 40 * numbered + 20 * repeated
    if (!best || score > best.score) best = { found, isStructured, score }
  }
  return best
}

const isChapterLink = (link: ChapterLink): boolean =>
  chapterNumber(link) !== null || CHAPTER_TITLE.test(link.title)

/** How many of them lie side by side. */
function largestFolder(found: readonly ChapterLink[]): number {
  const folders = new Map<string, number>()
  for (const { url } of found) {
    // Cuts off what follows the last slash, so `/book/7/12.html` and `/book/7/13.html` both fall
    // under `/book/7/`.
    const folder = new URL(url).pathname.replace(/[^/]*$/, '')
    folders.set(folder, (folders.get(folder) ?? 0) + 1)
  }
  // `bestList` passes two links or more, so there is a largest value to find.
  return Math.max(...folders.values())
}
