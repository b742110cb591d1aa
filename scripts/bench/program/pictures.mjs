// What the addresses of pictures cost: a shelf of thumbnails drawn through them, and through a host that hands
// out the same files without a question.

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { compile } from '../../compile.mjs'
import { median } from '../figures.mjs'

export async function run() {
  const program = await compile('scripts/bench/program/hosts/pictures.ts')
  const folder = mkdtempSync(join(tmpdir(), 'bench-pictures-'))
  try {
    const child = spawn(process.execPath, [program, folder], { stdio: ['ignore', 'pipe', 'inherit'] })
    const ended = once(child, 'exit')
    let times
    for await (const line of createInterface(child.stdout)) {
      if (line.startsWith('{')) times = JSON.parse(line)
    }
    await ended
    if (!times) throw new Error('The pictures were not drawn')
    if (process.env.VERBOSE) console.error(times)
    return [{ name: '100 thumbnails', ratio: median(times.ours) / median(times.bare), target: 1.3 }]
  } finally {
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}
