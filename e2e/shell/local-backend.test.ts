/*
 * Checks that a backend goes away with the process that started it. A child Node process runs
 * `START` and prints the backend's address; the test kills the child and asks that address until
 * the request fails.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { expect, test, vi } from 'vitest'

/**
 * With `--eval` there is no script path, so the folder is `argv[1]`. The interval keeps the child
 * alive until it is killed.
 */
const START = `
  import { startLocalBackend } from './scripts/local-backend.mjs'
  const { addresses } = await startLocalBackend({ folder: process.argv[1] })
  console.log(addresses.LARKSPINDLE_API_URL)
  setInterval(() => {}, 1000)`

test('the local backend ends with the program that started it, even when that one was killed', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'local-backend-'))
  const program = spawn(process.execPath, ['--input-type=module', '--eval', START, folder], {
    cwd: join(import.meta.dirname, '../..'),
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  try {
    const [url] = (await once(createInterface(program.stdout), 'line')) as [string]
    const status = () => fetch(url).then((answer) => answer.status)
    // Even a 404 is an answer, which proves that the server is up before the kill.
    expect(await status()).toBe(404)
    program.kill('SIGKILL')
    await vi.waitFor(() => expect(status()).rejects.toThrow('fetch failed'), { timeout: 60_000 })
  } finally {
    program.kill('SIGKILL')
    rmSync(folder, { recursive: true })
  }
})
