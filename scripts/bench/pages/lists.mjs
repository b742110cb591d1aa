// How soon long lists open: a table and a selector of 5,000 rows beside the same of 100, and the time that
// passes between the first layout of a menu of 200 entries and the frame that shows it, beside the length of a
// frame. Each opening is the first of a new page.

import { join } from 'node:path'
import { launchBrowser, servePages } from '../../browser.mjs'
import { root } from '../../setup.mjs'
import { median } from '../figures.mjs'

const ROUNDS = 15
const FRAME_MS = 1000 / 60

export async function run() {
  const server = await servePages(join(root, 'dist/pages'))
  const browser = await launchBrowser()

  /** Milliseconds from the click to the frame that shows what it opened. */
  const open = async (section, role, name) => {
    const page = await browser.newPage({ viewport: { width: 1280, height: 900 } })
    await page.goto(`${server.origin}/gallery.html?section=${section}`)
    await page.locator('main[aria-busy="false"]').waitFor()
    const trigger = page.getByRole(role, { name, exact: true })
    return { page, time: await trigger.evaluate(timeClick) }
  }
  const compare = async (name, section, role, [long, short]) => {
    const times = { [long]: [], [short]: [] }
    // In turns, so that whatever else the computer does falls on both.
    for (let round = 0; round < ROUNDS; round++) {
      for (const trigger of [long, short]) {
        const { page, time } = await open(section, role, trigger)
        times[trigger].push(time)
        await page.close()
      }
    }
    return { name, ratio: median(times[long]) / median(times[short]), target: 2 }
  }
  const measureMenu = async () => {
    const times = []
    for (let round = 0; round < ROUNDS; round++) {
      await browser.startTracing(undefined, { categories: ['devtools.timeline', 'blink.user_timing'] })
      const { page } = await open('menus', 'button', 'Chapters')
      times.push(timeAfterLayout(JSON.parse((await browser.stopTracing()).toString()).traceEvents))
      await page.close()
    }
    return { name: 'menu of 200: frames after its layout', ratio: median(times) / FRAME_MS, target: 1 }
  }

  try {
    return [
      await compare('table: 5,000 rows against 100', 'tables', 'button', [
        'Show five thousand',
        'Show a hundred',
      ]),
      await compare('selector: 5,000 options against 100', 'selectors', 'combobox', [
        'Five thousand chapters',
        'A hundred chapters',
      ]),
      await measureMenu(),
    ]
  } finally {
    await browser.close()
    await server.close()
  }
}

/** Runs in the page. Clicks at the start of a frame, and hears from a task that comes after its painting. */
function timeClick(trigger) {
  return new Promise((resolve) => {
    requestAnimationFrame(() => {
      const channel = new MessageChannel()
      const { startTime } = performance.mark('list-clicked')
      channel.port1.addEventListener('message', () => {
        resolve(performance.mark('list-shown').startTime - startTime)
      })
      channel.port1.start()
      trigger.click()
      channel.port2.postMessage(undefined)
    })
  })
}

/** From the first layout of all entries, which some script may have asked for, to the end of the frame. */
function timeAfterLayout(events) {
  const clicked = events.find(({ name }) => name === 'list-clicked').ts
  const shown = events.find(({ name }) => name === 'list-shown').ts
  const layout = events
    .filter(({ name, ts, args }) => name === 'Layout' && ts > clicked && args.beginData.dirtyObjects > 400)
    .toSorted((one, other) => one.ts - other.ts)[0]
  return (shown - layout.ts - layout.dur) / 1000
}
