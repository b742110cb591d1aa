import type { readWebPage, ReadWebPageOptions, ReadWebPageResult } from './read-web-page.ts'

type LoadPage = typeof readWebPage

/** Keeps the pages that were read last, so that a model reads on in a long one without asking its server again. */
export function createResearchPageCache(load: LoadPage, maxPages: number): LoadPage {
  /** The longest unused first. */
  const pages = new Map<string, ReadWebPageResult>()
  const underWay = new Map<string, { signal: AbortSignal | undefined; page: Promise<ReadWebPageResult> }>()

  function find(key: string, useBrowser: boolean): ReadWebPageResult | undefined {
    const [at, page] =
      [...pages].find(([known, { url }]) => known === key || keyOf(url, useBrowser) === key) ?? []
    if (!at || !page) return undefined
    pages.delete(at)
    pages.set(at, page)
    return page
  }

  async function loadInto(key: string, address: string, options: ReadWebPageOptions) {
    try {
      const page = await load(address, options)
      pages.set(key, page)
      for (const oldest of pages.keys()) {
        if (pages.size <= maxPages) break
        pages.delete(oldest)
      }
      return page
    } finally {
      underWay.delete(key)
    }
  }

  return async (address, options) => {
    const { signal, useBrowser = false } = options
    const key = keyOf(address, useBrowser)
    const known = find(key, useBrowser)
    if (known) return known
    const other = underWay.get(key)
    // Whoever stops another call must not stop this one.
    if (other && other.signal === signal) return other.page
    const page = loadInto(key, address, options)
    underWay.set(key, { signal, page })
    return page
  }
}

/** What follows a "#" is a place in the same page, unless its scripts go by it as by a path. */
const keyOf = (address: string, useBrowser: boolean): string =>
  `${useBrowser ? 'browser' : 'http'}:${address.trim().replace(/#(?![!/]).*$/s, '')}`
