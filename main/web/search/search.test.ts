/*
 * Tests the search from reading single answers up to the choice between the two services, without
 * any network. Either fetch is replaced by a function that makes responses, or a whole service by
 * one that succeeds, fails or hangs. HITS serves the parser's table and also the run through the
 * real MCP client.
 */
import { Response } from 'undici'
import type { fetch as undiciFetch } from 'undici'
import { expect, test } from 'vitest'
import { createExaGuardedFetch } from './hosted-fetch.ts'
import { parseExaSearchResult, searchExa } from './hosted.ts'
import { parseSearchHtml } from './read-hits.ts'
import { searchDuckDuckGo } from './results-page.ts'
import type { WebSearchResult } from './results.ts'
import { WebSearchError } from './search-error.ts'
import { searchWeb } from './search-web.ts'

/**
 * Holds the hard cases of the labelled form: a full stop behind an address that ends in a bracket,
 * lines about date and author that belong to no snippet, a label whose text begins on the next
 * line, a link inside a snippet, and a rule between two hits.
 */
const HITS = `Title: Keepers' pay, 1880
URL: https://lamps.com/pay_(1880).
Published: 2019-04-01T00:00:00.000Z
Author: A. Keeper
Highlights:
A principal keeper earned £50 [a year](https://lamps.com/year).
Oil was free.

---

Title: Wicks
URL: https://lamps.com/wicks
Text: Trimmed at four.`
/**
 * The second argument adds fields beside the content, such as isError.
 */
const said = (text: string, more = {}) => ({ content: [{ type: 'text', text }], ...more })

// A list is what the parser should return, a string the code of the error it should throw.
test.each([
  [
    'hits for people',
    said(HITS),
    [
      {
        title: "Keepers' pay, 1880",
        url: 'https://lamps.com/pay_(1880)',
        snippet: 'A principal keeper earned £50 [a year](https://lamps.com/year). Oil was free.',
      },
      { title: 'Wicks', url: 'https://lamps.com/wicks', snippet: 'Trimmed at four.' },
    ],
  ],
  [
    'links alone',
    said('[Pay](https://lamps.com/pay_(1880)) — fifty pounds'),
    [{ title: 'Pay', url: 'https://lamps.com/pay_(1880)', snippet: 'fifty pounds' }],
  ],
  [
    'data',
    {
      structuredContent: {
        results: [
          { name: 'Pay', link: 'HTTPS://LAMPS.com/' },
          { name: 'Again', link: 'https://lamps.com' },
        ],
      },
    },
    [{ title: 'Pay', url: 'https://lamps.com/', snippet: '' }],
  ],
  ['that there is nothing', said('No search results found. Please try a different query.'), []],
  ['no data', said('{"results": []}'), []],
  ['a refusal', said('Rate limit', { isError: true }), 'provider_rejected'],
  ['rubbish', said('<html>Hello'), 'malformed_content'],
  ['nothing at all', undefined, 'malformed_content'],
])('the hosted search may answer with %s', (_what, answer, expected) => {
  // Wrapped in a function, because toThrow has to make the call itself to catch the error.
  const parse = () => parseExaSearchResult(answer, 10)
  if (typeof expected === 'string') expect(parse).toThrow(expect.objectContaining({ code: expected }))
  else expect(parse()).toEqual(expected)
})

/**
 * The name stands partly in a nested element, so the snippet is right only when text is gathered
 * from all levels.
 */
const hit = (name: string, href: string) =>
  `<div class="result results_links"><a class="result__a" href="${href}">${name}</a><a class="result__snippet">About <b>${name}</b></a></div>`

test('of a results page the hits are read, and a page without any says why', () => {
  // Only the first two may remain. "/settings" stays on the search site, the ad gets the class
  // "result--ad", and the last one leads to an ftp address.
  const page = [
    hit('Pay', '//duckduckgo.com/l/?uddg=https%3A%2F%2Flamps.com%2Fpay&rut=1'),
    hit('Wicks', 'https://lamps.com/wicks'),
    hit('Settings', '/settings'),
    hit('Ad', 'https://shop.com').replace('results_links', 'result--ad'),
    hit('File', '//duckduckgo.com/l/?uddg=ftp%3A%2F%2Flamps.com'),
  ].join('')
  const read = (html: string, limit = 10) => parseSearchHtml({ html, limit })
  const pay = { title: 'Pay', url: 'https://lamps.com/pay', snippet: 'About Pay' }
  const wicks = { title: 'Wicks', url: 'https://lamps.com/wicks', snippet: 'About Wicks' }
  expect(read(page)).toEqual({ ok: true, results: [pay, wicks] })
  expect(read(page, 1)).toEqual({ ok: true, results: [pay] })
  // No hits, but the page says so itself, which makes it a proper answer.
  expect(read('<div class="no-results">Nothing</div>')).toEqual({ ok: true, results: [] })
  const refused = (why: string) => ({ ok: false, message: expect.stringContaining(why) as string })
  // The hits in front of the form must not save the page.
  expect(read(`${page}<form id="challenge-form">`)).toEqual(refused('限流'))
  expect(read('<p>A new layout')).toEqual(refused('无法识别'))
  // More elements than the 20,000 that the reader allows.
  expect(read('<i>'.repeat(30_000))).toEqual(refused('过于复杂'))
})

const answering = (answer: (url: URL, init: RequestInit) => Response) =>
  (async (url: URL, init: RequestInit) => answer(url, init)) as unknown as typeof undiciFetch

test('a results page that moves is not followed', async () => {
  const { signal } = new AbortController()
  // The address would be easy to follow, so the refusal comes from the status alone.
  const fetchImpl = answering(() => new Response(null, { status: 302, headers: { location: '/' } }))
  const searching = searchDuckDuckGo({ query: 'lamps', limit: 3, signal }, fetchImpl as never)
  await expect(searching).rejects.toThrow('意外重定向')
})

test('the hosted search is asked over its own protocol, for as many hits as are wanted', async () => {
  const calls: unknown[] = []
  const fetchImpl = answering((_url, { method, body }) => {
    // The client may ask by GET for a stream of messages. The guarded fetch hands a 405 to such a
    // request back instead of throwing, and the client goes on without the stream.
    if (method !== 'POST') return new Response(null, { status: 405 })
    const { id, method: name, params } = JSON.parse(body as string)
    // A message without an id is a notification, which expects no result.
    if (id === undefined) return new Response(null, { status: 202 })
    if (name === 'tools/call') calls.push(params)
    // Gives back the version the client has asked for, so the test doesn't depend on which one
    // that is.
    const server = {
      protocolVersion: params.protocolVersion,
      capabilities: { tools: {} },
      serverInfo: { name: 's', version: '1' },
    }
    const result = name === 'initialize' ? server : said(HITS)
    const headers = { 'content-type': 'application/json' }
    // The id has to be the one of the request, or the client couldn't match the answer to its
    // call.
    return new Response(JSON.stringify({ jsonrpc: '2.0', id, result }), { headers })
  })
  const { signal } = new AbortController()
  expect(await searchExa({ query: 'lamps', limit: 2, signal }, { fetchImpl })).toHaveLength(2)
  // Exactly one call, with the limit under the name the tool has for it.
  expect(calls).toEqual([{ name: 'web_search_exa', arguments: { query: 'lamps', numResults: 2 } }])
  // Here the very first request fails. The status passes through ExaHttpStatusError and
  // classifyHttpStatus to the code below.
  const refusing = answering(() => new Response('Too many', { status: 429 }))
  const refused = searchExa({ query: 'lamps', limit: 2, signal }, { fetchImpl: refusing })
  await expect(refused).rejects.toMatchObject({ code: 'transport_unavailable' })
})

test('where the hosted search sends on, nothing that belongs to one server goes to another', async () => {
  const asked: object[] = []
  const { fetch } = createExaGuardedFetch({
    fetchImpl: answering((url, { method, body, headers }) => {
      const sent = new Headers(headers)
      // Written down before answering, one entry for each hop, so that the hops can be compared
      // below.
      asked.push({
        at: url.host,
        method,
        body: Boolean(body),
        session: sent.has('mcp-session-id'),
        type: sent.has('content-type'),
      })
      // Leads from a.com/ to a.com/2 on the same server, then to b.com/ and on to b.com/3, which
      // is not in the table and gets a plain answer.
      const location = { 'a.com/': '/2', 'a.com/2': 'https://b.com/', 'b.com/': 'https://b.com/3' }[
        url.host + url.pathname
      ]
      // 307 keeps method and body, while 303 turns the request into a GET without a body.
      return new Response(
        null,
        location ? { status: url.host === 'b.com' ? 303 : 307, headers: { location } } : {},
      )
    }),
  })
  const headers = { 'mcp-session-id': 's', 'content-type': 'application/json' }
  await fetch('https://a.com/', { method: 'POST', body: '{}', headers })
  const sent = { at: 'a.com', method: 'POST', body: true, session: true, type: true }
  const elsewhere = { ...sent, at: 'b.com', session: false }
  // The second request equals the first, as the origin is the same. The third has lost only the
  // session, and the fourth method, body and type as well. The session doesn't come back, because
  // each hop starts from what the last one has sent.
  expect(asked).toEqual([sent, sent, elsewhere, { ...elsewhere, method: 'GET', body: false, type: false }])
  await expect(fetch('http://a.com/')).rejects.toThrow('https')
})

const HIT: WebSearchResult[] = [{ title: 'Pay', url: 'https://lamps.com/', snippet: '' }]
/**
 * Settles only when its signal is aborted, so a test with it ends by a deadline or a stop.
 */
const hanging = ({ signal }: { signal: AbortSignal }) =>
  new Promise<never>((_, reject) => signal.addEventListener('abort', () => reject(signal.reason as Error)))
/**
 * Returns a service and doesn't throw by itself; the error comes when searchWeb calls it.
 */
const failing = (code: ConstructorParameters<typeof WebSearchError>[0]) => async () => {
  throw new WebSearchError(code)
}

test.each([
  ['refuses', failing('provider_rejected'), 'provider_rejected'],
  ['hangs', hanging, 'timeout'],
  ['talks rubbish', failing('malformed_content'), 'malformed_content'],
])(
  'when the hosted search %s, the results page answers in the same time',
  async (_how, hosted, fallbackReason) => {
    const { signal } = new AbortController()
    const wanted = { query: 'lamps', limit: 3, signal }
    // Of the 100 milliseconds the hosted search gets 50, after which the hanging one is given up
    // with time left for the results page.
    const outcome = await searchWeb(wanted, { hosted, resultsPage: async () => HIT, timeoutMs: 100 })
    const diagnostics = { fallback: true, fallbackReason }
    expect(outcome).toEqual({ provider: 'duckduckgo-html', results: HIT, diagnostics })
    // When both fail, the message is the one of searchWeb and not that of either service.
    const both = searchWeb(wanted, { hosted, resultsPage: failing('provider_unavailable'), timeoutMs: 100 })
    await expect(both).rejects.toThrow('网络搜索暂时不可用')
    // The results page hangs here, so the end of the whole time decides, however the hosted search
    // has failed.
    const late = searchWeb(wanted, { hosted, resultsPage: hanging, timeoutMs: 100 })
    await expect(late).rejects.toMatchObject({ code: 'timeout' })
  },
)

test('a search that was stopped asks nobody else', async () => {
  const stop = new AbortController()
  // Makes a call to the second service an error.
  const resultsPage = async () => expect.unreachable()
  const searching = searchWeb(
    { query: 'lamps', limit: 3, signal: stop.signal },
    { hosted: hanging, resultsPage },
  )
  // searchWeb has run up to its first await by now, so the hosted search is already waiting for
  // the signal.
  stop.abort()
  await expect(searching).rejects.toMatchObject({ code: 'aborted' })
})
