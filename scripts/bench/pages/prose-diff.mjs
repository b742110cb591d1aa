// What it costs to show a chapter of 10,000 characters as a comparison with an earlier version: a polished one beside
// the same text without marks, and how long the page stands still for one that was written anew.
import { join } from 'node:path'
import { launchBrowser, servePages } from '../../browser.mjs'
import { buildPage } from '../../page.mjs'
import { root } from '../../setup.mjs'
import { median } from '../figures.mjs'

const ROUNDS = 15
/** Beyond this a key or a click is felt to wait. */
const LONG_TASK_MS = 50

export async function run() {
  const server = await servePages(await buildPage(join(root, 'scripts/bench/pages/prose-diff/page.tsx')))
  const browser = await launchBrowser()
  const times = { plain: [], polished: [] }
  const longest = []
  try {
    for (let round = 0; round < ROUNDS; round++) {
      for (const kind of Object.keys(times)) {
        const page = await openPage(browser, server.origin)
        times[kind].push(await page.evaluate((shown) => window.page.show(shown), kind))
        await page.close()
      }
      const page = await openPage(browser, server.origin)
      await browser.startTracing(page, { categories: ['disabled-by-default-devtools.timeline'] })
      await page.evaluate(() => window.page.show('rewritten'))
      longest.push(longestTask(JSON.parse((await browser.stopTracing()).toString()).traceEvents))
      await page.close()
    }
    if (process.env.VERBOSE) console.error({ ...times, longest })
    return [
      {
        name: 'prose diff: a polished chapter against plain text',
        ratio: median(times.polished) / median(times.plain),
        target: 2,
      },
      {
        name: `prose diff: the longest task of a rewritten chapter in units of ${LONG_TASK_MS} ms`,
        ratio: median(longest) / LONG_TASK_MS,
        target: 1,
      },
    ]
  } finally {
    await browser.close()
    await server.close()
  }
}

async function openPage(browser, origin) {
  const page = await browser.newPage({ viewport: { width: 800, height: 800 } })
  await page.goto(`${origin}/page.html`)
  await page.waitForFunction('window.page')
  return page
}

/** In milliseconds of work, so that nothing else that the computer does counts. */
const longestTask = (events) =>
  Math.max(...events.filter(({ name }) => name === 'RunTask').map(({ tdur = 0 }) => tdur)) / 1000
