// How long an author waits for pages of the web, and whether the program stands still meanwhile. The sites are on this
// machine, behind names of their own.

import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fetch as plainFetch, type RequestInit } from 'undici'
import { HiddenBrowser } from '../../../desktop/hidden/index.ts'
import type { ToolScope } from '../../../main/assistant/index.ts'
import { createGuardedFetch } from '../../../main/network/index.ts'
import { connectWebBrowser } from '../../../main/web/index.ts'
import { readWebPage } from '../../../main/web/pages/read-web-page.ts'
import { webFetch } from '../../../main/web/tools/web-fetch.ts'
import { type Line, median, timeOf } from '../figures.mjs'

// The thread is looked for beside the module that starts it.
export const programs = ['main/web/pages/page-worker.ts']

const PAGE = '<p>A keeper earned £50 a year, and the oil was free. '.repeat(20)
const SCRIPTS = Array.from({ length: 30 }, (_, at) => `<script src="/${at}.js"></script>`).join('')
/** "灯塔看守人" as it was saved before everybody wrote UTF-8, a megabyte of it, without a word on how. */
const LONG_PAGE = Buffer.concat([
  Buffer.from('<html><body>'),
  ...Array.from({ length: 10_000 }, () =>
    Buffer.from(`3c703e${'b5c6cbfebfb4cad8c8cb2c'.repeat(9)}0a`, 'hex'),
  ),
])

const web = createServer(({ url = '' }, response) => {
  const { pathname } = new URL(url, 'http://site.com')
  if (pathname.endsWith('.js')) return void response.end('document.title += "."')
  response.setHeader('content-type', pathname === '/long' ? 'text/html' : 'text/html; charset=utf-8')
  if (pathname === '/slow') return void setTimeout(() => response.end(PAGE), 500)
  response.end(pathname === '/long' ? LONG_PAGE : pathname === '/scripts' ? PAGE + SCRIPTS : PAGE)
})

export async function run(): Promise<Line[]> {
  await new Promise<void>((ready) => web.listen(0, '127.0.0.1', ready))
  const address = `127.0.0.1:${(web.address() as AddressInfo).port}`
  const fetchImpl = ((url: URL, init: RequestInit) =>
    plainFetch(`http://${address}${url.pathname}`, { ...init, dispatcher: undefined })) as typeof plainFetch
  const fetchPublicImpl = createGuardedFetch({ fetchImpl })
  const read: typeof readWebPage = (url, options) => readWebPage(url, { ...options, fetchPublicImpl })
  try {
    return [
      {
        name: 'web: five pages of different sites, 500 ms each / one',
        ratio: (await timeOfPages(read, 5)) / (await timeOfPages(read, 1)),
        target: 3.3,
      },
      {
        name: 'web: a page with 30 scripts in the hidden browser / without them',
        ratio: await compareRendered(address),
        target: 1.5,
      },
      {
        name: 'web: longest time that the main process stands still while a page of 1 MB is read, in ms',
        ratio: await longestStall(read),
        target: 50,
      },
    ]
  } finally {
    await fetchPublicImpl.close()
    web.closeAllConnections()
    web.close()
  }
}

let sites = 0
const site = (path: string) => `http://site-${++sites}.com${path}`

/** Nothing of what it reads is recorded. */
const HELPER = {
  role: 'web_helper',
  interfaceLanguage: 'en-US',
  windowTokens: null,
  runId: null,
} as ToolScope

async function timeOfPages(read: typeof readWebPage, count: number): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < 4; round++) {
    const tool = webFetch(HELPER, read)
    const urls = Array.from({ length: count }, () => site('/slow'))
    const input = { urls, offset: 0, maxChars: 6000, useBrowser: false }
    const { signal } = new AbortController()
    const context = { call: { id: 'call', runId: 'run', sessionId: 'session' }, signal } as never
    const time = await timeOf(() => tool.run(input, context))
    if (round > 0) times.push(time)
  }
  return median(times)
}

async function compareRendered(proxy: string): Promise<number> {
  const dataFolder = mkdtempSync(join(tmpdir(), 'web-'))
  const hidden = new HiddenBrowser({ name: 'Bench', dataFolder }, 'en-US')
  const disconnect = connectWebBrowser({
    browser: {
      openHiddenPage: (wanted) => hidden.open({ ...wanted, proxy }),
      closeHiddenPages: () => hidden.close(),
      userAgent: async () => '',
    },
  })
  const render = (path: string) => readWebPage(site(path), { language: 'en-US', useBrowser: true })
  const times = { scripts: [] as number[], plain: [] as number[] }
  await render('/')
  for (let round = 0; round < 7; round++) {
    times.scripts.push(await timeOf(() => render('/scripts')))
    times.plain.push(await timeOf(() => render('/')))
  }
  disconnect()
  await hidden.close()
  rmSync(dataFolder, { recursive: true, force: true })
  return median(times.scripts) / median(times.plain)
}

/** The median of what several readings have at worst: a busy machine stands still by itself. */
async function longestStall(read: typeof readWebPage): Promise<number> {
  const stalls: number[] = []
  for (let round = 0; round < 9; round++) {
    let last = performance.now()
    let longest = 0
    const timer = setInterval(() => {
      const now = performance.now()
      longest = Math.max(longest, now - last)
      last = now
    }, 1)
    const { text } = await read(site('/long'), { language: 'en-US' })
    clearInterval(timer)
    if (!text.startsWith('灯塔看守人')) throw new Error('The page was not read')
    if (round > 0) stalls.push(longest)
  }
  return median(stalls)
}
