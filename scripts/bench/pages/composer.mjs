// What a key costs in a long message to the assistant.

import { join } from 'node:path'
import { launchBrowser, servePages } from '../../browser.mjs'
import { buildPage, openPage } from '../../page.mjs'
import { root } from '../../setup.mjs'

const LINE = '她沿着海堤慢慢地走，数着入春以来熄灭的路灯，心里却想着另一座城里的人。'
/**
 * 42 lines of 70 characters and the 41 breaks between them: 2,981 characters.
 */
const MESSAGE = Array.from({ length: 42 }, () => LINE.repeat(2)).join('\n')
const ROUNDS = 15
const KEYS = 30

export async function run() {
  const server = await servePages(await buildPage(join(root, 'scripts/bench/pages/composer/page.tsx')))
  const browser = await launchBrowser()
  try {
    const page = await openPage(browser, server)
    const composer = page.locator('[data-composer-editor]')
    await composer.waitFor()
    await page.evaluate((text) => window.page.write(text), MESSAGE)
    // The line stands in the message many times, so the first match is enough. Its presence shows
    // that the editor has drawn the text before any key is timed.
    await composer.getByText(LINE).first().waitFor()
    const devtools = await page.context().newCDPSession(page)
    await devtools.send('Performance.enable')
    /** Milliseconds for which the page's main thread was busy: with its scripts, layout and drawing. */
    const busy = async () => {
      // The metric is a running total in seconds, so only the difference of two readings says
      // something. From 1.200 to 1.260 over 30 keys is 2 ms a key.
      const { metrics } = await devtools.send('Performance.getMetrics')
      return metrics.find(({ name }) => name === 'TaskDuration').value * 1000
    }
    // A Map keeps the order of insertion, and the result below relies on it: the composer first,
    // the text area second.
    const times = new Map([composer, page.locator('textarea')].map((field) => [field, []]))
    for (let round = 0; round < ROUNDS; round++) {
      for (const [field, rounds] of times) {
        await field.focus()
        // Puts the caret at the end and types one key that isn't counted. The frame after each
        // lets the work of focusing and moving finish before the first reading.
        for (const key of ['Control+End', 'a']) {
          await page.keyboard.press(key)
          await page.evaluate(() => new Promise(requestAnimationFrame))
        }
        const before = await busy()
        // Both fields grow by the same 31 characters a round, the uncounted one included, so they
        // stay comparable.
        for (let key = 0; key < KEYS; key++) await page.keyboard.press('a')
        rounds.push(((await busy()) - before) / KEYS)
      }
    }
    // The median by hand: of 15 sorted rounds, the one at index 7.
    const [own, bare] = [...times.values()].map((rounds) => rounds.toSorted((a, b) => a - b)[ROUNDS >> 1])
    if (process.env.VERBOSE) console.error({ own, bare })
    return [
      {
        name: `composer: a key in a message of ${MESSAGE.length} characters against a bare text area`,
        ratio: own / bare,
        target: 2,
      },
    ]
  } finally {
    await browser.close()
    await server.close()
  }
}
