/*
 * Tries the set-up in real child processes, because its locks are held by process id and a kill
 * has to end a whole process. One group lets several starts append to a shared log and reads their
 * order back; the other runs the set-up in a throwaway clone where small shell scripts play npm
 * and apt-get and record what is installed. Both work in temporary folders that go when the test
 * finishes.
 */
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { describe, expect, onTestFinished, test, vi } from 'vitest'

/**
 * With `--eval` there is no script path in `argv`, so the arguments begin at index 1.
 */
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
  // It exists from the outset, so that `said` can be read before a start has written anything.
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
    // Matches one lone 'begin ', so it has to be awaited before a second start can write.
    hasBegun: () => vi.waitFor(() => expect(said()).toBe('begin '), { timeout: 60_000 }),
  }
}

test('starts that set the same clone up do so one after another, and wait for none that was killed', async () => {
  const { start, said, hasBegun } = begin()
  const killed = start(60_000)
  await hasBegun()
  const others = [start(300), start(300), start(300)].map((process) => once(process, 'exit'))
  killed.kill('SIGKILL')
  expect(await Promise.all(others)).toEqual(Array(3).fill([0, null]))
  // The first 'begin ' is the killed start's, which never got to its 'end '. Three unbroken pairs
  // follow; an overlap would put two begins together.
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
  // The lock holds a process id and when that process began. Only the id changes here, to one that
  // is alive, so the beginning no longer fits it.
  writeFileSync(lock, readFileSync(lock, 'utf8').replace(String(killed.pid), String(process.pid)))
  await once(start(0), 'exit')
  expect(said()).toBe('begin begin end ')
})

/** A clone on a system without anything that it needs, and with an `apt-get install` of its own. */
function beginOnBareSystem(install: (bin: string) => string) {
  const clone = mkdtempSync(join(tmpdir(), 'clone-'))
  onTestFinished(() => rm(clone, { recursive: true }))
  for (const file of ['scripts/setup.mjs', 'desktop/browser/names-on-path.json', 'package-lock.json'])
    cpSync(join(import.meta.dirname, '..', file), join(clone, file))
  const bin = join(clone, 'bin')
  const asked = join(clone, 'asked')
  const program = (name: string, lines: string) =>
    writeFileSync(join(bin, name), `#!/bin/sh\n${lines}\n`, { mode: 0o755 })
  mkdirSync(bin)
  // Ends each start at the packages, right after the system packages are dealt with.
  program('npm', 'exit 1')
  program('apt-get', `[ "$1" = install ] || exit 0\necho "$@" >> ${asked}\n${install(bin)}`)
  return {
    program,
    // With only `bin` on the path and the clone as home, neither the system's programs nor an
    // addon kept earlier are found.
    start: () =>
      spawnSync(
        process.execPath,
        ['--input-type=module', '--eval', "(await import('./scripts/setup.mjs')).setUp()"],
        { cwd: clone, env: { PATH: bin, HOME: clone, TMPDIR: clone }, encoding: 'utf8' },
      ),
    asked: () => readFileSync(asked, 'utf8').trim().split('\n'),
  }
}

// For other users the set-up only advises a command and never calls apt-get.
describe.runIf(process.getuid?.() === 0)('system packages', () => {
  test('whose installation was killed are installed again, though their programs are there', () => {
    // The first installation puts all programs in their place, and is killed before it has made them ready.
    const { start, asked } = beginOnBareSystem(
      (bin) => `[ -e ${bin}/make ] && exit 0
        for name in python3 make g++ chromium; do /bin/cp ${bin}/npm ${bin}/$name; done
        kill -9 $PPID`,
    )
    expect(start().signal).toBe('SIGKILL')
    start()
    start()
    const [first, ...later] = asked()
    expect(first).toContain('chromium')
    // The second start finds the note of the begun installation, asks for the same again and
    // removes the note; the third asks for nothing.
    expect(later).toEqual([first])
  })

  test('are not waited for without a network, and one sentence says so', () => {
    const { program, start, asked } = beginOnBareSystem(() => '')
    // It exits with 0, so the failure has to be told from what it prints.
    program('apt-get', `echo "W: Failed to fetch x  Temporary failure resolving 'x'" >&2`)
    expect(start().stderr).toContain('That needs a network')
    expect(asked).toThrow('ENOENT')
  })

  test('that cannot be had are asked for no more once there is another browser', () => {
    const { program, start, asked } = beginOnBareSystem(() => 'case "$*" in *chromium*) exit 100; esac')
    expect(start().stderr).toContain("chromium chromium-sandbox' failed")
    for (const name of ['python3', 'make', 'g++', 'google-chrome']) program(name, 'exit 0')
    expect(start().stderr).toContain("'npm ")
    // The note still names chromium, but only names found on the path are taken from it again.
    expect(asked().at(-1)).not.toContain('chromium')
  })
})
