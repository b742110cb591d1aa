// How soon the gallery stands on the screen, beside the same picture without any work: its rendered HTML,
// saved, with the built stylesheet and no script.

import { join } from 'node:path'
import { launchBrowser, servePages } from '../../browser.mjs'
import { root } from '../../setup.mjs'
import { median } from '../figures.mjs'

const ROUNDS = 21

export async function run() {
  const furtherPages = new Map()
  const server = await servePages(join(root, 'dist/pages'), furtherPages)
  const browser = await launchBrowser()

  try {
    const gallery = `${server.origin}/gallery.html`
    furtherPages.set('/saved.html', await renderedHtml(browser, gallery))
    const drawn = []
    const saved = []
    // In turns, so that whatever else the computer does falls on both.
    for (let round = 0; round < ROUNDS; round++) {
      drawn.push(await firstPaint(browser, gallery))
      saved.push(await firstPaint(browser, `${server.origin}/saved.html`))
    }
    return [{ name: 'gallery: first paint', ratio: median(drawn) / median(saved), target: 1.5 }]
  } finally {
    await browser.close()
    await server.close()
  }
}

async function renderedHtml(browser, address) {
  const page = await browser.newPage()
  await page.goto(address)
  await page.locator('main[aria-busy="false"]').waitFor()
  const html = await page.evaluate(() => {
    for (const script of document.querySelectorAll('script, link[rel="modulepreload"]')) script.remove()
    return `<!doctype html>${document.documentElement.outerHTML}`
  })
  await page.close()
  return html
}

/** Milliseconds from the start of a visit with an empty cache to the first text on the screen. */
async function firstPaint(browser, address) {
  const context = await browser.newContext({ viewport: { width: 1280, height: 900 } })
  const page = await context.newPage()
  await page.goto(address)
  const time = await page.evaluate(
    () =>
      new Promise((resolve) => {
        new PerformanceObserver((list) => {
          const paint = list.getEntriesByName('first-contentful-paint')[0]
          if (paint) resolve(paint.startTime)
        }).observe({ type: 'paint', buffered: true })
      }),
  )
  await context.close()
  return time
}
