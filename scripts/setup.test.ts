import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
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

/** Starts that set this clone up, with locks of their own: this very run may be doing so, too. */
function begin() {
  const folder = mkdtempSync(join(tmpdir(), 'alone-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const log = join(folder, 'log')
  writeFileSync(log, '')
  const start = (rests: number) =>
    spawn(process.execPath, ['--input-type=module', '--eval', ALONE, log, String(rests)], {
      env: { ...process.env, TMPDIR: folder },
    })
  const said = () => readFileSync(log, 'utf8')
  return {
    folder,
    start,
    said,
    hasBegun: () => vi.waitFor(() => expect(said()).toBe('begin '), { timeout: 20_000 }),
  }
}

test('starts that set the same clone up do so one after another, and wait for none that was killed', async () => {
  const { start, said, hasBegun } = begin()
  const killed = start(60_000)
  await hasBegun()
  const others = [start(300), start(300), start(300)].map((process) => once(process, 'exit'))
  killed.kill('SIGKILL')
  expect(await Promise.all(others)).toEqual(Array(3).fill([0, null]))
  expect(said()).toBe('begin begin end begin end begin end ')
})

test('a start waits for no other process that has got the id of one that was killed', async () => {
  const { folder, start, said, hasBegun } = begin()
  const killed = start(60_000)
  await hasBegun()
  killed.kill('SIGKILL')
  await once(killed, 'exit')
  const lock = join(
    folder,
    readdirSync(folder).find((name) => name.includes('.lock.'))!,
  )
  writeFileSync(lock, readFileSync(lock, 'utf8').replace(String(killed.pid), String(process.pid)))
  await once(start(0), 'exit')
  expect(said()).toBe('begin begin end ')
})
