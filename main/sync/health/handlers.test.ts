/*
 * Drives the sync health handlers as a page would, against a test cloud that can be switched off
 * or slowed down. The setup signs one user in and registers the handlers once, with an accessor
 * that returns whatever `mounted` holds at that moment, so a test picks the open account data by
 * assigning it before asking. The cloud and the handlers are shared by the tests, so one that
 * takes the cloud down has to bring it back.
 */
import { rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { answerInBrowser } from '../../../backend/test-browser.ts'
import { TestCloud } from '../../../backend/test-cloud.ts'
import { askAsPage } from '../../ipc/ask-as-page.ts'
import {
  accountRuntime,
  configureDataProfile,
  LocalDatabase,
  SETTING_KEYS,
  writeSetting,
} from '../../runtime/index.ts'
import { openAccountServices, patchAppPreferences } from '../../shell/index.ts'
import { bindVaultOwner } from '../outbox/index.ts'
import { registerMetadataSyncHandlers } from './handlers.ts'

const folder = join(tmpdir(), `sync-health-${process.pid}`)
let cloud: TestCloud
let userId: string
let mounted: LocalDatabase

beforeAll(async () => {
  configureDataProfile(false, folder)
  cloud = await TestCloud.start()
  let opened = ''
  const { auth, browser } = openAccountServices({
    host: {
      secrets: {
        opened: Promise.resolve(),
        keptIn: 'file',
        encrypt: (text) => Buffer.from(text),
        decrypt: (bytes) => Buffer.from(bytes).toString(),
      },
      openOutside: async (url) => void (opened = url),
      registerLinkScheme: async () => {},
      locale: 'en-US',
      windows: [],
    },
    authFilePath: join(folder, 'auth.encrypted'),
    isPackaged: false,
    environment: cloud.backend.addresses,
    boundary: { assertAccessible() {} },
  })
  // Not awaited yet: the flow waits for a deep link that is handled only further down.
  const signedIn = browser.startFlow('google', 'login')
  const page = await vi.waitUntil(() => opened, { timeout: 60_000 })
  browser.handleDeepLink(await answerInBrowser(page, { name: 'Mei', email: 'mei@example.com' }))
  await signedIn
  userId = auth.getCurrentUserId()!
  registerMetadataSyncHandlers(() => mounted)
  accountRuntime.select(userId)
})
afterAll(async () => {
  await cloud.stop()
  rmSync(folder, { recursive: true, force: true })
})

/** The data of an account, with a row that the cloud has refused. */
function dataOf(owner: string): LocalDatabase {
  // Each call makes its own in-memory database, so the data of two accounts can stand side by
  // side.
  const database = new LocalDatabase(':memory:')
  database.read((connection) => {
    bindVaultOwner(connection, owner)
    connection
      .prepare(
        `INSERT INTO sync_run_state (owner_user_id, channel, scope_id, last_attempt_at, failure_code)
         VALUES (?, 'metadata', 'account', 1, 'invalid')`,
      )
      .run(owner)
  })
  return database
}
/**
 * An empty list means that the retry has cleared the run state, `['invalid']` that it was left
 * alone.
 */
const failures = (database: LocalDatabase) =>
  database.read((connection) => connection.prepare('SELECT failure_code FROM sync_run_state').pluck().all())

test('whoever is told how much room there is hears when the cloud could not be asked', async () => {
  mounted = dataOf(userId)
  const { cloud: switches } = cloud.backend
  const health = () => askAsPage('syncHealth', { refreshResources: true })
  const { storage, ...fresh } = await health()
  expect(storage).toMatchObject({ usedBytes: expect.any(Number) })
  expect(fresh).not.toHaveProperty('resourceRefreshFailure')

  // A failed request leaves the stored figures in place, so `storage` must equal the first answer,
  // with the failure told beside it.
  switches.isOut = () => true
  onTestFinished(() => void (switches.isOut = () => false))
  expect(await health()).toMatchObject({ storage, resourceRefreshFailure: 'network' })
  // No refresh is asked for here, so this failure is the one remembered from the call before.
  expect(await askAsPage('syncHealth')).toMatchObject({ resourceRefreshFailure: 'network' })
  expect(await askAsPage('syncCleanupRetry', { id: 'a' })).toEqual({ queued: false, failure: 'network' })
  // With the cloud back, the refresh inside the retry clears the remembered failure, and the
  // answer gets as far as the unknown id.
  switches.isOut = () => false
  expect(await askAsPage('syncCleanupRetry', { id: 'a' })).toEqual({ queued: false, failure: 'invalid' })
  expect(await askAsPage('syncHealth')).not.toHaveProperty('resourceRefreshFailure')
})

test('who tries again is not told that all is synced before anything was', async () => {
  mounted = dataOf(userId)
  mounted.read((connection) => {
    patchAppPreferences(connection, { cloudSyncEnabled: true })
    writeSetting(connection, SETTING_KEYS.isSyncPrepared, true)
  })
  // The setting says that the first sync is over, but without a last success on record the state
  // cannot be `checked`.
  expect(await askAsPage('syncRetryNow')).toMatchObject({ failures: [], state: 'working' })
})

test('who tries again on a computer with the data of another account changes nothing there', async () => {
  mounted = dataOf('shen')
  await askAsPage('syncRetryNow')
  expect(failures(mounted)).toEqual(['invalid'])
  expect(await askAsPage('syncCleanupRetry', { id: 'a' })).toEqual({ queued: false, failure: 'permission' })
})

test('who tries again and leaves meanwhile retries nothing for the next account', async () => {
  const [own, next] = [dataOf(userId), dataOf('shen')]
  mounted = own
  cloud.backend.cloud.answerDelay = 300
  // Cleared so that the count of 1 below comes from this retry, which is then known to be waiting
  // for its delayed answer.
  cloud.backend.cloud.calls.clear()
  const retried = askAsPage('syncRetryNow').catch(() => 'withheld')
  await expect.poll(() => cloud.backend.cloud.calls.get('GetResourceUsage')).toBe(1)
  accountRuntime.beginChange('shen')
  accountRuntime.replace('shen')
  mounted = next
  accountRuntime.finishChange()
  expect(await retried).toBe('withheld')
  // The handler took its database before it waited, so its transaction lands on `own` although
  // `mounted` is `next` by then.
  expect(failures(own)).toEqual([])
  expect(failures(next)).toEqual(['invalid'])
})
