// What it costs to show a chapter of 10,000 characters as a comparison with an earlier version: a polished one beside
// the same text without marks, and how long the page stands still for one that was written anew.

import { join } from 'node:path'
import { launchBrowser, servePages } from '../../browser.mjs'
import { buildPage, openPage } from '../../page.mjs'
import { root } from '../../setup.mjs'
import { median } from '../figures.mjs'
import { mainThreadTasks } from '../main-thread.mjs'

const ROUNDS = 15
const VIEWPORT = { width: 800, height: 800 }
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
        const page = await openPage(browser, server, VIEWPORT)
        times[kind].push(await page.evaluate((shown) => window.page.show(shown), kind))
        await page.close()
      }
      const page = await openPage(browser, server, VIEWPORT)
      longest.push(Math.max(...(await mainThreadTasks(page, () => window.page.show('rewritten')))))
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
