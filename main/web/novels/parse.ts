import { SourceAcquisitionError } from '../../network/index.ts'
import { discoverCatalogPage, type WebCatalogPage } from './catalogue.ts'
import { extractChapterPage, type WebChapterPage } from './chapter.ts'

export interface WebParserJob {
  kind: 'catalog' | 'chapter'
  html: string
  /** After all redirects. */
  url: string
  expectedTitle?: string
  /** The addresses in the book's list: a link to one of them leads to another chapter, whatever it says. */
  chapters?: readonly string[]
}

export type WebParserAnswer =
  | { ok: true; result: WebCatalogPage | WebChapterPage | null }
  | { ok: false; code: string }

/** A page of a book on the web: where its chapters are, or what one says. */
export function parseBookPage({ kind, html, url, expectedTitle, chapters }: WebParserJob): WebParserAnswer {
  try {
    const result =
      kind === 'catalog'
        ? discoverCatalogPage(html, url)
        : extractChapterPage(html, url, { title: expectedTitle, chapters })
    return { ok: true, result }
  } catch (error) {
    return { ok: false, code: error instanceof SourceAcquisitionError ? error.code : 'invalid_chapter' }
  }
}
