/*
 * Gives TypeScript callers the types of `browser.mjs`, whose functions both return promises.
 */
import type { Browser } from 'playwright-core'

export function launchBrowser(): Promise<Browser>
export function servePages(
  folder: string,
  furtherPages?: ReadonlyMap<string, string>,
): Promise<{ origin: string; close(): Promise<void> }>
