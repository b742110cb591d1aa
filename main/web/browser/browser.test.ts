/*
 * Renders pages of a local server through a hidden browser, and checks the proxy and the request
 * rules around it. The browser is reached through one variable, openHiddenPage, which several
 * tests replace with a scripted page to produce failures on demand; each replacement is undone
 * when its test finishes, because later tests share the variable. Other tests speak to the proxy
 * directly over sockets. Both servers and browser work without the outside network, as names are
 * answered locally or refused.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer, request, type RequestListener } from 'node:http'
import { type AddressInfo, connect, createServer as createPlainServer, Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { HiddenBrowser } from '../../../desktop/hidden/index.ts'
import type { HiddenPage, HiddenPageRequest } from '../../../desktop/index.ts'
import type { LookupAll } from '../../network/index.ts'
import { createPageDeadline } from '../pages/deadline.ts'
import { connectWebBrowser } from '../ports.ts'
import { openBrowserProxy } from './proxy.ts'
import { renderBrowserDocument } from './render.ts'

/** Stands in for the whole web: every request of the browser ends here, whatever name it goes to. */
const pages: Record<string, string | RequestListener> = {
  '/written': `<nav>Menu</nav><form hidden><input name="remove"></form><main id="root">Loading…</main><p style="opacity: 0">Unseen</p><script>
    setTimeout(async () => {
      root.innerHTML = await (await fetch('/slow')).text()
      alert('Done')
    }, 300)</script>`,
  '/slow': (_request, response) =>
    void setTimeout(() => response.end('A keeper earned <a href="pay">£50</a>'), 900),
  '/frame': '<p>Oil and wicks</p><iframe src="/never"></iframe>',
  '/never': () => {},
  '/clock': '<p id="now">0</p><script>setInterval(() => now.textContent++, 50)</script>',
  '/refused': (_request, response) => void response.writeHead(403).end('<p>No programs here'),
  '/home': (_request, response) => void response.writeHead(302, { location: 'http://10.0.0.1/' }).end(),
  '/cookie'({ headers }, response) {
    // The first request carries no cookie and is sent back to the same address; the second must
    // bring the cookie, or the redirects go round without end.
    if (!headers.cookie) response.writeHead(302, { location: '/cookie', 'set-cookie': 'seen=1' })
    response.end('<p>Welcome back')
  },
}
const web = createServer((asked, response) => {
  // A client sends a proxy the whole address, which is why it parses without a base. Paths that
  // are not listed, such as /empty, get a page with a title and no text.
  const page = pages[new URL(asked.url!).pathname] ?? ''
  response.setHeader('content-type', 'text/html; charset=utf-8')
  if (typeof page === 'string') response.end(`<!doctype html><title>Lamps</title>${page}`)
  else page(asked, response)
})
const dataFolder = mkdtempSync(join(tmpdir(), 'web-'))
const hidden = new HiddenBrowser({ name: 'Test', dataFolder }, 'en-US')
let openHiddenPage: (wanted: HiddenPageRequest) => Promise<HiddenPage>
let disconnect: () => void
beforeAll(async () => {
  await new Promise<void>((ready) => web.listen(0, '127.0.0.1', ready))
  const proxy = `127.0.0.1:${(web.address() as AddressInfo).port}`
  openHiddenPage = (wanted) => hidden.open({ ...wanted, proxy })
  disconnect = connectWebBrowser({
    browser: {
      // The variable is read at each call, so a test can swap the function after the connection is
      // made.
      openHiddenPage: (wanted) => openHiddenPage(wanted),
      closeHiddenPages: () => hidden.close(),
      userAgent: async () => '',
    },
  })
})
afterAll(async () => {
  disconnect()
  await hidden.close()
  rmSync(dataFolder, { recursive: true, force: true })
  // Requests to /never are left unanswered, and close alone would wait for their connections.
  web.closeAllConnections()
  web.close()
})

let hosts = 0
/**
 * A new host name for each call, lamps-1.com, then lamps-2.com, keeps cookies and other things
 * held per host from reaching the next render.
 */
async function render(path: string, seconds = 30, lookupAll?: LookupAll) {
  const deadline = createPageDeadline(undefined, seconds * 1000)
  try {
    return await renderBrowserDocument(`http://lamps-${++hosts}.com${path}`, deadline, lookupAll)
  } finally {
    deadline.dispose()
  }
}

// The text arrives no sooner than 1.2 seconds after the script runs: 300 ms of timer, then 900 ms
// for /slow. The relative link must come back as a full address.
test('a page is taken when its scripts have written it, without what nobody sees', async () => {
  const { url, html } = await render('/written')
  expect(html).toContain(`A keeper earned <a href="${url.replace('written', 'pay')}">£50</a>`)
  expect(html).not.toMatch(/Loading|Unseen|script/)
  expect((await render('/cookie')).html).toContain('Welcome back')
})

// Of the 12 seconds, the last call comes when fewer than 4 remain, so after about 8. The clock
// changes every 50 ms, far more often than the reader looks.
test.each([
  ['/frame', 'Oil and wicks'],
  ['/clock', /id="now">\d+</],
])('of %s, which never finishes, what is there has to do', async (path, expected) => {
  expect((await render(path, 12)).html).toMatch(expected)
})

test('what is no page is told apart from one', async () => {
  await expect(render('/refused')).rejects.toMatchObject({ code: 'status', status: 403 })
  // The guarding proxy is bypassed here, so this refusal has to come from the filter that judges
  // page addresses.
  await expect(render('/home')).rejects.toMatchObject({ code: 'blocked-url' })
  // With 6 seconds, the reader gives up once fewer than 2 are left, after about 4.
  await expect(render('/empty', 6)).rejects.toMatchObject({ code: 'parse' })
})

test('the way out of the browser leads to public addresses only', async () => {
  const stop = new AbortController()
  // Every name resolves to a private address, so a name that passes the check of its URL still
  // fails when the connection is made.
  const lookupAll = async () => [{ address: '10.0.0.1', family: 4 } as const]
  const proxy = await openBrowserProxy({ signal: stop.signal, lookupAll })
  const { port } = proxy
  const ask = (path: string, method = 'GET') =>
    new Promise((resolve) => {
      request({ port, path, method }, (answer) => resolve(answer.resume().statusCode)).end()
    })
  // Resolves with the second word of the status line, 403 for "HTTP/1.1 403 Forbidden", or with
  // closed if the connection ends before any answer. The first result stands, so the close that
  // follows a 403 changes nothing.
  const tunnel = (target: string) =>
    new Promise((resolve) => {
      const socket = connect(port, '127.0.0.1', () => socket.write(`CONNECT ${target} HTTP/1.1\r\n\r\n`))
      socket.on('data', (data) => resolve(data.toString().split(' ')[1]))
      socket.on('error', () => {}).on('close', () => resolve('closed'))
    })
  expect(await ask('http://127.0.0.1/')).toBe(403)
  expect(await ask('https://lamps.com/')).toBe(403)
  expect(await ask('http://lamps.com/', 'DELETE')).toBe(403)
  // The first three are refused by address, scheme and method before any connection. This one is
  // well formed and fails at the lookup, hence 502 and a recorded failure.
  expect(await ask('http://lamps.com/')).toBe(502)
  expect(proxy.failureOf('lamps.com')).toMatchObject({ code: 'BLOCKED_ADDRESS' })
  expect(await tunnel('192.168.0.1:443')).toBe('403')
  expect(await tunnel('lamps.com/path')).toBe('403')
  // The target equals the URL's host with its port, so a connection is tried; its failed lookup
  // closes the browser's side without a status line. A second name keeps its failure apart from
  // that of lamps.com.
  expect(await tunnel('quays.com:8443')).toBe('closed')
  expect(proxy.failureOf('quays.com')).toMatchObject({ code: 'BLOCKED_ADDRESS' })
  stop.abort()
  await proxy.close()
  expect(await tunnel('lamps.com:443').catch(() => 'closed')).toBe('closed')
})

/**
 * Already settled, so a document's turn at the limiter is given back as soon as it is granted.
 */
const answered = Promise.resolve()
/** A page that asks as the browser does, before each address. */
function usePage(visit: (wanted: HiddenPageRequest, url: string) => Promise<void>) {
  const usual = openHiddenPage
  openHiddenPage = async (wanted) => ({
    status: undefined,
    isQuiet: true,
    visit: (url) => visit(wanted, url),
    // Gives no snapshot, so a test with this page has to end by a failure; otherwise the reader
    // keeps looking until its time is nearly up.
    evaluate: async () => undefined,
    close: async () => {},
  })
  onTestFinished(() => void (openHiddenPage = usual))
}

test('a page that so far only says that it loads is given time', async () => {
  const usual = openHiddenPage
  const seen = ['Loading…', 'Loading…', 'Nobody on the quay asked why.']
  openHiddenPage = async () => ({
    status: 200,
    isQuiet: true,
    visit: async () => {},
    evaluate: async () => {
      // The last text stays in the list for any further look. Two thin looks with a pause of 500
      // ms after each bring the finished text after about one second, well within the 5 that a
      // late script may take.
      const html = seen.length > 1 ? seen.shift()! : seen[0]!
      return { url: 'https://tides.com/', html, isThin: html === 'Loading…' }
    },
    close: async () => {},
  })
  onTestFinished(() => void (openHiddenPage = usual))
  const deadline = createPageDeadline(undefined, 30_000)
  const { html } = await renderBrowserDocument('https://tides.com/', deadline)
  deadline.dispose()
  expect(html).toBe('Nobody on the quay asked why.')
})

test('a page that sends on to the author’s own network is refused as such', async () => {
  usePage(async (wanted, url) => {
    const path = 'http://printer.com/'
    // Both names look public and are let through. The second call also makes printer.com the host
    // whose failure the renderer asks the proxy about.
    for (const next of [url, path])
      await wanted.mayLoad({ url: next, type: 'document', isPage: true, answered })
    const [host, port] = wanted.proxy.split(':')
    // Waits for the proxy's answer, because the proxy notes the failed lookup before it sends its
    // 502. The error thrown next is replaced by that noted reason.
    await new Promise((resolve) => request({ host, port, path }, resolve).end())
    throw new Error('net::ERR_TUNNEL_CONNECTION_FAILED')
  })
  const lookupAll = async () => [{ address: '192.168.0.9', family: 4 } as const]
  await expect(render('/', 10, lookupAll)).rejects.toMatchObject({ code: 'blocked-url' })
})

test('a page gets what its text needs, nothing from the author’s own network, and not without end', async () => {
  const heard: [string, boolean][] = []
  usePage(async (wanted) => {
    const ask = async (url: string, type: string) => wanted.mayLoad({ url, type, isPage: false, answered })
    for (const [url, type] of [
      ['https://a.com/a.js', 'script'],
      ['https://a.com/a.png', 'image'],
      ['http://192.168.0.1/a.js', 'script'],
      ['http://192.168.0.1/', 'document'],
      ['https://a.com/more', 'fetch'],
    ] as const)
      heard.push([url, await ask(url, type)])
    // Images and private addresses are turned away before they count, so two requests have counted
    // so far. These 78 make 80, the limit, and the next one ends the whole render.
    for (let more = 0; more < 78; more++) await ask('https://a.com/a.js', 'script')
    heard.push(['the last', await ask('https://a.com/a.js', 'script')])
  })
  await expect(render('/', 10)).rejects.toMatchObject({ code: 'too-large' })
  expect(heard.map(([, mayLoad]) => mayLoad)).toEqual([true, false, false, false, true, false])
})

test('a page that does not close holds up none after it', async () => {
  usePage(async () => {
    throw new Error('net::ERR_FAILED')
  })
  const usual = openHiddenPage
  // Here usual is the failing page set above, now with a close that never settles. After 2 seconds
  // the renderer closes all hidden pages and gives up its turn; without that, the second render
  // would wait for a turn that does not come.
  openHiddenPage = async (wanted) => ({ ...(await usual(wanted)), close: () => new Promise(() => {}) })
  await expect(render('/', 10)).rejects.toMatchObject({ code: 'network' })
  openHiddenPage = usual
  await expect(render('/', 10)).rejects.toMatchObject({ code: 'network' })
})

// Passed on unchanged, either head would make Node's writeHead throw: a Trailer header needs
// chunked encoding, and a status below 100 is out of range. The proxy drops the first and turns 99
// into 502.
test.each([
  ['200 OK\r\nTrailer: Expires', '200'],
  ['099 Odd', '502'],
])('a server that answers "%s" leaves nobody waiting', async (head, expected) => {
  // A plain socket server can send these heads byte for byte, which Node's HTTP server would not.
  const server = createPlainServer((socket) => {
    socket.on('error', () => {})
    socket.once('data', () => socket.end(`HTTP/1.1 ${head}\r\nContent-Length: 4\r\n\r\nLamp`))
  })
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  onTestFinished(() => void server.close())
  const { port } = server.address() as AddressInfo
  // The guard lets nobody through to this machine, so the way behind it is led here.
  const { value: reach } = Object.getOwnPropertyDescriptor(Socket.prototype, 'connect') as {
    value: (...given: unknown[]) => Socket
  }
  // Must be a function with its own this, the socket being connected. For lamps.com the options
  // are replaced whole, which also leaves out the guarded lookup; other connections, such as the
  // test's own to the proxy, go their usual way.
  vi.spyOn(Socket.prototype, 'connect').mockImplementation(function (this: Socket, ...args: unknown[]) {
    // Node may hand over the options bare or inside an array; flat makes both look the same.
    const [wanted] = [args[0]].flat() as { host?: string }[]
    return wanted?.host === 'lamps.com'
      ? reach.call(this, { port, host: '127.0.0.1' })
      : reach.apply(this, args)
  })
  onTestFinished(() => void vi.restoreAllMocks())
  const proxy = await openBrowserProxy({ signal: new AbortController().signal })
  onTestFinished(() => proxy.close())
  const status = await new Promise((resolve) => {
    request({ port: proxy.port, path: 'http://lamps.com/' }, (answer) =>
      resolve(answer.resume().statusCode),
    ).end()
  })
  expect(String(status)).toBe(expected)
})
