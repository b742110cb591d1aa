// How soon a research report can be read, whatever its length; how soon the figure of its people stands in a book of a thousand
// chapters; and what 200 notes cost.

import { join } from 'node:path'
import { runnerImport } from 'vite'
import { launchBrowser, servePages } from '../../browser.mjs'
import { buildPage, openPage } from '../../page.mjs'
import { root } from '../../setup.mjs'
import { quantile } from '../figures.mjs'

const ROUNDS = 15
const LONG = 100_000
const SHORT = 11_000

export async function run() {
  const { wholeReports } = (
    await runnerImport(join(root, 'e2e/research/whole-reports.ts'), { configFile: false })
  ).module
  const server = await servePages(await buildPage(join(root, 'scripts/bench/pages/reports/page.tsx')))
  const browser = await launchBrowser()
  try {
    const page = await openPage(browser, server)
    await page.evaluate((reports) => window.page.take(reports), wholeReports())
    /** In turns, so that whatever else the computer does falls on both; the first of each warms up. */
    const compare = async (measure, many, few) => {
      const times = new Map([many, few].map((size) => [size, []]))
      for (let round = 0; round <= ROUNDS; round++) {
        for (const [size, rounds] of times) {
          const time = await page.evaluate(([name, given]) => window.page[name](given), [measure, size])
          if (round > 0) rounds.push(time)
        }
      }
      if (process.env.VERBOSE) console.error(measure, times)
      return quantile(times.get(many), 0.2) / quantile(times.get(few), 0.2)
    }
    return [
      {
        name: 'report: its first screen with 100,000 characters against 11,000',
        ratio: await compare('timeFirstScreen', LONG, SHORT),
        target: 1.5,
      },
      {
        name: 'report: 48 people in 1,000 chapters against 100',
        ratio: await compare('timePeople', 1000, 100),
        target: 3,
      },
      {
        name: 'report: finding 200 notes against one',
        ratio: await compare('timeNotes', 200, 1),
        target: 1.5,
      },
    ]
  } finally {
    await browser.close()
    await server.close()
  }
}
