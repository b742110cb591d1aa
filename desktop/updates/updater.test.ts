/*
 * Exercises the updater from check to install against two real HTTP servers on the loopback
 * address, with a small shell script in the role of the installer. What the feed announces and
 * what the file server hands out are two variables that a test may change and that go back to a
 * sound release before each test. The cache folder is shared by the tests, so updaters made one
 * after another see the same download, as successive starts of the program would.
 */
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createUpdater } from './index.ts'

const base = mkdtempSync(join(tmpdir(), 'updates-'))
const folder = join(base, 'cache')
const installed = join(base, 'installed')
/**
 * Running it leaves a file that says 'done', which is how a test can tell that the installer
 * really ran.
 */
const INSTALLER = `#!/bin/sh\nprintf done > '${installed}'\n`
const file = {
  url: 'files/larkspindle-1.10.0.sh',
  sha512: createHash('sha512').update(INSTALLER).digest('base64'),
  size: INSTALLER.length,
}
/**
 * The test table below takes this object before any server has a port, so its url must be changed
 * in place; a new object would never reach the table.
 */
const foreign = { ...file }
let published: object | undefined
let served = INSTALLER
/**
 * Every path but the feed's gets the file, so a refused download cannot be blamed on a missing
 * one.
 */
const server = createServer((request, response) => {
  const isFeed = request.url === `/updates/latest-${process.platform}.json`
  response.statusCode = isFeed && !published ? 404 : 200
  response.end(isFeed ? JSON.stringify(published) : served)
})
/** It has the very same file. */
const elsewhere = createServer((_request, response) => response.end(INSTALLER))
let feed: string
beforeAll(async () => {
  const listen = async (each: typeof server) => {
    await once(each.listen(0, '127.0.0.1'), 'listening')
    return `http://127.0.0.1:${(each.address() as AddressInfo).port}`
  }
  feed = `${await listen(server)}/updates/`
  foreign.url = `${await listen(elsewhere)}/larkspindle.sh`
})
afterAll(() => {
  server.close()
  elsewhere.close()
  rmSync(base, { recursive: true, force: true })
})
beforeEach(() => {
  published = { version: '1.10.0', releaseNotes: 'Tides', file }
  served = INSTALLER
})

/**
 * From 1.9.0 to 1.10.0 is a step up only when the parts are compared as numbers; as text, 1.10.0
 * would come first.
 */
const updaterOf = (currentVersion: string) => createUpdater({ feed: () => feed, folder, currentVersion })

test('a newer version is fetched, found again by the next start as long as it is whole, and installed', async () => {
  const updater = updaterOf('1.9.0')
  const release = await updater.check()
  expect(release).toMatchObject({ version: '1.10.0', releaseName: null, releaseNotes: 'Tides' })
  const progress = vi.fn()
  await updater.download(release!, progress)
  expect(progress).toHaveBeenLastCalledWith(100)

  const next = updaterOf('1.9.0')
  expect(await next.restore()).toMatchObject({ version: '1.10.0' })
  if (process.platform !== 'win32') {
    await next.install()
    // install() resolves once the process has been spawned, so the script's result has to be
    // waited for.
    await expect.poll(() => existsSync(installed) && readFileSync(installed, 'utf8')).toBe('done')
  }
  const path = join(folder, 'larkspindle-1.10.0.sh')
  // The replacement has the same length, so the size still fits and only the hash gives the change
  // away.
  writeFileSync(path, INSTALLER.replace('done', 'dont'))
  await expect(next.install()).rejects.toThrow('as it was published')
  expect(await updaterOf('1.9.0').restore()).toBeUndefined()
  expect(existsSync(folder)).toBe(false)
})

test('what was installed is of no use any more', async () => {
  const updater = updaterOf('1.9.0')
  await updater.download((await updater.check())!, () => {})
  // An equal version is not newer, so restore() finds nothing to offer and clears the folder.
  expect(await updaterOf('1.10.0').restore()).toBeUndefined()
  expect(existsSync(folder)).toBe(false)
})

test.each([
  ['nothing is published', undefined],
  ['an older version', { version: '1.8.9', file }],
  ['a trial version', { version: '2.0.0-beta.1', file }],
])('no update: %s', async (_, feedSays) => {
  published = feedSays
  expect(await updaterOf('1.9.0').check()).toBeUndefined()
})

test.each([
  ['of another server', { file: foreign }],
  ['outside its folder', { file: { ...file, url: '..%2F..%2Flarkspindle.sh' } }],
  ['that somebody has changed', { served: INSTALLER.replace('done', 'dont') }],
  ['that has no end', { served: `${INSTALLER}${INSTALLER}` }],
])(
  'a file is refused, and nothing of it stays: one %s',
  async (_, change: { file?: object; served?: string }) => {
    // The change is spread last, so its file replaces the good one.
    published = { version: '2.0.0', file, ...change }
    served = change.served ?? INSTALLER
    const updater = updaterOf('1.9.0')
    const release = await updater.check()
    await expect(updater.download(release!, () => {})).rejects.toThrow()
    expect(existsSync(folder) ? readdirSync(folder) : []).toEqual([])
  },
)

test('no update comes over a plain line from elsewhere', async () => {
  const updater = createUpdater({ feed: () => 'http://updates.example/', folder, currentVersion: '1.9.0' })
  await expect(updater.check()).rejects.toThrow('https')
})
