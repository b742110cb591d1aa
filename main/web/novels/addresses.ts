import { assertPublicHttpUrl } from '../../network/index.ts'

/** How an address was found, and by whom: it leads to the same page without. */
const TRACKING = /^(?:utm_|(?:fbclid|gclid)(?:=|$))/i
const PAGE_NUMBER = /^(?:page|p|pg)(?:=|$)/

/** One text for all addresses of a page. Escapes that mean something stay: "%3F" in a path begins no query. */
export function canonicalBookUrl(raw: string, base?: string): string {
  const url = assertPublicHttpUrl(base === undefined ? raw : new URL(raw, base))
  url.hash = ''
  url.pathname = url.pathname.replace(/%[\da-f]{2}/gi, (escape) => {
    const sign = String.fromCharCode(Number.parseInt(escape.slice(1), 16))
    return /[\w\-.!~*'()]/.test(sign) ? sign : escape.toUpperCase()
  })
  dropParameters(url, TRACKING)
  return url.href
}

/** Not through `searchParams`, which takes every text for UTF-8. */
function dropParameters(url: URL, dropped: RegExp): void {
  const kept = url.search
    .slice(1)
    .split('&')
    .filter((parameter) => !dropped.test(parameter))
  url.search = kept.join('&')
}

/** The same for all pages of one chapter, or of one list. */
export function pageIdentity(address: string): string {
  const url = new URL(address)
  url.hash = ''
  dropParameters(url, PAGE_NUMBER)
  url.pathname = url.pathname
    .replace(/(?:_\d+|-page-?\d+)(?=\.[a-z]+$)/i, '')
    .replace(/\/page\/\d+\/?$/i, '/')
  return url.href
}

/** Where a link leads, as long as it is another page of the same site. */
export function followable(target: string, pageUrl: string): string | undefined {
  try {
    const url = canonicalBookUrl(target, pageUrl)
    const isOther = url !== canonicalBookUrl(pageUrl)
    return isOther && new URL(url).origin === new URL(pageUrl).origin ? url : undefined
  } catch {
    // Neither an address nor a public one.
    return undefined
  }
}
