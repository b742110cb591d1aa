// How long an author waits for pages of the web, and whether the program stands still meanwhile. The sites are on this
// machine, behind names of their own.

import { fork } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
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
export const programs = ['scripts/bench/main-process/starts/sites.ts', 'main/web/pages/page-worker.ts']

/**
 * The three figures are taken one after another, because each awaited element of the array
 * finishes before the next one starts, so no measurement disturbs another. For the first, five
 * waits of 500 ms in a row would give a ratio near 5, and five at the same time a ratio near 1.
 */
export async function run(program: string): Promise<Line[]> {
  const web = fork(program)
  // The child's first message carries its address. Nothing can be fetched before it has come.
  const [address] = (await once(web, 'message')) as [string]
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
    // Runs after a failed measurement too, or the connections and the child process would outlive
    // the benchmark.
    await fetchPublicImpl.close()
    web.kill()
  }
}

let sites = 0
/**
 * Counts up at each call, so no two addresses have the same host: the five pages of one round are
 * five sites, and a later round meets none of them again.
 */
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
  // Four rounds run and the first is dropped, so the median is that of three.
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
  // From here until disconnect, readWebPage finds this hidden browser when it is asked to use one.
  const disconnect = connectWebBrowser({
    browser: {
      // The proxy is put in after the wanted options and so wins over one among them. It leads the
      // invented hosts to the child, as fetchImpl does for reading without a browser.
      openHiddenPage: (wanted) => hidden.open({ ...wanted, proxy }),
      closeHiddenPages: () => hidden.close(),
      userAgent: async () => '',
    },
  })
  const render = (path: string) => readWebPage(site(path), { language: 'en-US', useBrowser: true })
  const times = { scripts: [] as number[], plain: [] as number[] }
  // One untimed page first, so that starting the browser counts in neither list.
  await render('/')
  // The two kinds take turns, so a machine that slows down meanwhile slows both.
  for (let round = 0; round < 7; round++) {
    times.scripts.push(await timeOf(() => render('/scripts')))
    times.plain.push(await timeOf(() => render('/')))
  }
  // The order matters: no reader may be handed a browser that is closing, and the folder can go
  // only when the browser that keeps its data there has closed.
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
    // The timer wants to tick every millisecond, and a blocked thread holds it up. Ticks at 10 ms
    // and 42 ms mean that the thread was away for up to 32 ms.
    const timer = setInterval(() => {
      const now = performance.now()
      longest = Math.max(longest, now - last)
      last = now
    }, 1)
    const { text } = await read(site('/long'), { language: 'en-US' })
    clearInterval(timer)
    // A failed or empty reading would be quick and look like a good figure, so the text itself is
    // checked.
    if (!text.startsWith('灯塔看守人')) throw new Error('The page was not read')
    if (round > 0) stalls.push(longest)
  }
  return median(stalls)
}
