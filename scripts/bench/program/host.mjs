// What the desktop host costs at start-up: the same page in the same browser, with the host and without it.

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { compile } from '../../compile.mjs'
import { median } from '../figures.mjs'

const ROUNDS = 9
const TEXT = '<p>The lamp had been dark for three nights when the keeper came back.</p>'.repeat(40)
const PAGE = `<!doctype html><meta charset="utf-8"><title>Bench</title><style>body{font:16px serif}</style>${TEXT}`
// The host learns of the paint from the browser; a bare browser has to say it itself.
const TELLS = `<script>new PerformanceObserver((list) => {
  if (list.getEntriesByName('first-contentful-paint').length) fetch('/painted')
}).observe({ type: 'paint', buffered: true })</script>`

export async function run() {
  const program = await compile('scripts/bench/program/hosts/blank-page.ts')
  const { findBrowser } = await import(await compile('desktop/browser/installed.ts'))
  const folder = mkdtempSync(join(tmpdir(), 'bench-host-'))
  const server = createServer((request, response) => {
    if (request.url === '/painted') server.emit('painted')
    response.setHeader('Content-Type', 'text/html')
    response.end(PAGE + TELLS)
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const asRoot = process.getuid?.() === 0 ? ['--no-sandbox'] : []
  const switches = ['--headless=new', '--no-first-run', '--window-size=1200,800', ...asRoot]
  const address = `http://127.0.0.1:${server.address().port}/`

  const withHost = () =>
    timed([process.execPath, program, join(folder, 'host'), PAGE], (child) => once(child.stdout, 'data'))
  const bare = () =>
    timed(
      [findBrowser(), ...switches, `--user-data-dir=${join(folder, 'bare')}`, `--app=${address}`],
      async (child) => {
        await once(server, 'painted')
        child.kill()
      },
    )
  try {
    // In turns, so that a busy machine slows both; the first of each also creates its profile.
    const times = { withHost: [], bare: [] }
    for (let round = 0; round <= ROUNDS; round++) {
      const pair = { bare: await bare(), withHost: await withHost() }
      if (round === 0) continue
      times.bare.push(pair.bare)
      times.withHost.push(pair.withHost)
    }
    if (process.env.VERBOSE) console.error(times)
    return [{ name: 'host first paint', ratio: median(times.withHost) / median(times.bare), target: 1.6 }]
  } finally {
    server.closeAllConnections()
    server.close()
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

/** From the start of the process to whatever shows that it has painted; waits for its end as well. */
async function timed([program, ...args], painted) {
  const startedAt = performance.now()
  const child = spawn(program, args, { stdio: ['ignore', 'pipe', 'ignore'] })
  const ended = once(child, 'exit')
  await painted(child)
  const time = performance.now() - startedAt
  await ended
  return time
}
