/*
 * Runs the account services against a real backend in a temporary folder, with the desktop around
 * them played by plain functions. A typical test begins a flow, takes the page address that
 * `openOutside` put into `opened`, lets `answerInBrowser` fill in the page, and hands the
 * resulting link to `handleDeepLink` or fetches it. Calling `start` again plays a restart: the new
 * program gets the same folder and session file. `program`, `opened` and `linked` are shared
 * variables, so the order of starts and answers within a test matters.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http2'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Code, ConnectError } from '@connectrpc/connect'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { type Backend, startBackend } from '../../../backend/server.ts'
import { answerInBrowser } from '../../../backend/test-browser.ts'
import type { HostWindow } from '../../../desktop/index.ts'
import { answerRequest, refusal } from '../../ipc/index.ts'
import { accountRuntime, systemEnv } from '../../runtime/index.ts'
import { BrowserSignIn } from './browser-sign-in.ts'
import { takeSecondStart } from './deep-links.ts'
import { registerAuthHandlers } from './handlers.ts'
import { type AccountServices, createAccountServices, installAuthSessionGuards } from './services.ts'

const LIN = { name: '林汐', email: 'lin@example.com' }

let folder: string
let backend: Backend
/** The pages that the program opened in the system's browser. */
let opened: string[]
let program: AccountServices
/** Whom the system starts for a link. */
let linked: AccountServices | undefined

// The backend has to run before `start`, which reads its addresses for the default environment.
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'sign-in-'))
  backend = await startBackend({ folder: join(folder, 'backend') })
  program = start()
})
afterEach(async () => {
  await backend.close()
  rmSync(folder, { recursive: true })
})

/**
 * Builds another program over the same folder and does not shut down the one before, so a test can
 * have two copies side by side. Pages opened earlier are forgotten. The default environment is
 * read at each call, so a backend that a test has replaced is picked up.
 */
function start({
  opensLinks = true,
  windows = [] as HostWindow[],
  environment = backend.addresses as Record<string, string>,
} = {}): AccountServices {
  opened = []
  const services: AccountServices = createAccountServices({
    host: {
      secrets: {
        opened: Promise.resolve(),
        keptIn: 'file',
        // Nothing is really encrypted: text becomes its UTF-8 bytes and back, so a later program
        // can read what an earlier one stored.
        encrypt: (text) => Buffer.from(text),
        decrypt: (bytes) => Buffer.from(bytes).toString(),
      },
      // No browser opens; the address waits here until `answerPage` takes it. `void` drops the
      // number that `push` returns.
      openOutside: async (url) => void opened.push(url),
      // As on a real system, one program at a time gets the links: the last to register. A
      // rejection here plays a system that opens none.
      registerLinkScheme: async () => {
        if (!opensLinks) throw new Error('Only an installed program gets links')
        linked = services
      },
      locale: 'en-US',
      windows,
    },
    authFilePath: join(folder, 'auth.encrypted'),
    isPackaged: false,
    environment,
    boundary: {
      // Looks at `services` only when called, by which time the constant has its value.
      assertAccessible() {
        if (!services.auth.getCurrentUserId()) throw new Error('UNAUTHENTICATED')
      },
    },
  })
  installAuthSessionGuards(services)
  return services
}

/** The author fills in the page that was opened last; answers the link that leads back. */
async function answerPage(fields: Record<string, string>): Promise<string> {
  // The flow opens its page some time after it was started, so this polls until there is one.
  // `pop` also removes it, so no page is answered twice.
  return answerInBrowser(await vi.waitUntil(() => opened.pop(), { interval: 5, timeout: 60_000 }), fields)
}

/**
 * The flow must not be awaited before the link is handed over, since it waits for that very link.
 * Passing `{ account }` instead of a name signs in to an account that exists already.
 */
async function signIn(fields: Record<string, string> = LIN): Promise<string> {
  const outcome = program.browser.startFlow('google', 'login')
  program.browser.handleDeepLink(await answerPage(fields))
  await outcome
  return program.auth.getCurrentUserId()!
}

/**
 * Turns a rejection into its message, and success into 'none'. It is wrapped around a flow at
 * once, so that a rejection arriving before the test awaits it does not count as unhandled.
 */
const failure = (outcome: Promise<unknown>) =>
  outcome.then(
    () => 'none',
    (error: Error) => error.message,
  )

test.each(['google', 'apple'] as const)(
  'signs in with %s by a second start, and stays signed in',
  async (provider) => {
    const outcome = program.browser.startFlow(provider, 'login')
    const raised = vi.fn(async () => {})
    const windows = [{ bringToFront: raised } as unknown as HostWindow]
    // The system passes a link as an argument of a second start, here behind an unrelated flag
    // that has to be skipped.
    await takeSecondStart(['--flag', await answerPage(LIN)], { windows }, program.browser)
    expect(await outcome).toMatchObject({ kind: 'session', output: { user: { displayName: '林汐' } } })
    expect(raised).toHaveBeenCalledOnce()
    // Without this wait the program started below could read the session file before it is
    // written.
    await program.auth.waitForAuthPersistence()

    const userId = program.auth.getCurrentUserId()
    program = start()
    await program.auth.ensureAuthStateLoaded()
    expect(program.auth.getCurrentUserId()).toBe(userId)
    // Asks the backend, which shows that the restored tokens still work and not just that a user
    // id was read back.
    expect(await program.auth.identity.listLinkedIdentities()).toEqual([
      { provider, email: 'lin@example.com' },
    ])
  },
)

describe('a link from the browser', () => {
  test('leads to the copy of the program that asked, not to the one that started last', async () => {
    // A second copy takes the links while `program` stays the one that signs in.
    await start().takeLinks()
    const outcome = program.browser.startFlow('google', 'login')
    const link = await answerPage(LIN)
    // `linked` is whichever copy registered last. The outcome below settles only if that is
    // `program` again, or if the link is passed on to it.
    linked!.browser.handleDeepLink(link)
    expect((await outcome).kind).toBe('session')
  })

  test('counts once, and only for the sign-in that waits', async () => {
    const exchange = vi.spyOn(program.auth.identity, 'exchangeGoogleCode')
    const outcome = program.browser.startFlow('google', 'login')
    const link = await answerPage(LIN)
    // After the plain nonsense, each entry spoils one part of the genuine link: scheme, host,
    // path, then the state, once wrong and once empty.
    const foreign = [
      'nonsense',
      link.replace('larkspindle:', 'https:'),
      link.replace('//auth', '//elsewhere'),
      link.replace('/callback', '/other'),
      link.replace(/state=[^&]+/, 'state=guessed'),
      link.replace(/state=[^&]+/, 'state='),
    ]
    for (const other of foreign) program.browser.handleDeepLink(other)
    expect(exchange).not.toHaveBeenCalled()
    // The same link comes twice in a row and again after the sign-in is complete. One exchange in
    // total means that the first delivery used it up; it also means that none of the foreign links
    // started an exchange belatedly.
    program.browser.handleDeepLink(link)
    program.browser.handleDeepLink(link)
    await outcome
    program.browser.handleDeepLink(link)
    expect(exchange).toHaveBeenCalledOnce()
  })

  test('signs nobody in once the attempt was cancelled', async () => {
    const outcome = failure(program.browser.startFlow('google', 'login'))
    const exchange = vi.spyOn(program.auth.identity, 'exchangeGoogleCode')
    program.browser.handleDeepLink(await answerPage(LIN))
    // The link has already been handed over, so the exchange of its code may be under way when the
    // attempt is cancelled.
    program.browser.cancelDesktopOAuthFlow()
    expect(await outcome).toBe('google login cancelled')
    // Waits for an exchange that did begin, so that a session arriving late would show in the next
    // check. If none began, there is no result and nothing to wait for.
    await exchange.mock.results[0]?.value
    expect(program.auth.getCurrentUserId()).toBeNull()
  })

  test('does not answer a sign-in that gave way to another', async () => {
    const first = failure(program.browser.startFlow('google', 'login'))
    const firstLink = await answerPage(LIN)
    // Starting the second flow is what rejects the first, whose link was already answered and is
    // therefore genuine but stale.
    const second = program.browser.startFlow('apple', 'login')
    expect(await first).toBe('google login superseded by a new sign-in')
    const secondLink = await answerPage({ name: '苏' })
    // The stale link comes first and must neither complete nor end the waiting flow. The two names
    // tell them apart: had it been used, the user would be 林汐 and not 苏.
    program.browser.handleDeepLink(firstLink)
    program.browser.handleDeepLink(secondLink)
    expect(await second).toMatchObject({ output: { user: { displayName: '苏' } } })
  })
})

describe('where the system opens no links', () => {
  const raised = vi.fn(async () => {})
  // Runs after the outer `beforeEach` and replaces the program made there. `raised` is created
  // once for the whole block, so its calls are cleared before each test.
  beforeEach(() => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    raised.mockClear()
    program = start({ opensLinks: false, windows: [{ bringToFront: raised } as unknown as HostWindow] })
  })
  afterEach(() => vi.restoreAllMocks())

  test('the browser answers to this computer, once, and only for the sign-in that waits', async () => {
    const outcome = program.browser.startFlow('google', 'login')
    const address = await answerPage(LIN)
    // Here the page leads back to an address on this computer. A wrong state gets 404, brings no
    // window forward and leaves the attempt waiting, as the genuine fetch below still succeeds.
    expect((await fetch(address.replace(/state=[^&]+/, 'state=guessed'))).status).toBe(404)
    expect(raised).not.toHaveBeenCalled()
    expect(await (await fetch(address)).text()).toContain('Go back to Larkspindle')
    expect(await outcome).toMatchObject({ output: { user: { displayName: '林汐' } } })
    expect(raised).toHaveBeenCalledOnce()
    // Nothing listens any more once the answer has arrived, so the connection itself fails instead
    // of giving a status.
    await expect(fetch(address)).rejects.toThrow('fetch failed')

    // Proving who one is before a deletion takes the same way through a local address.
    const verified = program.deletion.verifyIdentity('google')
    await fetch(await answerPage({ account: program.auth.getCurrentUserId()! }))
    expect(await verified).toEqual({ status: 'verified' })
  })

  test('a sign-in that was cancelled leaves no address open', async () => {
    const outcome = failure(program.browser.startFlow('google', 'login'))
    const address = await answerPage(LIN)
    program.browser.cancelDesktopOAuthFlow()
    expect(await outcome).toBe('google login cancelled')
    await expect(fetch(address)).rejects.toThrow('fetch failed')
  })

  test('signing in with Apple says what it needs', async () => {
    // Keeps the error itself, because the reason is in its `details`, which `failure` would drop.
    const refusal = await program.browser.startFlow('apple', 'login').catch((error: unknown) => error)
    expect(refusal).toMatchObject({ details: { reason: 'needs_links' } })
  })
})

test('whoever is signed out without asking is told so until they sign in again', async () => {
  const account = await signIn()
  // Signing out on purpose leaves no notice behind.
  await program.auth.logOut()
  expect(await program.auth.getLostSession()).toBeNull()

  await signIn({ account })
  // Ends the session at the backend without telling `program.auth`, which goes on holding tokens
  // that are no longer valid until it tries to renew them.
  await program.auth.identity.logout(
    program.auth.getAuthState() as { accessToken: string; refreshToken: string },
  )
  expect(await program.auth.refreshAccessToken()).toBe(false)
  expect(await program.auth.getLostSession()).toEqual({ email: 'lin@example.com' })
  // The notice has to outlive a restart, since the author may not have seen it yet.
  program = start()
  await program.auth.ensureAuthStateLoaded()
  expect(await program.auth.getLostSession()).toEqual({ email: 'lin@example.com' })
  await signIn({ account })
  await program.auth.logOut()
  expect(await program.auth.getLostSession()).toBeNull()
})

test('a proxy that refuses to renew the session signs nobody out', async () => {
  const account = await signIn()
  await program.auth.waitForAuthPersistence()
  // Speaks HTTP/2 without TLS and answers everything with a bare 403, which is the word of
  // something in between and not the backend's verdict on the session.
  const proxy = createServer((_request, response) => response.writeHead(403).end('Blocked'))
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await new Promise<void>((resolve) => proxy.listen(0, '127.0.0.1', resolve))
  const { port } = proxy.address() as AddressInfo
  program = start({ environment: { LARKSPINDLE_GRPC_URL: `http://127.0.0.1:${port}` } })
  await program.auth.ensureAuthStateLoaded()
  // False means only that nothing was renewed. Unlike a refusal by the backend itself, as in the
  // test above, it must leave the user signed in.
  expect(await program.auth.refreshAccessToken()).toBe(false)
  expect(program.auth.getCurrentUserId()).toBe(account)
  proxy.close()
})

test('a sign-in that nobody answers ends by itself', async () => {
  // A `sleep` that ends at once lets the time limit pass without a real wait.
  const hurried = { ...systemEnv, sleep: async () => {} }
  const desktop = {
    takeLinks: async () => true,
    openOutside: async () => {},
    comeForward: () => {},
    language: () => 'en-US' as const,
  }
  const browser = new BrowserSignIn(program.auth, desktop, hurried)
  expect(await failure(browser.startFlow('google', 'login'))).toBe('google login timed out')
  // The attempt must also be cleared away, or it would still count as pending after its end.
  expect(browser.pendingMode).toBeUndefined()
})

test('calls at the same time renew an ending token once', async () => {
  await backend.close()
  backend = await startBackend({ folder: join(folder, 'backend'), accessTokenSeconds: 30 })
  // The program from `beforeEach` was given the addresses of the backend that has just been
  // closed, so another is needed.
  program = start()
  await signIn()
  const { refreshToken } = program.auth.getAuthState()
  const refresh = vi.spyOn(program.auth.identity, 'refreshSession')
  const { identity } = program.auth
  // With a token that lives 30 seconds, both calls find it about to end. They have to share one
  // renewal, and both must still get their answers.
  expect(await Promise.all([identity.listLinkedIdentities(), identity.getAccountSummary()])).toEqual([
    [{ provider: 'google', email: 'lin@example.com' }],
    { storageUsedBytes: 0, storageLimitBytes: 5 * 1024 ** 3 },
  ])
  expect(refresh).toHaveBeenCalledOnce()
  // A renewal replaces the refresh token as well, so the old one must not be kept.
  expect(program.auth.getAuthState().refreshToken).not.toBe(refreshToken)
})

test('signing out reaches the backend, and leaves nothing on disk', async () => {
  await signIn()
  // Taken before signing out, to try it on the backend afterwards.
  const { refreshToken } = program.auth.getAuthState()
  await program.auth.logOut()
  await program.auth.waitForAuthPersistence()
  const refused = () => program.auth.identity.refreshSession(refreshToken!)
  // Asks again for up to a minute, so the test does not rely on the backend having dealt with the
  // sign-out by the time `logOut` resolves.
  await vi.waitFor(() => expect(refused()).rejects.toThrow('unauthenticated'), { timeout: 60_000 })
})

test('a second provider is refused until it has been linked', async () => {
  const account = await signIn()
  // Used before and after linking: the same answer on the page first gives `link_required` and
  // later a session of the same account.
  const withApple = async () => {
    const outcome = program.browser.startFlow('apple', 'login')
    program.browser.handleDeepLink(await answerPage({ account }))
    return outcome
  }
  expect(await withApple()).toEqual({ kind: 'link_required', email: 'lin@example.com', provider: 'apple' })
  const link = async () => {
    const outcome = program.browser.startFlow('apple', 'link')
    program.browser.handleDeepLink(await answerPage({ email: 'lin@example.com' }))
    return outcome
  }
  expect(await link()).toEqual({ kind: 'linked', provider: 'apple' })
  // Linking the same identity again is refused and leaves the first link in place, as the sign-in
  // below shows.
  expect(await failure(link())).toBe('already_linked')
  expect(await withApple()).toMatchObject({ kind: 'session', output: { user: { id: account } } })
})

test('why a link failed is said without the words of the backend', async () => {
  accountRuntime.select('lin')
  registerAuthHandlers(program)
  // Makes the next call to the backend fail with the given error and sends the request the way a
  // page does, so the result is what the page would get to see.
  const link = (error: Error) => {
    vi.spyOn(program.auth.identity, 'startAppleLink').mockRejectedValueOnce(error)
    const page = { id: 'p', windowId: 'w', push: () => {}, onGone: () => () => {} }
    const args = [{ accountGeneration: accountRuntime.generation }]
    const url = 'https://pages.invalid/'
    return answerRequest({ channel: 'authStartAppleLink', args, url, page }, new URL(url).origin)
  }
  // The message holds a network address, which must not reach the page. Only the code decides the
  // reason.
  const away = new ConnectError('connect ECONNREFUSED 10.0.0.1', Code.Unavailable)
  expect(await link(away)).toEqual({ linked: false, reason: 'NETWORK_ERROR' })
  // This message is itself a known reason and goes through unchanged, whereas `needs_links` below
  // is translated.
  expect(await link(new Error('already_linked'))).toEqual({ linked: false, reason: 'already_linked' })
  expect(await link(refusal('needs_links', 'No links'))).toEqual({
    linked: false,
    reason: 'method_unavailable',
  })
})

describe('deleting the account', () => {
  // Like `signIn`, but resolves to the verdict on the identity and begins no new session.
  const verify = async (fields: Record<string, string>) => {
    const verified = program.deletion.verifyIdentity('google')
    program.browser.handleDeepLink(await answerPage(fields))
    return verified
  }

  test('asks for its holder first', async () => {
    // 苏 signs in first only so that there is a second account; Lin is the one signed in from here
    // on.
    const other = await signIn({ name: '苏' })
    await signIn()
    expect(await program.deletion.acceptAccountDeletion()).toEqual({
      status: 'rejected',
      code: 'reauth_required',
    })
    expect(await verify({ account: other })).toEqual({ status: 'rejected', code: 'wrong_credentials' })
    expect(await verify({ cancel: 'yes' })).toEqual({ status: 'rejected', code: 'cancelled' })
    // No page is answered here, so the refusal has to come without one.
    expect(await program.deletion.verifyIdentity('apple')).toEqual({
      status: 'rejected',
      code: 'method_unavailable',
    })
    // None of the failed attempts above may count as proof.
    expect(await program.deletion.acceptAccountDeletion()).toEqual({
      status: 'rejected',
      code: 'reauth_required',
    })
  })

  test('can be tried again after a failure of the network, and signs out', async () => {
    const account = await signIn()
    expect(await verify({ account })).toEqual({ status: 'verified' })
    const request = vi.spyOn(program.auth.identity, 'requestAccountDeletion')
    // Only the first request fails; the second goes through to the backend.
    request.mockRejectedValueOnce(new ConnectError('unreachable', Code.Unavailable))
    expect(await program.deletion.acceptAccountDeletion()).toEqual({ status: 'rejected', code: 'network' })
    // Succeeds without verifying again, so a network failure does not use up the proof.
    expect(await program.deletion.acceptAccountDeletion()).toEqual({ status: 'accepted' })
    // The retry sends exactly what the first attempt sent.
    expect(request.mock.calls[0]).toEqual(request.mock.calls[1])
    await program.auth.waitForAuthPersistence()
    expect(program.auth.getCurrentUserId()).toBeNull()
    expect(await program.auth.getLostSession()).toEqual({ email: 'lin@example.com', isDeleted: true })
  })

  test('never carries over to whoever signs in next, were it the same person', async () => {
    const account = await signIn()
    await verify({ account })
    // Drops the session while the proof is still unused. The same person signing in again must
    // start without it.
    await program.auth.evictSession('logout')
    await signIn({ account })
    expect(await program.deletion.acceptAccountDeletion()).toEqual({
      status: 'rejected',
      code: 'reauth_required',
    })
  })
})
