/*
 * Gathers the links that may be chapters, tells from their numbers which way a list runs, and
 * finds the next page of a list or chapter. Each address goes through `followable`, so what comes
 * out is canonical, on the same site and not the page itself. `ascending` turns a list round when
 * `isDescending` says so.
 */
import type { DefaultTreeAdapterTypes as Html } from 'parse5'
import { numberInTitle } from '../../../shared/novel/index.ts'
import { attributeOf, elementsOf, textOf } from '../html.ts'
import { followable, pageIdentity } from './addresses.ts'

export interface ChapterLink {
  url: string
  title: string
}

const MAX_TITLE = 300
const NAVIGATION =
  /^(?:[上下]一[页章节]|首页|尾页|末页|目录|返回|书架|登录|注册|next(?:\s+(?:page|chapter))?|previous|index|contents|login|register)$|^(?:next|prev(?:ious)?)\s*[:：]|^[上下]一[章节]/i
const NO_PAGE = /\.(?:png|jpe?g|gif|svg|css|js|zip|exe)$/i

export const titleOf = (element: Html.Element): string => textOf(element).replace(/\s+/g, ' ').trim()

export const anchorsOf = (root: Html.Node): Html.Element[] =>
  [...elementsOf(root)].filter(
    (element) => element.tagName === 'a' && attributeOf(element, 'href') !== undefined,
  )

/** What may be chapters below an element, each once, in the order of the page. */
export function links(root: Html.Node, pageUrl: string): ChapterLink[] {
  // Setting a known address again keeps its first place but takes the newer title.
  const found = new Map<string, string>()
  for (const element of elementsOf(root)) {
    // Drop-down lists carry their addresses in the `value` of each option; elements of other kinds
    // have no target and are skipped.
    const name = { a: 'href', option: 'value' }[element.tagName]
    const target = name && attributeOf(element, name)
    if (!target || /^(?:#|javascript:)/i.test(target)) continue
    const title = titleOf(element)
    if (!title || title.length > MAX_TITLE || NAVIGATION.test(title)) continue
    const url = followable(target, pageUrl)
    if (url && !NO_PAGE.test(new URL(url).pathname)) found.set(url, title)
  }
  return [...found].map(([url, title]) => ({ url, title }))
}

/** As its title says it, or else its address: "/ch_12/". */
export function chapterNumber({ title, url }: ChapterLink): number | null {
  const inAddress = /(?:chapter|ch)[\s_-]*(\d+)\b/i.exec(new URL(url).pathname)?.[1]
  // The title goes first; the address is asked when the title gives no number.
  return numberInTitle(title) ?? (inAddress === undefined ? null : Number(inAddress))
}

/** Many sites list the newest chapter first. */
export function isDescending(list: readonly ChapterLink[]): boolean {
  // Links without a number drop out, but seven in ten must have one, and each must be smaller than
  // the one before: 9, 8, 7 is descending, 9, 8, 8 isn't.
  const numbers = list.flatMap((link) => chapterNumber(link) ?? [])
  return (
    numbers.length >= 2 &&
    numbers.length >= 0.7 * list.length &&
    numbers.every((number, index) => index === 0 || number < numbers[index - 1]!)
  )
}

export const ascending = (list: readonly ChapterLink[]): ChapterLink[] =>
  isDescending(list) ? list.toReversed() : [...list]

const NEXT_CHAPTER = /下一章|next\s+chapter/i
const NEXT_PAGE = /下一?页|next\s+page|^(?:next|›|»)$/i

/** The next page of the same chapter, or of the same list. */
export function nextPage(page: Html.Node, pageUrl: string, mode: 'catalog' | 'chapter'): string | null {
  for (const anchor of anchorsOf(page)) {
    const title = textOf(anchor).trim()
    const isNext = NEXT_PAGE.test(title) || attributeOf(anchor, 'rel') === 'next'
    if (!isNext || NEXT_CHAPTER.test(title)) continue
    if (mode === 'catalog' && /chapter|第.*章/i.test(title)) continue
    const url = followable(attributeOf(anchor, 'href')!, pageUrl)
    // "Next" may lead to another chapter. `/12_2.html` has the same identity as `/12.html` and is
    // taken; `/13.html` isn't, and the search goes on.
    if (url && pageIdentity(url) === pageIdentity(pageUrl)) return url
  }
  return null
}
