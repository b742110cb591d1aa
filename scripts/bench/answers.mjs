// What it costs an author that an answer is stored before they see it.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { compile } from '../compile.mjs'

export async function run() {
  const folder = mkdtempSync(join(tmpdir(), 'larkspindle-bench-'))
  const servers = []
  /** A process of its own: a model never takes the program's time. */
  async function startModel(answer) {
    const script = join(folder, `script-${servers.length}.json`)
    writeFileSync(script, JSON.stringify({ answers: Array.from({ length: 60 }, () => answer) }))
    const server = spawn(process.execPath, [command, script], { stdio: ['ignore', 'pipe', 'inherit'] })
    servers.push(server)
    const [line] = await once(server.stdout, 'data')
    return String(line).trim()
  }
  const command = await compile('backend/models/command.ts')
  const compiled = await compile(join(import.meta.dirname, 'answers.ts'))
  const { measureAnswers } = await import(pathToFileURL(compiled).href)
  try {
    return await measureAnswers({ folder, startModel })
  } finally {
    for (const server of servers) server.kill()
    rmSync(folder, { recursive: true, force: true })
  }
}
