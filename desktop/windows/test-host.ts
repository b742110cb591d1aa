/*
 * Gives the desktop tests their settings, a host over a real browser and a Playwright connection
 * to its pages. Everything made here registers its own cleanup with the running test, so these
 * functions have to be called from within one. Cleanups run in reverse order: the connection goes
 * first, then the host, and the folder last.
 */
import { mkdtempSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Browser, type Page } from 'playwright-core'
import { onTestFinished } from 'vitest'
import { createDesktopHost, type ChromiumDesktopHost } from '../desktop-host.ts'
import type { PageAnswer } from '../host.ts'
import type { DesktopSettings } from '../settings.ts'

/**
 * Names under .invalid never resolve, so a page that loads can only have come from the host.
 */
export const ORIGIN = 'https://test.invalid'
export const SIZE = { size: { width: 1200, height: 800 }, smallest: { width: 600, height: 400 } }

export const html = (body: string): PageAnswer => ({
  status: 200,
  headers: { 'Content-Type': 'text/html; charset=utf-8' },
  body: Buffer.from(
    `<!doctype html><meta name="color-scheme" content="light dark"><title>Test</title><body>${body}`,
  ),
})

/**
 * Overrides replace whole entries: a test that passes its own source must give both page and
 * media.
 */
export function testSettings(settings: Partial<DesktopSettings> = {}): DesktopSettings {
  const folder = mkdtempSync(join(tmpdir(), 'desktop-'))
  // Retries, because files of a browser that is just ending can still get in the way.
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }))
  return {
    name: 'Test',
    origin: ORIGIN,
    mediaScheme: 'test-media',
    source: { page: async () => html('<h1>The Lighthouse</h1>'), media: async () => ({ status: 404 }) },
    bridgeScript: 'window.connection = hostConnection',
    dataFolder: join(folder, 'browser'),
    secretsFolder: join(folder, 'secrets'),
    headless: true,
    devtoolsPort: 0,
    background: { light: 'white', dark: 'black' },
    contentPolicy: "default-src 'none'; connect-src 'self'",
    ...settings,
  }
}

/** A host over the installed browser, which ends with the test. */
export function testHost(settings?: Partial<DesktopSettings>): ChromiumDesktopHost {
  const host = createDesktopHost(testSettings(settings))
  onTestFinished(() => host.close())
  return host
}

/** Drives the pages of a host as its user would. */
export async function driven(host: ChromiumDesktopHost): Promise<{ browser: Browser; page: Page }> {
  // A window must have been opened before, since there is no address until a browser has started.
  const browser = await chromium.connectOverCDP(host.devtoolsAddress ?? '', { isLocal: true })
  // Over such a connection this only disconnects; the browser itself belongs to the host.
  onTestFinished(() => browser.close())
  const context = browser.contexts()[0]!
  context.setDefaultTimeout(60_000)
  const page = context.pages()[0] ?? (await context.waitForEvent('page'))
  page.on('dialog', () => {}) // the host answers them; unheard they would be answered here
  return { browser, page }
}
