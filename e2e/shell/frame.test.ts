/*
 * Starts the program on a shared Computer and checks how it starts, ends and recovers after a
 * signal, a killed main process or a killed browser. The tests run in order and hand on one
 * `program`; the two that end it put a newly started one in its place, so that the next test finds
 * it running. Two tests stay apart from it, one with a Computer of its own and one that starts the
 * program through npm.
 */
import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { Computer, type Program } from '../program.ts'

const computer = new Computer()
let program: Program
beforeAll(async () => {
  program = await computer.start()
})
afterAll(() => computer.dispose())

test('signed out, the page reads preferences and is refused a write', async () => {
  const preferences = await program.ask((api) => api.getAppPreferences())
  expect(preferences).toMatchObject({ lintSensitivity: 'medium', customBannedWords: [] })
  // Both outcomes become a string, so a write that goes through gives 'written' and fails the
  // comparison below.
  const refusal = await program.ask((api) =>
    api.updateAppPreferences({ dailyWordTarget: 3000 }).then(
      () => 'written',
      ({ code, message }) => `${code}: ${message}`,
    ),
  )
  expect(refusal).toBe('UNAUTHENTICATED: SIGN_IN_REQUIRED')
})

test('a second start ends at once and leaves the first window as it is', async () => {
  expect(await computer.startAgain()).toBe(0)
  expect(program.windows).toHaveLength(1)
  expect(await program.ask((api) => api.getAppVersion())).toMatch(/^\d+\.\d+\.\d+/)
})

test('a signal ends the program in order, and the browser with it', async () => {
  // Listening begins before the program is told to end: `once` would miss an event that had
  // already fired.
  const gone = new Promise((resolve) => program.browser.once('disconnected', resolve))
  expect(await program.quit()).toBe(0)
  await gone
  program = await computer.start()
})

test('killing the main process ends the browser', async () => {
  const gone = new Promise((resolve) => program.browser.once('disconnected', resolve))
  await program.kill()
  await gone
  program = await computer.start()
  expect(await program.ask((api) => api.listProjects())).toEqual([])
})

test('killing the browser brings the window back where it was', async () => {
  await program.page.evaluate("location.hash = '#/settings'")
  await program.killBrowser()
  // `program.page` is read again at each poll, so a page object that was replaced meanwhile is
  // found.
  await expect.poll(() => program.page.url()).toContain('#/settings')
  await expect.poll(() => program.ask((api) => api.listProjects())).toEqual([])
})

test('the first start speaks the language of the desktop, whatever the browser has learnt', async () => {
  const chinese = new Computer()
  const { page } = await chinese.start({ LANG: 'zh_CN.UTF-8', LC_ALL: 'zh_CN.UTF-8' })
  await expect.poll(() => page.evaluate('document.documentElement.lang')).toBe('zh-CN')
  await chinese.dispose()
})

test('npm that is told to end leaves no program behind', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'npm-start-'))
  const args = ['start', '--', '--headless', '--devtools-port=0', `--data-dir=${folder}/profile`]
  const npm = spawn('npm', args, {
    cwd: join(import.meta.dirname, '../..'),
    stdio: ['ignore', 'pipe', 'inherit'],
    env: { ...process.env, LARKSPINDLE_BACKEND_FOLDER: join(folder, 'backend') },
  })
  let address: string | undefined
  // The port is not known beforehand, so the address is taken from the first line that reads like
  // `devtools <address>`.
  for await (const line of createInterface(npm.stdout)) {
    address = /^devtools (\S+)$/.exec(line)?.[1]
    if (address) break
  }
  npm.kill()
  // While something answers, fetch gives a Response, which is not equal to the text, and the poll
  // goes on.
  await expect
    .poll(() => fetch(`${address}/json/version`).catch(() => 'nobody answers'))
    .toBe('nobody answers')
  // Processes that are just ending may still write here; a removal that throws is tried again for
  // up to a minute.
  await vi.waitFor(() => rmSync(folder, { recursive: true }), { timeout: 60_000 })
})
