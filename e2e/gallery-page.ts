import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { launchBrowser, servePages } from '../scripts/browser.mjs'

export type GalleryView = {
  scheme?: 'light' | 'dark' | 'system'
  locale?: 'en' | 'zh-CN' | 'ja-JP' | 'ko-KR' | 'vi-VN' | 'th-TH'
  /** The file name of a section without its ending: the page then shows this section alone. */
  section?: string
}

/**
 * The built gallery page in a real browser. `show` loads it anew, so each case starts from a fresh page;
 * drive it with `page.keyboard` and `page.mouse`, which send real input.
 */
export async function openGallery() {
  const folder = process.env.GALLERY_PAGES ?? join(import.meta.dirname, '../dist/pages')
  if (!existsSync(join(folder, 'gallery.html'))) throw new Error('The gallery is not built: npm run build')

  const server = await servePages(folder)
  const browser = await launchBrowser()
  const page: Page = await browser.newPage({ viewport: { width: 1280, height: 900 } })

  return {
    page,
    origin: server.origin,
    async show(view: GalleryView = {}) {
      await page.goto(`${server.origin}/gallery.html?${new URLSearchParams(view)}`)
      await page.locator('main[aria-busy="false"]').waitFor()
    },
    async close() {
      await browser.close()
      await server.close()
    },
  }
}
