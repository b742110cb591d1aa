/*
 * Checks which part of a page extractReadableHtml takes for its main text: what a given reader
 * finds, else a main or article container, else the whole body. It also checks how lines and links
 * are written, and what happens at the limits of length and of elements.
 */
import { expect, test } from 'vitest'
import { TooComplexPageError } from '../html.ts'
import { extractReadableHtml } from './readable-html.ts'

/**
 * With 71 characters this is above the default minChars of 60, as WIND is with 73; "Soon." is
 * below it and counts as no text.
 */
const RAIN = 'Rain fell on the harbour, and nobody came down to the boats that night.'
const WIND = 'Wind rose towards the morning, and took the last of the lanterns with it.'
const page = (body: string) => `<html><head><title> Ebb </title></head><body>${body}</body></html>`

test.each([
  ['the first part that says enough', `<p>${WIND}</p><main>Soon.</main><article>${RAIN}</article>`, RAIN],
  ['an element with the role of one', `<p>${WIND}</p><div role="main">${RAIN}</div>`, RAIN],
  [
    'lines',
    `<main>Ebb<p>${RAIN}</p><p>Then<br>it\n <b>stop</b>ped.</p><pre>Low\ntide</pre></main>`,
    `Ebb\n${RAIN}\nThen\nit stopped.\nLow\ntide`,
  ],
  ['no menus', `<main><nav>Home</nav><script>x()</script>${RAIN}<footer>2027</footer></main>`, RAIN],
  [
    'where its links lead',
    `<main>${RAIN} <a href="/2?a=(b)">Next<svg><text>›</text></svg></a> <a href="#top">Up</a> <a href="javascript:x()">Like</a></main>`,
    `${RAIN} [Next](https://tides.example/2?a=(b)) Up Like`,
  ],
])('of a page its main text is read: %s', (_, body, text) => {
  const read = extractReadableHtml(page(body), { url: 'https://tides.example/1' })
  expect(read).toEqual({ method: 'semantic-container', title: 'Ebb', text, truncated: false })
})

test('a page without a main part is read whole, and one that says next to nothing not at all', () => {
  // The minimum is measured before the text is cut, so four characters may come back though 60 are
  // required.
  const read = extractReadableHtml(page(`<div>${RAIN}</div>`), { maxChars: 4 })
  expect(read).toEqual({ method: 'body-text', title: 'Ebb', text: 'Rain', truncated: true })
  expect(extractReadableHtml(page('<main>Soon.</main>'))).toBeNull()
  expect(() => extractReadableHtml(page('<p>'.repeat(100)), { maxElements: 50 })).toThrow(TooComplexPageError)
})

test('a page that is nested as deeply as it may be is read in a moment', { timeout: 20_000 }, () => {
  // Stays below the 30,000 elements allowed. Since outermost doesn't look inside a match, the text
  // of the empty articles is gathered once, not 29,000 times, before the body is tried.
  const nested = `<p>${RAIN}</p>${'<article>'.repeat(29_000)}`
  expect(extractReadableHtml(nested)).toMatchObject({ method: 'body-text', text: RAIN })
})

test('whoever knows better where the text is comes first, as long as they find one', () => {
  const body = page(`<main>${RAIN}</main>`)
  const readBy = (readContent: () => { title?: string; text: string } | null) =>
    extractReadableHtml(body, { readContent })
  expect(readBy(() => ({ title: 'Flood', text: WIND }))).toMatchObject({
    method: 'readable-content',
    title: 'Flood',
    text: WIND,
  })
  const failing = () => {
    throw new Error('It has no idea.')
  }
  // An error, null and too short a text all lead on to the containers. The reader was given a
  // parsed copy of its own, so nothing it changed is missing there.
  for (const other of [failing, () => null, () => ({ text: 'Soon.' })])
    expect(readBy(other)).toMatchObject({ method: 'semantic-container', text: RAIN })
})
