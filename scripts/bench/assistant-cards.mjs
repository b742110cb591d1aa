// What the cards of tools cost a page: many of them in a conversation, and one into which a chapter is being written.
import { join } from 'node:path'
import { launchBrowser, servePages } from '../browser.mjs'
import { buildPage } from '../page.mjs'
import { root } from '../setup.mjs'

const CALLS = 500
const CHAPTER = 50_000
const ROUNDS = 5

export async function run() {
  const server = await servePages(await buildPage(join(root, 'scripts/bench/assistant-cards/page.tsx')))
  const browser = await launchBrowser()
  const page = await browser.newPage({ viewport: { width: 400, height: 900 } })
  /** Milliseconds of work on the page's main thread. */
  const workOf = async (act, argument) => {
    // The category that records the `RunTask` events which are added up below.
    await browser.startTracing(page, { categories: ['disabled-by-default-devtools.timeline'] })
    await page.evaluate(act, argument)
    const { traceEvents } = JSON.parse((await browser.stopTracing()).toString())
    // A trace holds threads of several processes. This event names the page's main thread, and a
    // thread is matched by process and thread id together.
    const main = traceEvents.find(
      ({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain',
    )
    // `tdur` is processor time in microseconds, so 2,500 adds 2.5 ms and waiting adds nothing. A
    // task without it counts as zero.
    return traceEvents
      .filter(({ name, tid, pid }) => name === 'RunTask' && tid === main.tid && pid === main.pid)
      .reduce((total, { tdur = 0 }) => total + tdur / 1000, 0)
  }
  try {
    await page.goto(`${server.origin}/page.html`)
    await page.waitForFunction('window.page')
    await page.evaluate(() => window.page.load())
    const times = { cards: [], rows: [], card: [], bare: [] }
    // The first round also compiles the code.
    for (let round = 0; round <= ROUNDS; round++) {
      // The awaits run in the order written, so one trace ends before the next starts. The
      // functions run in the page, where this module's constants don't exist; the sizes are
      // therefore passed as arguments.
      const measured = {
        cards: await workOf((count) => window.page.calls(count, 'replace_document'), CALLS),
        rows: await workOf((count) => window.page.calls(count, 'an_older_tool'), CALLS),
        card: await workOf((length) => window.page.prose(length, true), CHAPTER),
        bare: await workOf((length) => window.page.prose(length, false), CHAPTER),
      }
      // The names in `measured` have to be those in `times`, since they choose the list.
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
    await browser.close()
    await server.close()
  }
}

/**
 * Of five rounds, the value at index 2.
 */
const median = (values) => values.toSorted((one, other) => one - other)[values.length >> 1]
