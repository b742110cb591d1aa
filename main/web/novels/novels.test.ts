/*
 * Checks how chapters are numbered, how addresses are made canonical, and what `parseBookPage`
 * finds in a catalog or a chapter page. Small pieces of HTML are put together by `parse`,
 * `chapter` and `list`, read under one site address and compared with the answer. A refused page
 * comes back as `ok: false` with a code and not as an exception, so refusals are compared as
 * values too. The fixtures are constant strings, so no test depends on another.
 */
import { expect, test } from 'vitest'
import { canonicalBookUrl } from './addresses.ts'
import { chapterNumber, type ChapterLink } from './links.ts'
import { parseBookPage, type WebParserJob } from './parse.ts'

const SITE = 'https://books.example-site.com'
/**
 * 154 characters with a space at the end, so that repeats join cleanly; expected texts are trimmed
 * for that reason.
 */
const PROSE = 'He waited on the quay until the last boat had come in, and nobody looked up. '.repeat(2)

/**
 * `rest` is spread last, so that `chapter` can replace the kind and a test can add a list of
 * chapters.
 */
const parse = (body: string, path = '/book/', rest: Partial<WebParserJob> = {}) =>
  parseBookPage({ kind: 'catalog', html: `<html><body>${body}</body></html>`, url: SITE + path, ...rest })
/**
 * Without an expected title the key is left out altogether, since spreading `false` adds nothing.
 */
const chapter = (body: string, path = '/book/1.htm', expectedTitle?: string) =>
  parse(body, path, { kind: 'chapter', ...(expectedTitle !== undefined && { expectedTitle }) })
/**
 * Addresses count up from 0 in the order given, whatever the titles say: in `NEWEST`, 第十章 gets
 * /book/0.htm. So only the titles show that this list runs backwards.
 */
const list = (titles: string[], attributes = '') =>
  `<ul ${attributes}>${titles.map((title, at) => `<li><a href="/book/${at}.htm">${title}</a></li>`).join('')}</ul>`

// A numeral before 章 isn't enough: 两千章 lacks the 第 and gives null. Where the title has no number
// the address can give one, as /ch_12/ does for "Rain".
test.each([
  ['第一百零五章', '/x', 105],
  ['两千章', '/x', null],
  ['第十二 回', '/x', 12],
  ['Chapter 12: Rain', '/x', 12],
  ['Rain', '/ch_12/', 12],
  ['Rain', '/x', null],
])('the number of "%s" at %s', (title, path, number) => {
  expect(chapterNumber({ title, url: SITE + path })).toBe(number)
})

test('an address keeps its escapes and loses how it was found', () => {
  const canonical = (path: string) => canonicalBookUrl(SITE + path).slice(SITE.length)
  // The escaped question mark must stay escaped, or it would begin the query. Escapes get capitals
  // in the path but stay as they are in the query.
  expect(canonical('/why%3f?id=%b5%da&utm_source=x&fbclid=1#top')).toBe('/why%3F?id=%b5%da')
  // %7E is a plain ~ and is undone; %e7 alone is no complete UTF-8 character, so it remains an
  // escape.
  expect(canonical('/%7Eann/%e7')).toBe('/~ann/%E7')
})

const MADARA = '<div class="manga-chapters-holder"></div>'
const WIKI = (links: string) => `<div id="mw-content-text"><div class="mw-parser-output">${links}</div></div>`
const NEWEST = ['第十章', '第九章', '第八章']

// Null stands for a page that was read without an error but has no catalog to offer.
test.each<[string, string, string, object | null]>([
  [
    'newest first',
    list(NEWEST),
    '/book/',
    { descending: true, chapters: [...NEWEST].reverse(), adapter: 'generic-v1' },
  ],
  ['what others read', list(['Chapter 1', 'Chapter 2', 'Chapter 3'], 'class="photo-list"'), '/book/', null],
  ['a menu', `<nav>${list(['Chapter 1', 'Chapter 2', 'Chapter 3'])}</nav>`, '/book/', null],
  [
    'a list that comes later',
    MADARA,
    '/novel/quay/',
    { ajaxCatalog: `${SITE}/novel/quay/ajax/chapters/`, chapters: [] },
  ],
  [
    'one page below',
    WIKI('<a href="/book/I">I</a>') + list(['Chapter 1', 'Chapter 2', 'Chapter 3']),
    '/book',
    null,
  ],
  [
    'two pages below',
    WIKI('<a href="/book/I">I</a><a href="/book/II">II</a><a href="/x">X</a>'),
    '/book',
    { chapters: ['I', 'II'] },
  ],
])('a page with %s', (_what, body, path, expected) => {
  const answer = parse(body, path)
  if (!answer.ok) throw new Error(answer.code)
  const titles = {
    chapters: (answer.result as { chapters: ChapterLink[] } | null)?.chapters.map(({ title }) => title),
  }
  // The titles replace the chapter objects, so a row can list plain strings; fields that a row
  // doesn't name go unchecked.
  if (expected) expect({ ...answer.result, ...titles }).toMatchObject(expected)
  else expect(answer.result).toBeNull()
})

const MENU = list(['Foreword', 'Rain', 'Silence'])
const LONG = `<article>${PROSE.repeat(5)}</article>`

test('a chapter is read with all that it leads to, also between menus', () => {
  const ways = '<a href="1_2.htm">下一页</a><a href="2.htm">Next: Chapter 2</a><a href="/book/">目录</a>'
  expect(chapter(`<h1>Rain</h1>${MENU}${LONG}${ways}`)).toEqual({
    ok: true,
    result: {
      title: 'Rain',
      text: PROSE.repeat(5).trim(),
      nextPage: `${SITE}/book/1_2.htm`,
      nextChapter: `${SITE}/book/2.htm`,
      catalogLinks: [`${SITE}/book/`],
    },
  })
})

/**
 * Seen from 1.htm, the words promise a further page, but 2.htm may as well be the next chapter.
 */
const TURN = '<a href="2.htm">下一页</a>'
const headed = (title: string) => `<title>Rain</title><link rel="next" href="2.htm" title="${title}">`

// The list of the book or a title such as "3. Silence" proves another chapter. "Page 2 of 3" and
// "Rain 2/3" don't, and then the whole chapter is refused, as its text might go on there.
test.each<[string, string, string[], boolean]>([
  ['in the list of the book', '', [`${SITE}/book/2.htm`], true],
  ['with a title of its own', headed('3. Silence'), [], true],
  ['that is only numbered', headed('Page 2 of 3'), [], false],
  ['with the same title', headed('Rain 2/3'), [], false],
  ['that nothing tells of', '', [`${SITE}/book/3.htm`], false],
])('a "next page" %s', (_what, head, chapters, isChapter) => {
  const page = `${head}<h1>Rain</h1>${LONG}${TURN}`
  expect(parse(page, '/book/1.htm', { kind: 'chapter', chapters })).toMatchObject(
    isChapter
      ? { result: { nextPage: null, nextChapter: `${SITE}/book/2.htm` } }
      : { ok: false, code: 'invalid_chapter' },
  )
})

test('a page in the list of the book is a chapter, even where its address looks like a further page', () => {
  const page = `<h1>Rain</h1>${LONG}<a href="1_2.htm">下一页</a>`
  const address = `${SITE}/book/1_2.htm`
  // Without the list, the same link from the same address is a `nextPage`, as in the test of all
  // links above.
  expect(parse(page, '/book/1.htm', { kind: 'chapter', chapters: [address] })).toMatchObject({
    result: { nextPage: null, nextChapter: address },
  })
})

test('a short chapter is found between menus that name the book', () => {
  // The book's name is no link, so leaving out link texts alone would not keep it out of the
  // chapter.
  const menu =
    '<ul><li><a href="0.htm">Prev</a></li><li>The Long Quay of Larks</li><li><a href="2.htm">Next</a></li></ul>'
  expect(chapter(`${menu}<div><p>${PROSE}</p></div>${menu}`)).toMatchObject({
    result: { text: PROSE.trim() },
  })
})

// `parseBookPage` passes on the code of a `SourceAcquisitionError` and answers 'invalid_chapter'
// to any other error. `TURN` is refused here because `chapter` hands over no list that could
// explain it.
test.each([
  ['a list of chapters', `<h1>The Quay</h1>${list(['Rain', 'Silence', 'Salt', 'Tide'])}`, 'not_chapter'],
  ['a page that goes on elsewhere', `<h1>Rain</h1>${LONG}${TURN}`, 'invalid_chapter'],
  ['a wall', `<h1>Rain</h1><article>请先登录。${PROSE}</article>`, 'invalid_chapter'],
  ['less than a chapter', `<h1>Chapter 1</h1><article>Soon.</article>`, 'invalid_chapter'],
  ['garbled text', `<h1>Rain</h1><article>${PROSE}${'\uFFFD'.repeat(9)}</article>`, 'invalid_chapter'],
  ['a page without end', 'x'.repeat(2 ** 21 + 1), 'too_large'],
])('%s is no chapter', (_what, body, code) => {
  expect(chapter(body)).toEqual({ ok: false, code })
})

test('a chapter has the title that was expected, whatever is noted beside it', () => {
  const page = `<h1>第3章 重逢</h1>${LONG}`
  // The bracketed note 修 is overlooked, while another number and name are not.
  expect(chapter(page, '/3', '第3章 重逢（修）').ok).toBe(true)
  expect(chapter(page, '/3', '第4章 别离').ok).toBe(false)
})

test('a chapter without a frame of its own is what stands around its paragraphs', () => {
  // The paragraphs lie at different depths, so only the outer div holds both; the link to the
  // start page stays outside.
  const section = `<div><p>${PROSE}</p><div><p>${PROSE}</p></div></div>`
  expect(chapter(`<h1>Rain</h1><a href="/">Home</a>${section}`)).toMatchObject({
    result: { text: `${PROSE.trim()}\n${PROSE.trim()}` },
  })
})

test('the few words before the first section of a long chapter are read, its contents and menus are not', () => {
  // A section with nothing but a link counts as contents, while the equally short sentence after
  // it belongs to the text.
  const contents = '<div><a href="2.htm">Silence</a></div>'
  const body = `<div>${MENU}<h1>Rain</h1>${contents}<div>It began at night.</div><div><p>${PROSE.repeat(5)}</p></div></div>`
  expect(chapter(body)).toMatchObject({ result: { text: `It began at night.\n${PROSE.repeat(5).trim()}` } })
})
