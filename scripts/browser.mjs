// What the tests and the benchmarks need to look at built pages: a real browser, and a place to load them from.

import { readFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { extname, join, normalize } from 'node:path'
import { chromium } from 'playwright-core'
import { installedBrowsers } from './setup.mjs'

const TYPES = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.woff2': 'font/woff2',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
}

export async function launchBrowser() {
  const [installed] = installedBrowsers()
  const executablePath = process.env.LARKSPINDLE_BROWSER ?? installed
  if (!executablePath) throw new Error('No browser found: put Chromium on the PATH')
  return await chromium.launch({ executablePath, args: ['--no-sandbox'] })
}

/** Serves a folder of built pages at the root of a local origin, with further pages by path. */
export async function servePages(folder, furtherPages = new Map()) {
  const server = createServer((request, response) => {
    const { pathname } = new URL(request.url ?? '/', 'http://localhost')
    const file = join(folder, normalize(decodeURIComponent(pathname)))
    const page = furtherPages.get(pathname)
    const found = page === undefined ? readFile(file) : Promise.resolve(page)
    found.then(
      (body) =>
        response
          .writeHead(200, { 'content-type': TYPES[extname(file)] ?? 'application/octet-stream' })
          .end(body),
      () => response.writeHead(404).end(),
    )
  })
  await new Promise((resolve) => server.listen(0, '127.0.0.1', resolve))
  return {
    origin: `http://127.0.0.1:${server.address().port}`,
    close: () => {
      server.closeAllConnections()
      return new Promise((resolve) => server.close(resolve))
    },
  }
}
