// What fifty people cost in the editor of templates, where only the field with the keyboard is an editor.

import { join } from 'node:path'
import { launchBrowser, servePages } from '../../browser.mjs'
import { buildPage, openPage } from '../../page.mjs'
import { root } from '../../setup.mjs'
import { median } from '../figures.mjs'

const ROUNDS = 15

export async function run() {
  const server = await servePages(await buildPage(join(root, 'scripts/bench/pages/template-fields/page.tsx')))
  const browser = await launchBrowser()
  try {
    const page = await openPage(browser, server)
    await page.waitForFunction(() => window.page)
    const times = new Map(['template', 'plain'].map((kind) => [kind, []]))
    // In turns, so that whatever else the computer does falls on both; the first of each warms up.
    for (let round = 0; round <= ROUNDS; round++)
      for (const [kind, rounds] of times) {
        const taken = await page.evaluate((one) => window.page.timeFields(one), kind)
        if (round > 0) rounds.push(taken)
      }
    if (process.env.VERBOSE) console.error(times)
    return [
      {
        name: 'templates: fifty people in the editor against the same texts in plain fields',
        ratio: median(times.get('template')) / median(times.get('plain')),
        target: 1.5,
      },
    ]
  } finally {
    await browser.close()
    await server.close()
  }
}
