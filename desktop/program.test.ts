/*
 * Runs the built test program as real processes and checks how starts, kills, signals and
 * relaunches play out between them. Each test has a fresh folder, which every program gets as an
 * argument, so that its processes can be found by it. What a program prints, one JSON pair per
 * line, gathers in `said`, and the tests poll that list. Afterwards whatever still runs is killed
 * before the folder is removed.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { build } from 'vite'
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest'

const built = join(import.meta.dirname, '..', 'dist', 'desktop-test')
let folder: string

beforeAll(async () => {
  await build({
    configFile: false,
    logLevel: 'error',
    build: { ssr: join(import.meta.dirname, 'test-program.ts'), outDir: built, target: 'node20' },
  })
})

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'program-'))
})

afterEach(async () => {
  // Repeats until a pass finds nobody, because a killed process can stay listed for a moment.
  await expect.poll(killRest).toEqual([])
  rmSync(folder, { recursive: true, force: true })
})

/** Kills what still runs, and answers whom it found. Some end by themselves meanwhile. */
function killRest(): number[] {
  const found = processesOf(folder)
  for (const pid of found) {
    try {
      process.kill(pid, 'SIGKILL')
    } catch {
      // Gone before the signal came.
    }
  }
  return found
}

class Program {
  readonly process: ChildProcess
  readonly said: [string, unknown][] = []

  constructor(...args: string[]) {
    this.process = spawn(process.execPath, [join(built, 'test-program.js'), folder, ...args], {
      stdio: ['ignore', 'pipe', 'inherit'],
    })
    createInterface(this.process.stdout!).on('line', (line) => this.said.push(JSON.parse(line)))
  }

  /**
   * Searches all that was said so far, so an event from before the call counts too, and a second
   * one of the same name cannot be awaited.
   */
  heard(event: string): Promise<unknown> {
    return expect.poll(() => this.said.map(([name]) => name)).toContain(event)
  }
}

/** Whoever was started with the folder of this test: the programs, and the browser with all its processes. */
function processesOf(wanted: string): number[] {
  return readdirSync('/proc')
    .map(Number)
    .filter((pid) => {
      // Names that are no number become NaN, and reading their path fails like that of a process
      // that has just ended.
      try {
        return pid !== process.pid && readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(wanted)
      } catch {
        return false
      }
    })
}

test('of many starts that race for a killed program one wins, and hears of all the others', async () => {
  const killed = new Program('--no-window')
  await killed.heard('first')
  killed.process.kill('SIGKILL')
  const racing = Array.from(
    { length: 8 },
    (_, index) => new Program('--no-window', `larkspindle://open/${index}`),
  )
  // The winner says 'first' once and 'later start' seven times, and each of the seven others says
  // one thing: 1 + 7 + 7 = 15.
  await expect.poll(() => racing.flatMap(({ said }) => said).length).toBe(15)
  const firsts = racing.filter(({ said }) => said[0]?.[0] === 'first')
  expect(firsts).toHaveLength(1)
  expect(firsts[0]?.said.filter(([event]) => event === 'later start')).toHaveLength(7)
})

test('a lock file that is damaged and a socket that cannot be made stop nobody', async () => {
  // This is no database, so the lock moves on to its second file. The folder below cannot be
  // removed as a socket would be, so listening falls back to the address in the temporary folder.
  writeFileSync(join(folder, 'instance.lock'), 'no lock any more, and long enough to be read as one')
  mkdirSync(join(folder, 'instance.sock'))
  const first = new Program('--no-window')
  await first.heard('first')
  const later = new Program('--no-window', 'larkspindle://open/1')
  await later.heard('handed over')
  expect(first.said.at(-1)).toEqual(['later start', ['--no-window', 'larkspindle://open/1']])
})

test('who starts again while the program ends gets a new one', async () => {
  const ending = new Program('--no-window', '--ending')
  await ending.heard('first')
  const next = new Program('--no-window')
  await ending.heard('later start')
  // The ending program has refused the arguments, so the next one keeps trying and stays silent
  // until the lock is free.
  expect(next.said).toEqual([])
  ending.process.kill('SIGKILL')
  await next.heard('first')
})

test('the browser ends with a killed program, and the next start needs no patience', async () => {
  const killed = new Program()
  await killed.heard('painted')
  expect(processesOf(folder).length).toBeGreaterThan(2)
  killed.process.kill('SIGKILL')
  const next = new Program()
  await next.heard('painted')
  next.process.kill('SIGKILL')
  await expect.poll(() => processesOf(folder)).toEqual([])
})

test('a signal ends the program in order, and only once', async () => {
  const program = new Program()
  await program.heard('painted')
  program.process.kill('SIGTERM')
  program.process.kill('SIGHUP')
  // As Ctrl+C does: the terminal sends it, and then whoever started the program.
  await program.heard('system end')
  // Has to come within a second of the first signal, while repeats are swallowed; after that it
  // would kill the process, and the exit code would not be 0.
  program.process.kill('SIGTERM')
  expect(await once(program.process, 'exit')).toEqual([0, null])
  expect(program.said.filter(([event]) => event === 'system end')).toHaveLength(1)
  expect(processesOf(folder)).toEqual([])
})

test('a relaunched program takes the place of the old one', async () => {
  // The new process inherits the standard output of the old one, so the lines of both arrive in
  // the same `said`.
  const program = new Program('--relaunch')
  await expect
    .poll(() => program.said.filter(([event]) => event === 'painted'))
    .toEqual([
      ['painted', ['--relaunch']],
      ['painted', ['--anew']],
    ])
  const [first, second] = program.said.filter(([event]) => event === 'first')
  expect(second?.[1]).not.toBe(first?.[1])
})
