import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, expect } from 'vitest'
import { launchBrowser, servePages } from '../../scripts/browser.mjs'
import { accessibilityFaultsOf } from '../accessibility.ts'

export type GalleryView = {
  scheme?: 'light' | 'dark' | 'system'
  locale?: 'en' | 'zh-CN' | 'ja-JP' | 'ko-KR' | 'vi-VN' | 'th-TH'
  /** The file name of a section without its ending: the page then shows this section alone. */
  section?: string
}

/**
 * The built gallery page in a real browser, for all tests of the file that opens it. `show` loads it anew, so
 * each case starts from a fresh page; drive it with `press` and `page.mouse`, which send real input.
 */
export async function openGallery() {
  const folder = join(import.meta.dirname, '../../dist/pages')
  if (!existsSync(join(folder, 'gallery.html'))) throw new Error('The gallery is not built: npm run build')

  const server = await servePages(folder)
  const browser = await launchBrowser()
  const page: Page = await browser.newPage({ viewport: { width: 1280, height: 900 } })
  page.setDefaultTimeout(60_000)
  afterAll(async () => {
    await browser.close()
    await server.close()
  })
  /** The accessible name or the text of whatever has focus. */
  const focused = () =>
    page.evaluate(() => {
      const active = document.activeElement
      return active?.getAttribute('aria-label') ?? active?.textContent
    })

  return {
    page,
    origin: server.origin,
    async show(view: GalleryView = {}) {
      await page.goto(`${server.origin}/gallery.html?${new URLSearchParams(view)}`)
      await page.locator('main[aria-busy="false"]').waitFor()
    },
    press: async (...keys: string[]) => {
      for (const key of keys) await page.keyboard.press(key)
    },
    focused,
    expectFocus: (name: string) => expect.poll(focused).toBe(name),
    accessibilityFaults: () => accessibilityFaultsOf(page),
  }
}
