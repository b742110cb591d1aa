// What it costs a page to show another version of a long passage while it is written, beside a text node that grows as much.

import { join } from 'node:path'
import { launchBrowser, servePages } from '../../browser.mjs'
import { buildPage, openPage } from '../../page.mjs'
import { root } from '../../setup.mjs'
import { median } from '../figures.mjs'
import { mainThreadTasks } from '../main-thread.mjs'

const ROUNDS = 5

export async function run() {
  const server = await servePages(await buildPage(join(root, 'scripts/bench/pages/versions/page.tsx')))
  const browser = await launchBrowser()
  const times = { version: [], text: [] }
  try {
    const page = await openPage(browser, server)
    // In turns, so that whatever else the computer does falls on both; the first of each also compiles the code.
    for (let round = 0; round <= ROUNDS; round++)
      for (const [kind, all] of Object.entries(times)) {
        const tasks = await mainThreadTasks(page, (shown) => window.page.stream(shown), kind)
        if (round > 0) all.push(tasks.reduce((sum, time) => sum + time, 0))
      }
    if (process.env.VERBOSE) console.error(times)
    return [
      {
        name: 'versions: one of 50,000 characters while it comes, against a text node that grows',
        ratio: median(times.version) / median(times.text),
        target: 2,
      },
    ]
  } finally {
    await browser.close()
    await server.close()
  }
}
