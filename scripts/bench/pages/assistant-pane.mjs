// What it costs a page to show an answer while it comes, and whether the author can write beside it.

import { join } from 'node:path'
import { launchBrowser, servePages } from '../../browser.mjs'
import { buildPage, openPage } from '../../page.mjs'
import { root } from '../../setup.mjs'
import { median, quantile } from '../figures.mjs'
import { mainThreadTasks } from '../main-thread.mjs'

/**
 * A frame at 60 Hz, about 16.7 ms. A task of 8.3 ms thus counts as half a frame.
 */
const FRAME_MS = 1000 / 60
const ANSWER = 14_000
const ROUNDS = 5

export async function run() {
  const server = await servePages(await buildPage(join(root, 'scripts/bench/pages/assistant-pane/page.tsx')))
  const browser = await launchBrowser()
  // Each caller gets a new page that has already drawn three turns, so what an earlier page has
  // piled up doesn't weigh on it.
  const openPane = async () => {
    const page = await openPage(browser, server)
    // The first drawing also compiles the code.
    await page.evaluate(() => window.page.open(3))
    return page
  }
  try {
    const streaming = []
    const whole = []
    const tasks = []
    const first = { 200: [], 10: [] }
    for (let round = 0; round < ROUNDS; round++) {
      const page = await openPane()
      // The yardstick for streaming: the same number of characters, drawn once as a finished
      // answer.
      whole.push(sum(await mainThreadTasks(page, (length) => window.page.open(1, length), ANSWER)))
      // Back to three short turns, so that the long answer just measured isn't on the page while
      // the next one comes.
      await page.evaluate(() => window.page.open(3))
      const coming = await mainThreadTasks(page, (length) => window.page.answer(length), ANSWER)
      streaming.push(sum(coming))
      // The many tiny tasks between drawings would pull the percentile down, so those under 1 ms
      // are left out here. The sum above keeps them.
      tasks.push(...coming.filter((time) => time >= 1))
      // The order changes with each round, so neither length always profits from going second.
      for (const turns of round % 2 ? [200, 10] : [10, 200])
        first[turns].push(sum(await mainThreadTasks(page, (count) => window.page.open(count), turns)))
      await page.close()
    }
    const page = await openPane()
    await page.evaluate(() => window.page.open(20, 600, true))
    // The typing puts its caret into a text span of the chapter, so one has to be there first.
    await page.waitForSelector('[contenteditable="true"] p span')
    // Ten keys whose times are thrown away, so that the first use of the typing code isn't
    // measured.
    await page.evaluate(() => window.page.type(10))
    // Both start in the same call, so the keys fall while the answer is arriving. Only the key
    // times are kept, though the call ends when both are done.
    const [keys] = await page.evaluate(
      (length) => Promise.all([window.page.type(150), window.page.answer(length)]),
      ANSWER,
    )
    if (process.env.VERBOSE) console.error({ streaming, whole, first, slowest: quantile(tasks, 1), keys })
    return [
      {
        name: `assistant: all drawings of an answer of ${ANSWER} characters against one of the whole`,
        ratio: median(streaming) / median(whole),
        target: 15,
      },
      {
        name: 'assistant: frames that one of these drawings takes (p95)',
        ratio: quantile(tasks, 0.95) / FRAME_MS,
        target: 1,
      },
      {
        name: 'assistant: frames from a key in the chapter to its glyph while an answer comes (p95)',
        ratio: quantile(keys, 0.95) / FRAME_MS,
        target: 1,
      },
      {
        name: 'assistant: first words of a conversation of 200 turns against 10',
        ratio: median(first[200]) / median(first[10]),
        target: 1.3,
      },
    ]
  } finally {
    await browser.close()
    await server.close()
  }
}

const sum = (values) => values.reduce((total, value) => total + value, 0)
