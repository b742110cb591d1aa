// What the cards of tools cost a page: many of them in a conversation, and one into which a chapter is being written.

import { join } from 'node:path'
import { launchBrowser, servePages } from '../../browser.mjs'
import { buildPage, openPage } from '../../page.mjs'
import { root } from '../../setup.mjs'
import { median } from '../figures.mjs'
import { mainThreadTasks } from '../main-thread.mjs'

const CALLS = 500
const CHAPTER = 50_000
const ROUNDS = 5

/**
 * Every figure here is a ratio of two medians from the same page and the same rounds, so the speed
 * of the machine largely cancels out.
 */
export async function run() {
  const server = await servePages(await buildPage(join(root, 'scripts/bench/pages/assistant-cards/page.tsx')))
  const browser = await launchBrowser()
  const page = await openPage(browser, server, { width: 400, height: 900 })
  // Adds up the lengths of the main thread's tasks, not the time that passes, so the waits for a
  // frame between two drawings don't count. Tasks of 3, 5 and 0.5 ms give 8.5.
  const workOf = async (act, argument) =>
    (await mainThreadTasks(page, act, argument)).reduce((total, time) => total + time, 0)
  try {
    await page.evaluate(() => window.page.load())
    const times = { cards: [], rows: [], card: [], bare: [] }
    // The first round also compiles the code.
    for (let round = 0; round <= ROUNDS; round++) {
      // The four run in this order, one trace at a time. Each clears the page behind it, so the
      // next one starts from an empty container.
      const measured = {
        cards: await workOf((count) => window.page.calls(count, 'replace_document'), CALLS),
        rows: await workOf((count) => window.page.calls(count, 'an_older_tool'), CALLS),
        card: await workOf((length) => window.page.prose(length, true), CHAPTER),
        bare: await workOf((length) => window.page.prose(length, false), CHAPTER),
      }
      // The names in measured must be those in times, or there is no list to push to. Six rounds
      // run and five are kept.
      if (round > 0) for (const [name, time] of Object.entries(measured)) times[name].push(time)
    }
    if (process.env.VERBOSE) console.error(times)
    return [
      {
        name: `assistant: ${CALLS} calls with cards against as many plain rows`,
        ratio: median(times.cards) / median(times.rows),
        target: 2,
      },
      {
        name: `assistant: ${CHAPTER} characters written into a card against the same appended to the page`,
        ratio: median(times.card) / median(times.bare),
        target: 2,
      },
    ]
  } finally {
    // Both are closed after a failure too, or they would keep running.
    await browser.close()
    await server.close()
  }
}
