/*
 * Checks when an account may sync and that its work stops with its session, against one cloud that
 * all tests here share. The manager under test reads `world` through callbacks, so a test changes
 * that object and then has the manager reevaluate, directly or through `signIn`. The last two
 * tests leave the manager aside and run `SyncedComputer` directly, with a database in memory for
 * each computer.
 */
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { TestCloud } from '../../../backend/test-cloud.ts'
import { createProject } from '../../novel/index.ts'
import { SyncedComputer } from '../synced-computer.ts'
import { CloudSyncSessionManager, type SyncRejection } from './manager.ts'

let cloud: TestCloud
beforeAll(async () => {
  cloud = await TestCloud.start()
})
afterAll(() => cloud.stop())

/** Who is signed in, what they have chosen, and whose data this is. */
const world = { userId: null as string | null, isOn: true, owner: null as string | null }
let manager: CloudSyncSessionManager
let signIn: (userId: string | null) => Promise<void>

beforeEach(() => {
  // Changed in place, because the callbacks below read this same object whenever they are called.
  Object.assign(world, { userId: null, isOn: true, owner: null })
  let tell = (_userId: string | null) => {}
  manager = new CloudSyncSessionManager({
    getCurrentUserId: () => world.userId,
    onAuthStateChanged: (listener) => {
      tell = listener
      return () => {}
    },
    isCloudSyncEnabled: () => world.isOn,
    // The first to ask becomes the owner: with null, 'lin' is stored and gets true; with 'shen'
    // there already, 'lin' gets false and 'shen' stays.
    claimVault: async (userId) => (world.owner ??= userId) === userId,
    openSession: (userId) => {
      const { accessToken, backend } = cloud
      return new SyncedComputer({ userId, accessToken, backend }).session
    },
  })
  signIn = async (userId) => {
    // Must come before the listener is told, or whoever asks for the current user then would get
    // the previous one.
    world.userId = userId
    tell(userId)
    await manager.reevaluate()
  }
  onTestFinished(() => manager.dispose())
})

test.each<[string, Partial<typeof world>, SyncRejection | undefined, string | null]>([
  ['nobody is signed in', { userId: null }, 'not-logged-in', null],
  ['the author has not switched it on', { userId: 'lin', isOn: false }, 'not-opted-in', null],
  ['the data is another author’s', { userId: 'lin', owner: 'shen' }, 'vault-mismatch', 'shen'],
  ['all is well', { userId: 'lin' }, undefined, 'lin'],
])('sync works only when it may: %s', async (_, given, rejection, owner) => {
  Object.assign(world, given)
  await manager.reevaluate()
  expect(manager.getLastRejectionReason()).toBe(rejection)
  expect(manager.getCurrentSession()?.userId).toBe(rejection ? undefined : 'lin')
  // Whoever may not sync claims nothing either.
  expect(world.owner).toBe(owner)
})

test('a cycle runs as soon as there is a session, one at a time, and ends with it', async () => {
  vi.useFakeTimers()
  // Later tests wait for real delays, so the real clock comes back even when an expectation here
  // fails.
  onTestFinished(() => void vi.useRealTimers())
  const runs: string[] = []
  // Holds the resolver of the latest run, which stays under way until the test calls this.
  let end = () => {}
  const stop = manager.driveSessionCycle({
    intervalMs: 1000,
    mutexKey: 'one',
    run: ({ userId }) => {
      runs.push(userId)
      return new Promise<void>((resolve) => (end = resolve))
    },
    // True after the first run (1 < 2), false after the second.
    shouldContinue: () => runs.length < 2,
  })
  expect(runs).toEqual([])
  await signIn('lin')
  // Three intervals pass while the first run is still open, and no second one may start beside it.
  await vi.advanceTimersByTimeAsync(3000)
  expect(runs).toEqual(['lin'])
  end()
  await vi.advanceTimersByTimeAsync(300)
  expect(runs).toEqual(['lin', 'lin'])
  // Taken before signing out, as the manager gives no session afterwards.
  const session = manager.getCurrentSession()!
  await signIn(null)
  expect(session.isCurrent()).toBe(false)
  end()
  await vi.advanceTimersByTimeAsync(3000)
  expect(runs).toHaveLength(2)
  stop()
})

test('an answer that comes after its account has left is written nowhere', async () => {
  const [desk, train] = [new SyncedComputer(cloud), new SyncedComputer(cloud)]
  await desk.do((db) => createProject(db, { title: 'Tides', language: 'en-US' }))
  await desk.syncRows()
  // Leaves time between a call and its answer in which the session can be revoked.
  cloud.backend.cloud.answerDelay = 300
  onTestFinished(() => void (cloud.backend.cloud.answerDelay = 0))
  // Set up before the session is revoked, so that the rejection finds a handler.
  const syncing = expect(train.syncRows()).rejects.toThrow('has ended')
  await expect.poll(() => cloud.backend.cloud.calls.get('InspectMetadataReplica')).toBeGreaterThan(1)
  train.session.revoke()
  await syncing
  const written = ['projects', 'sync_remote_inbox', 'account_sync_state', 'sync_run_state']
  for (const table of written) expect(train.all(`SELECT 1 FROM ${table}`)).toEqual([])
})

test('a session that cannot be renewed while the line is broken is no refusal, and is tried again', async () => {
  const { userId, backend } = cloud
  // The token is replaced, and `refresh` of a `SyncedComputer` answers false, so no new one can be
  // had.
  const desk = new SyncedComputer({ userId, backend, accessToken: 'ended' })
  await expect(desk.syncRows()).rejects.toThrow()
  expect(
    desk.all('SELECT failure_code AS failure, retry_at IS NOT NULL AS isRetried FROM sync_run_state'),
  ).toEqual([{ failure: 'network', isRetried: 1 }])
})
