/*
 * Tries space maintenance and the storage figures on a real database file in a temporary folder.
 * The clock is faked before each test, so minutes of absence pass at once. The first test rules
 * out the reasons to wait one after another, then lets a batch run and compares its report with
 * the file. The second lays out files of telling sizes and checks which sum each of them lands in.
 */
import { mkdirSync, mkdtempSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  accountRuntime,
  LocalDatabase,
  resolveLocalDataPaths,
  runtimeAdmissionGate,
  runtimeShutdownRegistry,
  workerSupervisor,
} from '../../runtime/index.ts'
import { startStorageMaintenance } from './maintenance.ts'
import { readLocalStorageUsage } from './measure.ts'

const folder = mkdtempSync(join(tmpdir(), 'storage-'))
const paths = resolveLocalDataPaths(folder, 'lin')
let database: LocalDatabase
beforeEach(() => {
  vi.useFakeTimers()
  database = new LocalDatabase(paths.databasePath)
})
afterEach(() => {
  vi.useRealTimers()
  runtimeShutdownRegistry.stopCycles()
  // Windows does not delete a file that is still open, so the database is closed before its folder
  // goes.
  database.close()
  rmSync(folder, { recursive: true, force: true })
})

const MINUTE = 60_000
const sizeOfFile = () => statSync(paths.databasePath).size

/**
 * Steps by half a minute, the interval at which maintenance looks, and checks for a worker after
 * each step: 20 minutes make 40 looks.
 */
async function beginsWithin(minutes: number): Promise<boolean> {
  for (let half = 0; half < 2 * minutes; half++) {
    await vi.advanceTimersByTimeAsync(MINUTE / 2)
    if (workerSupervisor.countActive() > 0) return true
  }
  return false
}

test('what a deleted novel leaves is given back once its author has been away for a while', async () => {
  accountRuntime.select('lin')
  await database.enqueueWrite((db) => {
    db.exec('CREATE TABLE pages (text BLOB)')
    // 6000 blobs of 4000 bytes are about 24 MB. Dropped, they leave more than the 16 MiB of free
    // pages that a batch asks for.
    db.exec(
      'WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 6000) INSERT INTO pages SELECT randomblob(4000) FROM n',
    )
    db.exec('DROP TABLE pages')
    // Brings the pages from the log into the file, so that the size taken next is the full one.
    db.pragma('wal_checkpoint(TRUNCATE)')
  })
  const before = sizeOfFile()
  const busy = { writes: false, dictates: false, isOnBattery: false }
  const since = performance.now()
  const msWithoutFocus = () => (busy.writes ? 0 : performance.now() - since)
  const power = {
    get isOnBattery() {
      return busy.isOnBattery
    },
    onResume: () => () => {},
  }
  startStorageMaintenance(database, paths, () => busy.dictates, { power, msWithoutFocus })
  // Each reason alone must hold for 20 minutes, four times the five that are otherwise enough.
  for (const reason of Object.keys(busy) as (keyof typeof busy)[]) {
    busy[reason] = true
    expect([reason, await beginsWithin(20)]).toEqual([reason, false])
    // No time passes before the next reason is set, so no look can fall in between.
    busy[reason] = false
  }
  const work = runtimeAdmissionGate.enter('export')
  expect(await beginsWithin(20)).toBe(false)
  work?.release()
  // The quiet time ran on while the export held its lease, so a look soon after the release may
  // begin.
  expect(await beginsWithin(6)).toBe(true)
  const reclaimed = async () => (await readLocalStorageUsage(database, paths)).lastMaintenance?.reclaimedBytes
  // Every turn writes the sum so far, so the polled figure grows until the batch has reached 8
  // MiB.
  await expect.poll(reclaimed, { timeout: 60_000 }).toBeGreaterThanOrEqual(8 * 1024 ** 2)
  expect(before - sizeOfFile()).toBeGreaterThanOrEqual(8 * 1024 ** 2)
})

test('every file counts once, in the first place that it belongs to', async () => {
  // The sizes below use the digits 1 to 8 once each, so a sum tells its files: 600,008 is the
  // config file and the reset marker.
  const file = (path: string, bytes: number) => {
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, Buffer.alloc(bytes))
  }
  const own = paths.accountDataRoot
  file(join(own, 'projects', 'a', 'cover.webp'), 1)
  file(join(own, 'projects', 'a', 'recovery', 'cover.webp'), 20)
  file(join(own, 'logs', 'one'), 300)
  file(join(own, 'notes.txt'), 4000)
  file(join(paths.appDataRoot, 'accounts', 'mei', 'app.sqlite'), 50_000)
  file(paths.configPath, 600_000)
  file(join(paths.resetTrashRoot, 'old', 'app.sqlite'), 7_000_000)
  file(paths.resetMarkerPath, 8)
  // Followed, this link would count the 7,000,000 bytes of trash a second time, under the account.
  symlinkSync(paths.resetTrashRoot, join(own, 'link'))
  const usage = await readLocalStorageUsage(database, paths)
  expect(usage).toMatchObject({
    complete: true,
    currentAccount: { mediaBytes: 1, recoveryBytes: 20, cacheBytes: 300, otherBytes: 4000 },
    otherAccountsBytes: 50_000,
    sharedBytes: 600_008,
    pendingResetBytes: 7_000_000,
    maintenanceSupported: true,
  })
  // Without an account the same bytes are found and only sorted differently, so the total must not
  // change.
  const signedOut = await readLocalStorageUsage(database, resolveLocalDataPaths(folder, null))
  expect(signedOut).toMatchObject({
    currentAccount: null,
    totalBytes: usage.totalBytes,
    lastMaintenance: null,
  })
})
