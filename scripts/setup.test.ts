import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'

const ALONE = `
  const { appendFileSync } = await import('node:fs')
  const { alone } = await import('./scripts/setup.mjs')
  const [log, rests] = process.argv.slice(1)
  alone(() => {
    appendFileSync(log, 'begin ')
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, Number(rests))
    appendFileSync(log, 'end ')
  })`

test('starts that set the same clone up do so one after another, and wait for none that was killed', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'alone-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const log = join(folder, 'log')
  writeFileSync(log, '')
  const start = (rests: number) =>
    spawn(process.execPath, ['--input-type=module', '--eval', ALONE, log, String(rests)], {
      // A lock of its own: this very run may be setting the clone up.
      env: { ...process.env, TMPDIR: folder },
    })
  const killed = start(60_000)
  await vi.waitFor(() => expect(readFileSync(log, 'utf8')).toBe('begin '), { timeout: 20_000 })
  const others = [start(300), start(300), start(300)].map((process) => once(process, 'exit'))
  killed.kill('SIGKILL')
  expect(await Promise.all(others)).toEqual(Array(3).fill([0, null]))
  expect(readFileSync(log, 'utf8')).toBe('begin begin end begin end begin end ')
})
