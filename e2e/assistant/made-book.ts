/*
 * Builds a small EPUB in memory for tests, one XHTML page per chapter, named by its position, with
 * a manifest and a spine in the given order.
 */
import { archiveOf } from '../../main/novel/manuscripts/archive-of.ts'

/** An EPUB with a page for each of these chapters. */
export function bookOf(chapters: readonly { title: string; text: string }[]): Buffer {
  const pages = chapters.map(({ title, text }, at) => ({
    name: `p${at}.xhtml`,
    content: `<html><body><h1>${title}</h1><p>${text}</p></body></html>`,
  }))
  const items = pages.map(
    ({ name }) => `<item id="${name}" href="${name}" media-type="application/xhtml+xml"/>`,
  )
  const spine = pages.map(({ name }) => `<itemref idref="${name}"/>`)
  // EPUB wants `mimetype` as the first entry and uncompressed, hence its place and method 0. The
  // container then points to `b.opf`.
  return archiveOf([
    { name: 'mimetype', content: 'application/epub+zip', method: 0 },
    { name: 'META-INF/container.xml', content: '<container><rootfile full-path="b.opf"/></container>' },
    {
      name: 'b.opf',
      content: `<package><manifest>${items.join('')}</manifest><spine>${spine.join('')}</spine></package>`,
    },
    ...pages,
  ])
}
