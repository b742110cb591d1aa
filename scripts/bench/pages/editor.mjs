// How soon an author can write, and how soon a key shows: the chapter editor beside the bare library's editor
// with the same text and the same look. For the opening that one is bound to the same document; a key is
// harder to match, because there it has no document at all. The main process answers at once, so only the
// page's work counts.

import { join } from 'node:path'
import { launchBrowser, servePages } from '../../browser.mjs'
import { buildPage, openPage } from '../../page.mjs'
import { root } from '../../setup.mjs'
import { median, quantile } from '../figures.mjs'

const FRAME_MS = 1000 / 60
/** From the click on a chapter to the caret in it. */
const OPENING_MS = 120

export async function run() {
  const server = await servePages(await buildPage(join(root, 'scripts/bench/pages/editor/page.tsx')))
  const browser = await launchBrowser()

  /** Opens the chapter several times in both editors, in turns, and types in each. */
  const measure = async (kinds, characters, rounds, keys) => {
    const page = await openPage(browser, server)
    await page.evaluate((count) => window.page.prepare(count), characters)
    const times = Object.fromEntries(kinds.map((kind) => [kind, { open: [], key: [] }]))
    for (let round = 0; round <= rounds; round++) {
      // Each profits from what the one before has left in the browser's caches.
      for (const kind of round % 2 ? kinds : kinds.toReversed()) {
        const opened = await page.evaluate(([...wanted]) => window.page.open(...wanted), [kind, characters])
        if (kind === 'marked') await page.evaluate(() => window.page.waitForMarks())
        const typed = await page.evaluate((count) => window.page.type(count), keys)
        // The first round also compiles the code.
        if (round === 0) continue
        times[kind].open.push(opened)
        times[kind].key.push(...typed)
      }
    }
    await page.close()
    return times
  }

  try {
    const short = await measure(['ours', 'bound'], 10_000, 60, 10)
    const long = await measure(['ours', 'unbound'], 200_000, 7, 40)
    const marked = await measure(['marked', 'ours'], 10_000, 40, 10)
    const longMarked = await measure(['marked', 'ours'], 200_000, 7, 40)
    const opening = median(short.ours.open)
    return [
      {
        name: 'editor: 10,000 characters to a caret',
        ratio: opening / median(short.bound.open),
        target: 1.2,
      },
      { name: `editor: the same in units of ${OPENING_MS} ms`, ratio: opening / OPENING_MS, target: 1 },
      {
        name: 'editor: frames from a key to its glyph at 10,000 characters (p95)',
        ratio: quantile(short.ours.key, 0.95) / FRAME_MS,
        target: 1,
      },
      {
        name: 'editor: a key at 200,000 characters',
        ratio: median(long.ours.key) / median(long.unbound.key),
        target: 1.2,
      },
      {
        name: 'editor: 10,000 characters to a caret, with all marks',
        ratio: median(marked.marked.open) / median(marked.ours.open),
        target: 1.1,
      },
      {
        name: 'editor: frames from a key to its glyph, with all marks (p95)',
        ratio: quantile(marked.marked.key, 0.95) / FRAME_MS,
        target: 1,
      },
      {
        name: 'editor: a key at 200,000 characters, with all marks',
        ratio: median(longMarked.marked.key) / median(longMarked.ours.key),
        target: 1.3,
      },
    ]
  } finally {
    await browser.close()
    await server.close()
  }
}
