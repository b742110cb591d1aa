/*
 * Tests the hidden browser against small local servers, without the real network. serveWeb plays
 * the proxy and the whole web behind it, and records what was asked; hiddenBrowser makes a browser
 * with a data folder of its own. The tests cover what a page may reach and leave behind, the
 * killing of the browser's processes, and an opening that overlaps a closing.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterEach, expect, onTestFinished, test } from 'vitest'
import type { HiddenPageLoad } from '../host.ts'
import { testSettings } from '../windows/test-host.ts'
import { HiddenBrowser } from './index.ts'

const closing: (() => void)[] = []
afterEach(() => {
  // Splice empties the list as it hands it over, so that no server is closed again after the next
  // test.
  for (const close of closing.splice(0)) close()
})

/** Answers for every address, as a proxy does; tells what was asked through it. */
async function serveWeb(answer: (request: IncomingMessage, response: ServerResponse) => void) {
  const asked: string[] = []
  const server = createServer((request, response) => {
    asked.push(request.url ?? '')
    answer(request, response)
  })
  // Tunnels, which a browser asks of a proxy for https and WebSockets, come as CONNECT and not as
  // ordinary requests. They are noted and refused.
  server.on('connect', ({ url }, socket) => {
    asked.push(`tunnel to ${url}`)
    socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
  })
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  // Connections that are kept alive would hold the server open, so they are cut as well.
  closing.push(
    () => server.closeAllConnections(),
    () => server.close(),
  )
  return { proxy: `127.0.0.1:${(server.address() as AddressInfo).port}`, asked }
}

function hiddenBrowser() {
  const settings = testSettings()
  const browser = new HiddenBrowser(settings, 'en-US')
  // Also runs after a test that has closed the browser itself, so close has to bear a second call.
  onTestFinished(() => browser.close())
  return { browser, folder: join(settings.dataFolder, 'hidden') }
}

const html = (response: ServerResponse, body: string) =>
  response.setHeader('content-type', 'text/html').end(`<!doctype html>${body}`)

test('a page goes out through its proxy alone, asks before each request, and leaves nothing to the next', async () => {
  const { browser, folder } = hiddenBrowser()
  // Counts what reaches this second server directly. The page below tries it with a WebSocket and
  // a fetch, and the count must stay 0.
  let heard = 0
  const server = createServer(() => heard++)
  server.on('upgrade', () => heard++)
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  closing.push(() => server.close())
  const { port } = server.address() as AddressInfo
  const web = await serveWeb(({ url = '' }, response) => {
    if (url.endsWith('.js')) return void response.end('document.body.append("by a script")')
    if (url.endsWith('/moved')) return void response.writeHead(302, { location: '/' }).end()
    html(
      response,
      `<body>Keeper <script src="/a.js"></script><img src="/a.png"><script>
        document.cookie = 'seen=1'
        alert('Wait')
        new WebSocket('ws://127.0.0.1:${port}/')
        fetch('http://127.0.0.1:${port}/').catch(() => {})
      </script>`,
    )
  })
  const loads: HiddenPageLoad[] = []
  const mayLoad = async (load: HiddenPageLoad) => {
    loads.push(load)
    return load.type !== 'image'
  }
  const page = await browser.open({ proxy: web.proxy, mayLoad })
  // One page at a time: a second is refused while the first is open.
  await expect(browser.open({ proxy: web.proxy, mayLoad })).rejects.toThrow('Another hidden page')
  await page.visit('http://lighthouse.com/moved')
  await expect.poll(() => page.evaluate('document.readyState')).toBe('complete')
  await expect.poll(() => page.isQuiet).toBe(true)
  expect(await page.evaluate('document.body.innerText')).toContain('Keeper by a script')
  // The status of the page where the visit ended, not the 302 that led there.
  expect(page.status).toBe(200)
  const documents = loads.filter(({ type }) => type === 'document')
  expect(documents.map(({ url, isPage }) => [url, isPage])).toEqual([
    ['http://lighthouse.com/moved', true],
    ['http://lighthouse.com/', true],
  ])
  await Promise.all(documents.map(({ answered }) => answered))
  // The refused image did not even reach the proxy.
  expect(web.asked.filter((url) => url.includes('png'))).toEqual([])
  expect(heard).toBe(0)
  await page.close()
  const next = await browser.open({ proxy: web.proxy, mayLoad })
  await next.visit('http://lighthouse.com/')
  expect(await next.evaluate('document.cookie')).not.toContain('seen=1; seen')
  // Nothing but pages has asked for anything: the browser's own services reach nobody.
  expect(web.asked.every((url) => /lighthouse|127\.0\.0\.1/.test(url))).toBe(true)
  await browser.close()
  expect(existsSync(folder)).toBe(false)
})

test('when it is killed, the open page fails, and the next one gets another browser', async () => {
  const { browser, folder } = hiddenBrowser()
  const { proxy } = await serveWeb((_request, response) => void html(response, '<body>Hello'))
  const mayLoad = async () => true
  const page = await browser.open({ proxy, mayLoad })
  await page.visit('http://lighthouse.com/')
  // Finds the browser's processes by the data folder in their command lines, and kills them all at
  // once so that none can tidy up.
  for (const pid of readdirSync('/proc').filter((name) => /^\d+$/.test(name) && belongs(name, folder)))
    process.kill(Number(pid), 'SIGKILL')
  // This promise does not settle by itself, so that the loss of the browser is what has to reject
  // it.
  await expect(page.evaluate('new Promise(() => {})')).rejects.toThrow()
  await page.close()
  const next = await browser.open({ proxy, mayLoad })
  await next.visit('http://lighthouse.com/')
  expect(await next.evaluate('document.body.innerText')).toBe('Hello')
})

test('a browser that is just ending takes nothing from the next one', async () => {
  const { browser, folder } = hiddenBrowser()
  const { proxy } = await serveWeb((_request, response) => void html(response, '<body>Hello'))
  const mayLoad = async () => true
  await (await browser.open({ proxy, mayLoad })).close()
  // Not awaited, so that the next opening begins while this browser is still ending. Closing
  // removes the data folder, as the first test shows, and must not take it from the newcomer.
  const closing = browser.close()
  const next = await browser.open({ proxy, mayLoad })
  await closing
  await next.visit('http://lighthouse.com/')
  // Without it, pages would find their way past the proxy.
  expect(readFileSync(join(folder, 'Default', 'Preferences'), 'utf8')).toContain('disable_non_proxied_udp')
})

/**
 * Leaves out the test's own process. One that ends between the listing and the reading has no
 * command line left to read, and counts as a stranger.
 */
function belongs(pid: string, folder: string): boolean {
  try {
    return pid !== String(process.pid) && readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(folder)
  } catch {
    return false
  }
}
