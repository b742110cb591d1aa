/*
 * Checks how a web page becomes text, from the bytes a server sends to the result that is kept.
 * Some tests hand a source straight to readPageText and so check parsing and decoding alone;
 * others go through read, which sends readWebPage to a local server that site opens behind
 * invented public names. The limiter, the deadline, the batch progress and the cache are tried by
 * themselves, with short or fake times. Opened servers gather in a shared list that is emptied
 * after each test.
 */
import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { fetch as plainFetch, type RequestInit, Response } from 'undici'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { createGuardedFetch, WebFetchError } from '../../network/index.ts'
import { createWebBatchProgress } from './batch.ts'
import { readBoundedBody } from './bounded-body.ts'
import { createPageDeadline } from './deadline.ts'
import { AcquisitionLimiter } from './limiter.ts'
import { classifyMediaType } from './media-type.ts'
import { createResearchPageCache } from './page-cache.ts'
import { readPageText } from './page-text.ts'
import { readWebPage, type ReadWebPageOptions, type RenderPage } from './read-web-page.ts'

// Vitest lifts this call above the imports, so read-web-page.ts already gets the replacement when
// it is loaded, and extractPage does not go through page-thread.ts.
vi.mock('./page-thread.ts', () => import('./page-read-here.ts'))

const closing: (() => void)[] = []
afterEach(() => {
  for (const close of closing.splice(0)) close()
})

/** A site at whatever name: the guard refuses this machine, so requests are led here behind it. */
async function site(answer: RequestListener) {
  const server = createServer(answer)
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  closing.push(
    () => server.closeAllConnections(),
    () => server.close(),
  )
  const { port } = server.address() as AddressInfo
  const fetchImpl = ((url: URL, init: RequestInit) =>
    plainFetch(`http://127.0.0.1:${port}${url.pathname}`, {
      ...init,
      dispatcher: undefined,
    })) as typeof plainFetch
  return createGuardedFetch({ fetchImpl, lookupAll: async () => [{ address: '93.184.216.34', family: 4 }] })
}

let hosts = 0
/** A new one each time, or the pace of one site would slow the tests. */
const address = (path = '/') => `http://site-${++hosts}.com${path}`
/**
 * Takes the place of the hidden browser, which readWebPage would otherwise load. As it fails, a
 * test sees either the plain page or, where the browser was the last resort, this parse failure.
 */
const nobody: RenderPage = async () => {
  throw new WebFetchError('parse', 'noTextRendered')
}
const read = (url: string, fetchPublicImpl: ReadWebPageOptions['fetchPublicImpl'], more = {}) =>
  readWebPage(url, { language: 'zh-CN', fetchPublicImpl, renderBrowserImpl: nobody, ...more })

test('a page is read as somebody would see it', async () => {
  // The first base has no href, so the second one counts and the third comes too late: the link
  // leads into /logs/, not into /b/ or /later/.
  const source = `<title> The  Lamp </title><base target="_blank"><base href="/logs/"><base href="/later/">
    <style>p { color: red }</style><header>Menu</header>
    <h2>Pay</h2><p>A keeper   earned <a href="pay(1880).html">£50 <b>a [whole] year</b></a>.
    <p hidden>Secret<p style="color: red; display : none">Secret<ul><li>Oil<li>Wicks</ul>
    <table><tr><td>1880<td>£50</table><img alt="A lamp"><a href="javascript:x()">Print</a><a name="x">Here</a>
    <iframe src="/x"><p>Secret</p></iframe><noscript>Secret</noscript><script>secret()</script>`
  const media = classifyMediaType('text/html')
  const answer = await readPageText({ source, media, url: 'https://a.com/b/c', language: 'en-US' })
  expect(answer).toMatchObject({ ok: true, page: { title: 'The Lamp', hasScripts: true, truncated: false } })
  // Brackets in the label are escaped and those in the address become %28 and %29, or they could
  // end the link early. Inline pieces join without a space, hence the last line.
  expect(answer.ok && answer.page.text).toBe(`Menu

## Pay

A keeper earned [£50 a \\[whole\\] year](https://a.com/logs/pay%281880%29.html).

- Oil

- Wicks

1880 | £50 |

A lampPrintHere`)
})

// A string as the last value is the code of a failure, an object what the page must contain. In
// the third case the b elements stay unclosed and all differ in their attributes, so an HTML
// parser opens the 6000 of them anew in each of 6000 paragraphs: 36 million elements from less
// than 100 kilobytes.
test.each([
  ['nested as deeply as no function could follow', `${'<div>'.repeat(20_000)}Deep`, { text: 'Deep' }],
  ['with more elements than any text needs', '<i>x</i>'.repeat(30_001), 'parse'],
  [
    'short, and made to grow for ever while it is read',
    `<p>${Array.from({ length: 6000 }, (_, at) => `<b a${at}>`).join('')}${'<p>x'.repeat(6000)}`,
    'parse',
  ],
  [
    'a frame that scripts would fill',
    '<nav>Menu</nav><div id="root"></div><script src="/a.js"></script>',
    'parse',
  ],
  ['a question whether a person reads it', '<title>Just a moment...</title><p>Solve the captcha', 'parse'],
  ['nothing', '<p> </p>', 'parse'],
])('a page may be %s', async (_what, source, expected) => {
  const media = classifyMediaType('text/html')
  const answer = await readPageText({ source, media, url: 'https://a.com/', language: 'en-US' })
  expect(answer).toMatchObject(
    typeof expected === 'string' ? { ok: false, code: expected } : { page: expected },
  )
})

const hex = (bytes: string) => Buffer.from(bytes.replaceAll(' ', ''), 'hex')
/** "灯塔看守人的工资是多少呢" and "灯台守の給料はいくらでしたか" as they were saved before everybody wrote UTF-8. */
const CHINESE = hex('b5c6 cbfe bfb4 cad8 c8cb b5c4 b9a4 d7ca cac7 b6e0 c9d9 c4d8')
const JAPANESE = hex('9394 91e4 8ee7 82cc 8b8b 97bf 82cd 82a2 82ad 82e7 82c5 82b5 82bd 82a9')
const TRADITIONAL = hex('bf4f b6f0 acdd a675 a448 aaba a475 b8ea ac4f a668 a4d6 a94f')
/**
 * The head stands right behind the name of the html tag, so it must bring the closing angle
 * bracket itself. Buffers are joined because a string would turn the old bytes into UTF-8.
 */
const page = (head: string, text: Buffer) =>
  Buffer.concat([Buffer.from(`<html${head}<body><p>`), text, Buffer.from('</p>')])

// The charset in the header goes before the one in the page, as the GBK case shows. By the web's
// encoding rules iso-8859-1 means windows-1252, which has curly quotes at 93 and 94, and a meta
// element that says utf-16 is taken as UTF-8. An unknown name does not stop the reading.
test.each([
  ['text/html', page('>', CHINESE), '灯塔看守人的工资是多少呢'],
  ['text/html', page(' lang=ja>', JAPANESE), '灯台守の給料はいくらでしたか'],
  ['text/html', page(' lang="zh-TW">', TRADITIONAL), '燈塔看守人的工資是多少呢'],
  ['text/html', page('><meta charset="gb2312">', CHINESE), '灯塔看守人的工资是多少呢'],
  ['text/html; charset="GBK"', page('><meta charset="utf-8">', CHINESE), '灯塔看守人的工资是多少呢'],
  ['text/html; charset=iso-8859-1', page('>', hex('93 4f 69 6c 94 20 96 20 a3 35 30')), '“Oil” – £50'],
  ['text/plain; charset=klingon', Buffer.from('灯塔'), '灯塔'],
  ['text/html', page('><meta charset="utf-16">', Buffer.from('灯塔')), '灯塔'],
])('what is sent as %s is read in its own letters', async (header, source, text) => {
  const media = classifyMediaType(header)
  const answer = await readPageText({ source, media, url: 'https://a.com/', language: 'zh-CN' })
  expect(answer).toMatchObject({ page: { text } })
})

test('what nobody has named is judged by what it is', async () => {
  // The computed bytes run from 1 to 254, as a remainder of 0 becomes 1, so no zero byte gives
  // them away. An empty source is no failure, but a page without text.
  const kinds: [Buffer, object][] = [
    [Buffer.from('{"a": 1}'), { page: { extractionMethod: 'passthrough' } }],
    [Buffer.from('<!doctype html><p>Hello'), { page: { text: 'Hello' } }],
    [Buffer.from([0x89, 0x50, 0x4e, 0x47, 0, 0, 0, 13]), { code: 'unsupported-binary' }],
    [
      Buffer.from(Array.from({ length: 4096 }, (_, at) => (at * 7919 + (at >> 3) * 31) % 255 || 1)),
      { code: 'unsupported-binary' },
    ],
    [Buffer.alloc(0), { page: { text: '' } }],
  ]
  for (const [source, expected] of kinds) {
    const media = classifyMediaType('application/octet-stream')
    expect(await readPageText({ source, media, url: 'https://a.com/', language: 'en-US' })).toMatchObject(
      expected,
    )
  }
  expect(classifyMediaType('image/png').kind).toBe('binary-denied')
  expect(classifyMediaType('application/ld+json')).toEqual({ kind: 'json', charset: null })
})

test('a server that stumbles is asked once more, and one that wants us to wait for long is left alone', async () => {
  const asked: string[] = []
  const times: number[] = []
  const web = await site(({ url = '' }, response) => {
    asked.push(url)
    times.push(performance.now())
    const isFirst = asked.filter((other) => other === url).length === 1
    if (url === '/cut' && isFirst) return void response.destroy()
    if (url === '/busy' && isFirst) return void response.writeHead(503, { 'retry-after': '1' }).end()
    // A day is 86,400,000 ms, far more than LONGEST_RETRY_MS, so retryOf throws a ClosedSiteError
    // at the first answer.
    if (url === '/later') return void response.writeHead(429, { 'retry-after': '86400' }).end()
    if (url === '/closed') return void response.writeHead(503, { 'retry-after': '86400' }).end()
    response.writeHead(200, { 'content-type': 'text/plain' }).end('Read')
  })
  for (const path of ['/cut', '/busy']) expect(await read(address(path), web)).toMatchObject({ text: 'Read' })
  await expect(read(address('/later'), web)).rejects.toMatchObject({ code: 'status', status: 429 })
  // Any other 503 would go on to the browser, and end here in the parse failure of nobody; that
  // the status comes out shows that no browser was asked.
  await expect(read(address('/closed'), web)).rejects.toMatchObject({ code: 'status', status: 503 })
  expect(asked).toEqual(['/cut', '/cut', '/busy', '/busy', '/later', '/closed'])
  expect(times[3]! - times[2]!).toBeGreaterThan(950)
})

test('redirects are followed to public addresses only, and one that wants a cookie is left to the browser', async () => {
  const web = await site(({ url = '' }, response) => {
    // Headers carry bytes, so the UTF-8 bytes of the path are written as latin1, and
    // toRedirectTarget turns them back. A path not listed, such as /here, answers 200.
    const targets: Record<string, string> = {
      '/on': '/here',
      '/home': 'http://192.168.1.1/',
      '/cookie': '/cookie',
      '/lamp': Buffer.from('/灯').toString('latin1'),
    }
    const location = targets[url]
    response.writeHead(location ? 302 : 200, { ...(location && { location }), 'content-type': 'text/plain' })
    response.end('Here')
  })
  const found = await read(address('/on'), web)
  expect(found).toMatchObject({ text: 'Here', url: expect.stringMatching(/\/here$/) })
  expect(await read(address('/lamp'), web)).toMatchObject({
    url: expect.stringContaining(encodeURI('/灯')) as string,
  })
  await expect(read(address('/home'), web)).rejects.toMatchObject({ code: 'blocked-url' })
  // The address it shows is longer than PUBLIC_URL_MAX_CHARS, so readRendered gives back the one
  // that was asked.
  const render: RenderPage = async (url) => ({ url: `${url}#${'x'.repeat(3000)}`, html: '<p>With a cookie' })
  // It redirects to itself: readPlain finds the address among those seen and gives up, and the
  // browser takes over.
  const cookie = address('/cookie')
  expect(await read(cookie, web, { renderBrowserImpl: render })).toMatchObject({
    text: 'With a cookie',
    url: cookie,
  })
})

test('a page that only says that it loads is also asked of the browser, and the longer text counts', async () => {
  const web = await site((_request, response) =>
    response.setHeader('content-type', 'text/html').end('<p>Loading…<script src="/a.js"></script>'),
  )
  const stages: string[] = []
  const renderAs = (html: string) => ({
    renderBrowserImpl: (async (url) => ({ url, html })) satisfies RenderPage,
    onProgress: (stage: string) => stages.push(stage),
  })
  // Eight characters are fewer than THIN_PAGE, and the page has a script, so the browser is asked,
  // and its 15 characters win.
  expect(await read(address(), web, renderAs('<p>The whole story'))).toMatchObject({
    text: 'The whole story',
  })
  expect(stages).toEqual(['queued', 'fetching', 'browser'])
  expect(await read(address(), web, renderAs('<p>…'))).toMatchObject({ text: 'Loading…' })
  expect(await read(address(), web)).toMatchObject({ text: 'Loading…' })
})

test('what is too much is cut or refused, and whoever stops the reading hears so', async () => {
  const web = await site(({ url = '' }, response) => {
    response.setHeader('content-type', 'text/plain')
    if (url === '/declared') return void response.setHeader('content-length', 9e9).write('x')
    // Never ended, so whoever reads /slow waits until a signal or a closed connection stops it.
    response.write('Begun')
  })
  const { signal } = new AbortController()
  for (const [limit, truncated] of [
    [5, false],
    [4, true],
  ] as const)
    expect(await readBoundedBody(new Response('Begun'), limit, signal)).toMatchObject({ truncated })
  await expect(read(address('/declared'), web)).rejects.toMatchObject({ code: 'too-large' })
  await expect(read(address('/slow'), web, { timeoutMs: 50 })).rejects.toMatchObject({ code: 'timeout' })
  const stop = new AbortController()
  const reading = read(address('/slow'), web, { signal: stop.signal })
  stop.abort()
  await expect(reading).rejects.toMatchObject({ code: 'aborted' })
  const late = read(address('/slow'), web)
  await new Promise((resolve) => setTimeout(resolve, 50))
  await web.close()
  await expect(late).rejects.toThrow()
})

test('one site is spared, and holds up no other', async () => {
  const limiter = new AcquisitionLimiter({ global: 3, perHost: 1, intervalMs: 60 })
  const { signal } = new AbortController()
  const began = performance.now()
  const first = await limiter.acquire('www.a.com', signal)
  const order: string[] = []
  // With or without www it is one site, whose single place is taken until first() is called. Two
  // starts must also lie 60 ms apart; one less is allowed for rounding.
  const second = limiter.acquire('a.com', signal).then((release) => {
    order.push(`a after ${performance.now() - began >= 59}`)
    release()
  })
  const stop = new AbortController()
  const stopped = limiter.acquire('a.com', stop.signal)
  stop.abort(new Error('Stopped'))
  await expect(stopped).rejects.toThrow('Stopped')
  const other = await limiter.acquire('b.com', signal)
  order.push('b')
  first()
  first()
  await second
  expect(order).toEqual(['b', 'a after true'])
  other()
})

test('while a page waits for its turn, its time stands still', async () => {
  // Hardly any of the 60 ms have gone when the clock is stopped, so after a pause of 100 ms more
  // than 50 must still remain.
  const deadline = createPageDeadline(undefined, 60)
  deadline.pause()
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect([deadline.signal.aborted, deadline.remaining() > 50]).toEqual([false, true])
  deadline.resume()
  await new Promise((resolve) => deadline.signal.addEventListener('abort', resolve))
  expect(deadline.wasTimedOut()).toBe(true)
})

test('a call that reads pages ends before its time, or when nothing happens, and whoever waits as told goes on', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { signal } = new AbortController()
  const urls = Array.from({ length: 8 }, (_, at) => `${at}`)
  const emit = vi.fn()
  const busy = createWebBatchProgress(urls, signal, emit)
  const idle = createWebBatchProgress(urls, signal, emit)
  const told = createWebBatchProgress(urls, signal, emit)
  told.update('0', 'retrying', 20_000)
  vi.advanceTimersByTime(89_000)
  busy.update('1', 'fetching')
  // The three batches share emit, so its last call comes from busy, just updated. It carries all
  // eight pages, not the changed one alone.
  expect(emit.mock.lastCall?.[0]).toMatchObject([
    { stage: 'queued' },
    { url: '1', stage: 'fetching' },
    ...urls.slice(2).map(() => ({})),
  ])
  // Now 91 seconds have passed. Idle had no update in that time, busy had one 2 seconds ago, and
  // told had announced a wait of 20 seconds, which must not count as silence.
  vi.advanceTimersByTime(2000)
  expect([busy, idle, told].map((batch) => batch.signal.aborted)).toEqual([false, true, false])
  // An update every 10 seconds keeps busy from falling idle, yet 17 rounds bring the clock to 261
  // seconds, by when the limit for the whole call must have struck.
  for (let at = 0; at < 17; at++) {
    busy.update('1', 'fetching')
    vi.advanceTimersByTime(10_000)
  }
  expect(busy.signal.reason).toMatchObject({ name: 'TimeoutError' })
  busy.dispose()
  told.dispose()
})

test('a page that was read is at hand, also by the address to which it led', async () => {
  const asked: string[] = []
  const load = createResearchPageCache(async (url) => {
    asked.push(url)
    return { url: `${url}/end`, text: url } as Awaited<ReturnType<typeof readWebPage>>
  }, 2)
  const language = 'en-US'
  const { signal } = new AbortController()
  await Promise.all([load('a', { signal, language }), load(' a#part', { signal, language })])
  await load('a/end', { language })
  await load('b', { language })
  await load('a', { language, useBrowser: true })
  await load('a', { language })
  await load('a#/next', { language })
  // The first two calls shared one load, and a/end needed none. A plain copy does not serve
  // whoever wants the browser, and a fragment such as #/next makes a page of its own.
  expect(asked).toEqual(['a', 'b', 'a', 'a', 'a#/next'])
})

test('no page can hold up the program with what it repeats', async () => {
  const many = (text: string, count: number) => text.repeat(count)
  const media = classifyMediaType('text/html')
  // Each invites work that grows much faster than its length. In the second, 6000 links behind a
  // base of 100,000 characters would come to 600 million characters if each were written out.
  const sources = [
    many('<title ', 28_000),
    `<base href="/${'a'.repeat(100_000)}/">${many('<a href="b">c</a>', 6000)}`,
    `<title>${many(' ', 190_000)}`,
  ]
  const before = performance.now()
  for (const source of sources)
    await readPageText({ source, media, url: 'https://a.com/b', language: 'en-US' })
  expect(performance.now() - before).toBeLessThan(2000)
})
