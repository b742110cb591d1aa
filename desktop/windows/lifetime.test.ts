/*
 * Checks how windows and their host get through endings and failed starts: a killed browser, a
 * crashed page, a closed host, a browser that does not start properly and a port that is taken.
 * Most tests run the installed browser, while the failing ones put a shell script in its place.
 * The tests of recovery share a page that has moved to a hash and a host that answers each request
 * with the address it came from, so the answer shows whether the place survived.
 */
import { chmodSync, readlinkSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer, type Server } from 'node:net'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { HostConnection } from '../../shared/host-connection.ts'
import { createDesktopHost } from '../desktop-host.ts'
import { driven, ORIGIN, SIZE, testSettings } from './test-host.ts'

/**
 * Only a type for the compiler here: functions given to evaluate() run in the page, where the
 * bridge script of the test settings has set this global.
 */
declare const connection: HostConnection

async function openPage() {
  const settings = testSettings()
  const host = createDesktopHost(settings)
  onTestFinished(() => host.close())
  const window = await host.openWindow({ path: '/', ...SIZE })
  window.onRequest(async ({ url }) => url)
  const { page } = await driven(host)
  await page.waitForURL(`${ORIGIN}/**`)
  await page.evaluate(() => void (location.hash = '#chapter/7'))
  // Besides checking the answer, this makes sure that the host has heard of the new hash before a
  // test kills anything.
  expect(await page.evaluate(() => connection.request('where', []))).toBe(`${ORIGIN}/#chapter/7`)
  const gone = vi.fn()
  window.onPageGone(gone)
  const closed = vi.fn()
  window.onClosed(closed)
  return { settings, host, window, page, gone, closed }
}

test('windows outlive their browser: same place, same requests', async () => {
  const { settings, host, window, gone, closed } = await openPage()
  const address = host.devtoolsAddress
  const lock = readlinkSync(join(settings.dataFolder, 'SingletonLock')) // ends with the browser's process
  // The link's target looks like 'my-host-4711'; a host name may hold hyphens itself, so only the
  // last piece, 4711, is the process id.
  process.kill(Number(lock.split('-').at(-1)), 'SIGKILL')
  await expect.poll(() => gone).toHaveBeenCalledTimes(1)
  await window.bringToFront() // nothing to do while it comes back
  // The address changes once the next browser is up; connecting earlier would aim at the dead one.
  await expect.poll(() => host.devtoolsAddress).not.toBe(address)
  const asked = new Promise((resolve) => window.onRequest(async ({ url }) => resolve(url)))
  const { page } = await driven(host)
  await page.waitForURL(`${ORIGIN}/**`)
  await page.evaluate(() => connection.request('where', []))
  expect(await asked).toBe(`${ORIGIN}/#chapter/7`)
  // The very same window object is still listed, since the shell gives it a new target instead of
  // opening another window.
  expect(host.windows).toEqual([window])
  expect(closed).not.toHaveBeenCalled()
})

test('a page that crashes is loaded again', async () => {
  const { host, page, gone } = await openPage()
  const session = await page.context().newCDPSession(page)
  // The answer may never come from a page that is crashing, so it is not awaited and a rejection
  // is ignored.
  session.send('Page.crash').catch(() => {})
  await expect.poll(() => gone).toHaveBeenCalledTimes(1)
  const { page: next } = await driven(host)
  await expect.poll(() => next.evaluate(() => connection.request('where', []))).toBe(`${ORIGIN}/#chapter/7`)
})

test('a program that ends asks nobody, and can begin again', async () => {
  const mayClose = vi.fn(async () => false)
  const host = createDesktopHost(testSettings())
  const allClosed = vi.fn()
  host.onAllWindowsClosed(allClosed)
  // The second round shows that close() leaves the host usable: the next window starts a new
  // browser. The list of windows is emptied before they leave, which is why nobody hears that all
  // are closed.
  for (let time = 0; time < 2; time++) {
    const window = await host.openWindow({ path: '/', ...SIZE, mayClose })
    await window.painted
    const closed = vi.fn()
    window.onClosed(closed)
    await host.close()
    expect(closed).toHaveBeenCalledTimes(1)
    expect(host.windows).toEqual([])
  }
  expect(mayClose).not.toHaveBeenCalled()
  expect(allClosed).not.toHaveBeenCalled()
})

test('a browser that never answers is given up', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const host = hostOver('sleep 60')
  const opened = host.openWindow({ path: '/', ...SIZE })
  // Both run together so that the rejection already has a handler when the clock moves; awaiting
  // the clock first would leave it unhandled.
  await Promise.all([
    expect(opened).rejects.toThrow('lets no program drive it'),
    vi.advanceTimersByTimeAsync(19_000),
  ])
})

test.each([
  [
    'forbids programs to drive it',
    'echo "DevTools remote debugging is disallowed by the system admin." >&2; sleep 60',
    /forbids/,
  ],
  ['cannot start', 'echo "Missing X server" >&2; exit 1', /Missing X server/],
])('a browser that %s is reported', async (_, script, message) => {
  const host = hostOver(script)
  await expect(host.openWindow({ path: '/', ...SIZE })).rejects.toThrow(message)
  // The window joins the list only after its target has arrived, so a failed start leaves no trace
  // there.
  expect(host.windows).toEqual([])
})

/** A host whose browser is a shell script. */
function hostOver(script: string) {
  const settings = testSettings()
  // Lies beside the data folder, in the temporary folder that is deleted after the test.
  const program = join(settings.dataFolder, '..', 'browser.sh')
  writeFileSync(program, `#!/bin/sh\n${script}\n`)
  chmodSync(program, 0o755)
  vi.stubEnv('LARKSPINDLE_BROWSER', program)
  onTestFinished(() => void vi.unstubAllEnvs())
  return createDesktopHost(settings)
}

test('DevTools clients come to the port that was asked for, or hear that it is taken', async () => {
  const servers = [createServer(), createServer()]
  // Resolves on an error too, so that a machine without IPv6 can still run the test.
  const listens = (server: Server, port: number, address: string) =>
    new Promise<void>((resolve) => server.listen(port, address, resolve).on('error', () => resolve()))
  await listens(servers[0]!, 0, '127.0.0.1')
  const { port } = servers[0]!.address() as AddressInfo
  await listens(servers[1]!, port, '::1')
  const host = createDesktopHost({ ...testSettings(), devtoolsPort: port })
  onTestFinished(() => host.close())
  await expect(host.openWindow({ path: '/', ...SIZE })).rejects.toThrow(`uses the port ${port}`)
  for (const server of servers) server.close()
  // The failed start has been forgotten by the shell, so the same host can try again now that the
  // port is free.
  await host.openWindow({ path: '/', ...SIZE })
  expect(host.devtoolsAddress).toBe(`http://127.0.0.1:${port}`)
})
