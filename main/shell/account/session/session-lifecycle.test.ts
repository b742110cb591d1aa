/*
 * Drives the session lifecycle over a real token file in a temporary folder, with a reversible
 * encoding in place of encryption. Each `start()` acts as a process of its own, with separate
 * memory over the same file. Refreshes stay pending until a test settles them, which lets it
 * interleave them with sign-ins and sign-outs at will. The tests then compare three things: the
 * user in memory, the user on disk and the events told.
 */
import { chmodSync, chownSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { SessionLifecycle } from './session-lifecycle.ts'
import { type AuthSession, fromStoredTokens, toStoredTokens } from './session.ts'
import { TokenFile } from './token-file.ts'

/** Reversible, and as strict about foreign bytes as the real one. */
const secrets = {
  encrypt: (text: string) => Buffer.from(`sealed:${Buffer.from(text).toString('base64')}`),
  decrypt: (bytes: Uint8Array) => {
    // Base64 has no colon, so the split yields the mark and the whole text.
    const [mark, text] = Buffer.from(bytes).toString().split(':')
    if (mark !== 'sealed' || !text) throw new Error('Not encrypted here')
    return Buffer.from(text, 'base64').toString()
  },
}

/**
 * `round` tells the tokens of successive refreshes apart: round 2 for lin gives `access-lin-2`.
 */
const session = (userId: string, round = 1): AuthSession =>
  fromStoredTokens({
    accessToken: `access-${userId}-${round}`,
    refreshToken: `refresh-${userId}-${round}`,
    expiresAt: 1_900_000_000,
    userId,
    userEmail: '',
    userDisplayName: userId,
    userAvatarUrl: '',
  })

class Refused extends Error {}

let folder: string
let path: string
/**
 * The callbacks in `start` read this variable at call time, so assigning another TokenFile changes
 * the storage under a lifecycle that is already running.
 */
let file: TokenFile

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'token-file-'))
  path = join(folder, 'auth.encrypted')
  file = new TokenFile(path, secrets)
})
afterEach(() => rmSync(folder, { recursive: true }))

/** A process over the same token file; its backend answers a refresh when the test says so. */
function start() {
  // Holds the refreshes in the order they were asked for; a test settles one by its index.
  const refreshes: { token: string; answer: (session: AuthSession) => void; fail: (error: Error) => void }[] =
    []
  const events: string[] = []
  const lifecycle = new SessionLifecycle({
    loadTokens: () => file.load(),
    storeTokens: (tokens) => file.store(tokens),
    deleteTokens: () => file.delete(),
    refreshSession: (token) => new Promise((answer, fail) => refreshes.push({ token, answer, fail })),
    isRefreshRejected: (error) => error instanceof Refused,
  })
  lifecycle.subscribe((event) => {
    const about =
      event.kind === 'evicted' ? event.reason : event.kind === 'auth_state_changed' ? event.userId : ''
    events.push(`${event.kind} ${about}`.trim())
  })
  return { lifecycle, refreshes, events, user: () => lifecycle.getSnapshot().user?.id }
}

/**
 * Reads the disk past the lifecycle's memory. Answers the user's id, or the kind of result, such
 * as `absent`, when no session could be read.
 */
const storedUser = async () => {
  const result = await file.load()
  return result.kind === 'ok' ? result.tokens.userId : result.kind
}

test('a sign-in survives a restart, and a sign-out does too', async () => {
  const first = start()
  await first.lifecycle.establishSession(session('lin'))
  expect(first.events).toEqual(['authenticated', 'auth_state_changed lin'])
  expect(readFileSync(path, 'utf8')).not.toContain('access-lin')
  // The mask keeps the bits of group and others, so 0 means that nobody but the owner has rights.
  expect(statSync(path).mode & 0o077).toBe(0)

  const second = start()
  expect(await second.lifecycle.ensureLoaded()).toBe(true)
  expect(second.lifecycle.getSnapshot()).toEqual(first.lifecycle.getSnapshot())
  expect(second.events).toEqual(['authenticated', 'auth_state_changed lin'])

  await second.lifecycle.logout()
  // The first two events came from loading the stored session.
  expect(second.events.slice(2)).toEqual(['evicted logout', 'auth_state_changed null'])
  expect(await start().lifecycle.ensureLoaded()).toBe(false)
})

describe('what arrives late', () => {
  test('a refresh answered after signing out vanishes from memory and disk', async () => {
    const { lifecycle, refreshes, user } = start()
    await lifecycle.establishSession(session('lin'))
    const refreshed = lifecycle.refreshSession()
    // Signing out moves the generation on before the answer comes, so the answer is dropped
    // although it holds valid tokens.
    const signedOut = lifecycle.logout()
    refreshes[0]!.answer(session('lin', 2))
    expect(await refreshed).toBe(false)
    await signedOut
    await lifecycle.whenQueueIdle()
    expect([user(), await storedUser()]).toEqual([undefined, 'absent'])
  })

  test('a refresh refused after another author signed in signs nobody out', async () => {
    const { lifecycle, refreshes, user } = start()
    await lifecycle.establishSession(session('lin'))
    const old = lifecycle.refreshSession()
    await lifecycle.establishSession(session('su'))
    // The new author's refresh does not wait for an answer that is thrown away.
    const own = lifecycle.refreshSession()
    // This refusal belongs to lin's generation. Without that check it would evict su, who is
    // signed in by now.
    refreshes[0]!.fail(new Refused())
    refreshes[1]!.answer(session('su', 2))
    expect([await old, await own]).toEqual([false, true])
    expect([user(), await storedUser()]).toEqual(['su', 'su'])
  })

  test('a stored sign-in read during a new one is dropped', async () => {
    await file.store(toStoredTokens(session('lin')))
    const { lifecycle, events, user } = start()
    // The read is queued under the old generation, and the sign-in overtakes it. The load then
    // drops lin's tokens and answers true because su is in memory, hence no event about lin.
    const loaded = lifecycle.ensureLoaded()
    const established = lifecycle.establishSession(session('su'))
    expect(await loaded).toBe(true)
    await established
    expect([user(), await storedUser()]).toEqual(['su', 'su'])
    expect(events).toEqual(['authenticated', 'auth_state_changed su'])
  })

  test('of several sign-ins and sign-outs in a row the last one is on disk', async () => {
    const { lifecycle } = start()
    // All three calls are made before the first file operation gets its turn. By then the
    // generation is 3, so the store of 1 and the deletion of 2 are skipped and only su is written.
    void lifecycle.establishSession(session('lin'))
    void lifecycle.logout()
    void lifecycle.establishSession(session('su'))
    await lifecycle.whenQueueIdle()
    expect(await storedUser()).toBe('su')
    void lifecycle.establishSession(session('lin'))
    void lifecycle.logout()
    await lifecycle.whenQueueIdle()
    expect(await storedUser()).toBe('absent')
  })
})

test('callers at the same time share one refresh; only a refusal signs out', async () => {
  const { lifecycle, refreshes, events, user } = start()
  await lifecycle.establishSession(session('lin'))
  const both = Promise.all([lifecycle.refreshSession(), lifecycle.refreshSession()])
  refreshes[0]!.answer(session('lin', 2))
  expect(await both).toEqual([true, true])
  // Still the two events of the sign-in: new tokens for the same user are not announced.
  expect(events).toHaveLength(2)

  const offline = lifecycle.refreshSession()
  refreshes[1]!.fail(new Error('unreachable'))
  expect([await offline, user()]).toEqual([false, 'lin'])

  const refused = lifecycle.refreshSession()
  refreshes[2]!.fail(new Refused())
  expect([await refused, user(), await storedUser()]).toEqual([false, undefined, 'absent'])
  // Four calls made three requests, since the first two shared one. The last repeats
  // `refresh-lin-2` because the unreachable backend left that token in place.
  expect(refreshes.map(({ token }) => token)).toEqual(['refresh-lin-1', 'refresh-lin-2', 'refresh-lin-2'])
})

test('a renewal that does not say whose it is signs nobody out', async () => {
  const { lifecycle, refreshes, events, user } = start()
  await lifecycle.establishSession(session('lin'))
  const refreshed = lifecycle.refreshSession()
  refreshes[0]!.answer(session('', 2))
  expect([await refreshed, user(), await storedUser()]).toEqual([true, 'lin', 'lin'])
  // The empty id leaves two hyphens, which proves that the new tokens were taken while the user
  // stayed lin.
  expect(lifecycle.getSnapshot().accessToken).toBe('access--2')
  expect(events).toHaveLength(2)
})

test.each([
  ['not encrypted here', 'plain text', 'corrupt'],
  ['without an access token', { ...toStoredTokens(session('lin')), accessToken: '' }, 'corrupt'],
  ['emptied', '', 'absent'],
])('a token file %s signs nobody in', async (_, content, kind) => {
  // Strings go to disk as they are; an object is sealed first, so it decrypts well and fails only
  // on its content.
  writeFileSync(path, typeof content === 'string' ? content : secrets.encrypt(JSON.stringify(content)))
  expect((await file.load()).kind).toBe(kind)
  const { lifecycle, events } = start()
  expect(await lifecycle.ensureLoaded()).toBe(false)
  // A corrupt file has been deleted by now, since the load awaits the eviction; an emptied one
  // counted as absent from the start.
  expect(await storedUser()).toBe('absent')
  expect(events).toEqual(kind === 'corrupt' ? ['evicted corrupt'] : [])
})

describe('while the key store is locked', () => {
  const locked = () => {
    throw new Error('locked')
  }

  test('the stored sign-in is left alone', async () => {
    await start().lifecycle.establishSession(session('lin'))
    file = new TokenFile(path, { encrypt: locked, decrypt: locked })
    expect(await start().lifecycle.ensureLoaded()).toBe(false)
    file = new TokenFile(path, secrets)
    // Succeeds only if the load under the locked store neither deleted nor emptied the file.
    expect(await start().lifecycle.ensureLoaded()).toBe(true)
  })

  test('a new sign-in that cannot be stored does not leave the former one behind', async () => {
    const { lifecycle, user } = start()
    await lifecycle.establishSession(session('lin'))
    file = new TokenFile(path, { encrypt: locked, decrypt: locked })
    // Encryption fails, so the store falls back to deleting lin's file. Su stays signed in for
    // this process only, and the next start finds nobody.
    await lifecycle.establishSession(session('su'))
    file = new TokenFile(path, secrets)
    expect([user(), await storedUser()]).toEqual(['su', 'absent'])
  })
})

test.skipIf(process.platform === 'win32')('a token file that cannot be deleted is emptied', async () => {
  await start().lifecycle.establishSession(session('lin'))
  const { lifecycle } = start()
  // Loads while the folder still has its usual rights, so that only the deletion meets the
  // restriction.
  await lifecycle.ensureLoaded()
  await withoutRightsOver(folder, path, () => lifecycle.logout())
  expect(statSync(path).size).toBe(0)
  expect(await start().lifecycle.ensureLoaded()).toBe(false)
})

test('what was never stored counts as deleted', async () => {
  file = new TokenFile(join(folder, 'not there yet', 'auth.encrypted'), secrets)
  await expect(file.delete()).resolves.toBeUndefined()
})

test('a file that kept its session after all is not believed', async () => {
  const { lifecycle } = start()
  await lifecycle.establishSession(session('lin'))
  const kept = readFileSync(path)
  // A folder in its place can be neither emptied nor removed as a file.
  file = new TokenFile(folder, secrets)
  // The deletion fails on the folder and stays owed. The real path is put back only after that,
  // with lin's session still in it.
  const signedOut = lifecycle.logout().then(() => {
    file = new TokenFile(path, secrets)
  })
  const askedMeanwhile = lifecycle.ensureLoaded()
  await signedOut
  expect(readFileSync(path)).toEqual(kept)
  // A load that finds a deletion owed does not read the file. It tries the deletion again, this
  // time on the real path, and answers false.
  expect([await askedMeanwhile, await lifecycle.ensureLoaded()]).toEqual([false, false])
  expect(await storedUser()).toBe('absent')
})

// The third revocation never settles, so the 50 ms deadline answers for it. The fourth succeeds
// but signs out on the way, and the changed generation makes the outcome unconfirmed.
test.each<[string, (lifecycle: SessionLifecycle) => Promise<unknown>]>([
  ['confirmed', async () => {}],
  ['unconfirmed', () => Promise.reject(new Error('unreachable'))],
  ['unconfirmed', () => new Promise(() => {})],
  ['unconfirmed', (lifecycle) => lifecycle.logout()],
])('before a reset the revocation is %s', async (outcome, revoke) => {
  const { lifecycle } = start()
  const ask = () => lifecycle.revokeCurrentSessionForReset({ timeoutMs: 50, revoke: () => revoke(lifecycle) })
  expect(await ask()).toBe('not_authenticated')
  await lifecycle.establishSession(session('lin'))
  expect(await ask()).toBe(outcome)
})

/** Runs the task as somebody who may write the file but not remove it; root may do anything, so it steps down. */
async function withoutRightsOver(holder: string, target: string, task: () => Promise<void>): Promise<void> {
  const NOBODY = 65534
  const isRoot = process.getuid?.() === 0
  // Must come before stepping down, as the new user could neither take over the file nor write to
  // it otherwise.
  if (isRoot) chownSync(target, NOBODY, NOBODY)
  // Removing a file needs the right to write in its folder, whereas emptying it needs only the
  // right to write the file. 0o555 takes away the first and still lets everybody reach the file.
  chmodSync(holder, 0o555)
  if (isRoot) process.seteuid?.(NOBODY)
  try {
    await task()
  } finally {
    // Root comes back first, because the user stepped down to does not own the folder and could
    // not change its mode. Without the restored mode the cleanup after the test could not remove
    // the file.
    if (isRoot) process.seteuid?.(0)
    chmodSync(holder, 0o700)
  }
}
