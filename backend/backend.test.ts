/*
 * Checks the backend from outside: before each test a real one starts on a fresh temporary folder,
 * and the tests talk to it by gRPC and through its sign-in page. Most steps go through `signIn`,
 * which starts a flow, answers it as the browser would and exchanges the code from the deep link
 * for a session. The clock is the variable `now`, so a test moves time by assigning to it. Tests
 * that restart the backend must replace both `backend` and `identity`, because the hooks and
 * helpers read these shared variables.
 */
import { execFile } from 'node:child_process'
import { createHash } from 'node:crypto'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type CallOptions, Code, ConnectError, createClient } from '@connectrpc/connect'
import { createGrpcTransport } from '@connectrpc/connect-node'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { IdentityService, type Session } from '../proto/index.ts'
import { type Backend, startBackend } from './server.ts'
import { accountFolder } from './storage.ts'
import { answerInBrowser, sendForm } from './test-browser.ts'

const VERIFIER = 'a verifier that only this program knows'
/**
 * The same calculation as `codeChallengeOf`: the backend hashes the verifier at the exchange and
 * compares it with this.
 */
const codeChallenge = createHash('sha256').update(VERIFIER).digest('base64url')
const redirectMode = 'custom-scheme'

let folder: string
let backend: Backend
let now: number
let identity: ReturnType<typeof connect>

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'local-backend-'))
  now = Date.UTC(2030, 0, 1)
  // Passed as a function, so that a later change of `now` reaches the running backend.
  backend = await startBackend({ folder, now: () => now })
  identity = connect(backend)
})
afterEach(async () => {
  // The backend closes before its folder goes, since it works on files in there.
  await backend.close()
  rmSync(folder, { recursive: true })
})

/**
 * The base URL keeps its path: on the bare origin the service does not answer, as a test below
 * shows.
 */
const connect = ({ addresses }: Backend) =>
  createClient(IdentityService, createGrpcTransport({ baseUrl: addresses.LARKSPINDLE_GRPC_URL }))

const as = ({ accessToken }: Session): CallOptions => ({
  headers: { authorization: `Bearer ${accessToken}` },
})

/**
 * Turns the outcome of a call into a word to compare: 'answered', or the name of the error code,
 * so that 7 becomes 'PermissionDenied'. An error that is not from Connect becomes 'Unknown' and
 * cannot pass for an expected refusal.
 */
const codeOf = (call: Promise<unknown>) =>
  call.then(
    () => 'answered',
    (error: unknown) => Code[ConnectError.from(error).code],
  )

/** What the deep link brought back, without its state. */
function broughtBack(link: string): Record<string, string> {
  const { state: _, ...rest } = Object.fromEntries(new URL(link).searchParams)
  return rest
}

/**
 * Goes through the whole flow. `fields` either names an existing account by its id or describes a
 * new one. If the link brings an error instead of a code, the exchange rejects with
 * PermissionDenied.
 */
async function signIn(
  fields: Record<string, string>,
  provider: 'google' | 'apple' = 'google',
): Promise<Session> {
  const start = provider === 'google' ? identity.startDesktopGoogleLogin : identity.startDesktopAppleLogin
  const { authUrl, state } = await start({ redirectMode, codeChallenge })
  const { code } = broughtBack(await answerInBrowser(authUrl, fields))
  const { session } = await identity.exchangeDesktopLoginCode({ code, state, codeVerifier: VERIFIER })
  return session!
}

const LIN = { name: '林汐', email: 'lin@example.com' }

describe('signing in', () => {
  test('makes an account, and finds it again after a restart', async () => {
    const first = await signIn(LIN)
    expect(first.user).toMatchObject({ displayName: '林汐', email: 'lin@example.com', status: 'active' })

    await backend.close()
    backend = await startBackend({ folder, now: () => now })
    identity = connect(backend)
    const again = await signIn({ account: first.user!.id })
    expect(again.user).toEqual(first.user)
    // The access token from before the restart must still count, so sessions have to outlive the
    // process.
    expect(await codeOf(identity.listLinkedIdentities({}, as(first)))).toBe('answered')
  })

  // From 0 on, the file's header is destroyed as well. From 4096 on, SQLite's default page size,
  // the header stays readable and the damage has to be found behind it.
  test.each([
    ['from its beginning', 0],
    ['behind its first page', 4096],
  ])('leads to the same account again when the list of accounts is damaged %s', async (_where, from) => {
    const first = await signIn(LIN)
    // Without an email the id comes from the name. The second Zoë finds the first id taken and
    // gets the one derived with ':2'.
    const nameless = [await signIn({ name: 'Zoë' }), await signIn({ name: 'Zoë' })].map(
      ({ user }) => user!.id,
    )
    expect(new Set(nameless).size).toBe(2)
    await backend.close()
    const list = join(folder, 'accounts.sqlite')
    // `fill` overwrites the buffer from `from` to its end and returns it, so the file keeps its
    // length.
    writeFileSync(list, readFileSync(list).fill(0xee, from))
    const said = vi.spyOn(console, 'error').mockImplementation(() => {})
    backend = await startBackend({ folder, now: () => now })
    identity = connect(backend)
    expect(said).toHaveBeenCalledOnce()
    said.mockRestore()
    expect(readdirSync(folder).some((name) => name.startsWith('accounts.damaged-'))).toBe(true)

    const { authUrl } = await identity.startDesktopGoogleLogin({ redirectMode, codeChallenge })
    expect(await (await fetch(authUrl)).text()).toContain('with the same name and email as before')
    // The id depends on the lowercased email alone, so another name and other capitals still lead
    // to the first account.
    const again = await signIn({ name: 'Lin', email: 'Lin@Example.com' })
    expect(again.user!.id).toBe(first.user!.id)
    // An e followed by a combining diaeresis becomes the single letter under NFKC, so the name key
    // is the same. The order matters: the first to return gets the first id, the next one the id
    // with ':2'.
    for (const id of nameless) expect((await signIn({ name: 'zoe\u0308' })).user!.id).toBe(id)
  })

  test('exchanges a code once, for whoever began the flow', async () => {
    // Stops just before the exchange, so that each case below can spoil a flow of its own.
    const begin = async () => {
      const { authUrl, state } = await identity.startDesktopGoogleLogin({ redirectMode, codeChallenge })
      const { code } = broughtBack(await answerInBrowser(authUrl, { name: '苏' }))
      return { code, state, codeVerifier: VERIFIER }
    }
    const exchange = (answer: Awaited<ReturnType<typeof begin>>) =>
      codeOf(identity.exchangeDesktopLoginCode(answer))

    const right = await begin()
    expect(await exchange(right)).toBe('answered')
    expect(await exchange(right)).toBe('PermissionDenied')
    // Each guess replaces one of the three values. A wrong verifier or code uses the flow up, so
    // every round begins a new one.
    for (const guess of [{ codeVerifier: 'guessed' }, { code: 'guessed' }, { state: 'guessed' }]) {
      expect(await exchange({ ...(await begin()), ...guess })).toBe('PermissionDenied')
    }
    const late = await begin()
    // Sixteen minutes take the flow past its end, though its code was never used.
    now += 16 * 60_000
    expect(await exchange(late)).toBe('PermissionDenied')
  })

  test('takes no form from another page, and answers under no other name', async () => {
    const { authUrl } = await identity.startDesktopGoogleLogin({ redirectMode, codeChallenge })
    const token = /name="token" value="([^"]+)"/.exec(await (await fetch(authUrl)).text())![1]!
    // First a form without the page's token, then one with the right token but from a foreign
    // origin: neither condition is enough alone.
    expect((await sendForm(authUrl, { name: 'Mallory' })).status).toBe(403)
    expect((await sendForm(authUrl, { name: 'Mallory', token }, 'https://evil.example')).status).toBe(403)
    // The connection reaches the right socket, but the Host header differs from the socket's own
    // address and port.
    expect(await statusUnderHost(authUrl, 'evil.example')).toBe(421)
    const { LARKSPINDLE_GRPC_URL: grpcUrl } = backend.addresses
    const outsider = createClient(IdentityService, createGrpcTransport({ baseUrl: new URL(grpcUrl).origin }))
    expect(await codeOf(outsider.startDesktopGoogleLogin({ redirectMode, codeChallenge }))).toBe(
      'Unimplemented',
    )
    expect(await (await fetch(authUrl)).text()).not.toContain('Mallory')
  })

  test('says what is wrong with an entry and keeps it', async () => {
    await signIn(LIN)
    const { authUrl } = await identity.startDesktopGoogleLogin({ redirectMode, codeChallenge })
    const token = /name="token" value="([^"]+)"/.exec(await (await fetch(authUrl)).text())![1]!
    // The email differs from Lin's only in capitals, which the database ignores. The name would
    // end the attribute it stands in if the page did not escape it.
    const answer = await sendForm(authUrl, { token, name: '"><script>', email: 'LIN@example.com' })
    const page = await answer.text()
    expect(answer.status).toBe(422)
    expect(page).toContain('value="&#34;&#62;&#60;script&#62;"')
    expect(page).toContain('An account with this email already exists')
  })
})

describe('a session', () => {
  test('is renewed with a new token each time, and an old one ends it', async () => {
    const first = await signIn(LIN)
    const renew = async (refreshToken: string) => (await identity.refreshSession({ refreshToken })).session!
    // Stands for an answer that got lost: its token is never used, so the one before it has to
    // work once more.
    const lost = await renew(first.refreshToken)
    // That answer never arrived, so the program asks with the old token again.
    const second = await renew(first.refreshToken)
    const third = await renew(second.refreshToken)
    expect(new Set([first, lost, second, third].map((one) => one.refreshToken)).size).toBe(4)
    expect(await codeOf(identity.listLinkedIdentities({}, as(third)))).toBe('answered')

    // By now `second` has been used and `first` lies two renewals back. Showing it ends the whole
    // session, so even the newest tokens fail afterwards.
    expect(await codeOf(renew(first.refreshToken))).toBe('Unauthenticated')
    expect(await codeOf(renew(third.refreshToken))).toBe('Unauthenticated')
    expect(await codeOf(identity.listLinkedIdentities({}, as(third)))).toBe('Unauthenticated')
  })

  test('refuses an access token after its time, and every token after signing out', async () => {
    const session = await signIn(LIN)
    // `expiresAt` is in seconds and the clock in milliseconds. At exactly that moment the token is
    // already refused, while the refresh token still works.
    now = Number(session.expiresAt) * 1000
    expect(await codeOf(identity.listLinkedIdentities({}, as(session)))).toBe('Unauthenticated')
    const { session: renewed } = await identity.refreshSession({ refreshToken: session.refreshToken })
    expect(await codeOf(identity.listLinkedIdentities({}, as(renewed!)))).toBe('answered')

    await identity.logout({ refreshToken: renewed!.refreshToken })
    // The clock has not moved since the renewal, so it is the logout that ends this access token,
    // not its age.
    expect(await codeOf(identity.listLinkedIdentities({}, as(renewed!)))).toBe('Unauthenticated')
    expect(await codeOf(identity.refreshSession({ refreshToken: renewed!.refreshToken }))).toBe(
      'Unauthenticated',
    )
  })
})

test('a second provider signs in only after it has been linked', async () => {
  const session = await signIn(LIN)
  // Picks the existing account on Apple's page, which must not be enough while only Google is
  // linked to it.
  const chooseWithApple = async () => {
    const { authUrl } = await identity.startDesktopAppleLogin({ redirectMode, codeChallenge })
    return broughtBack(await answerInBrowser(authUrl, { account: session.user!.id }))
  }
  expect(await chooseWithApple()).toEqual({
    error: 'link_required',
    email: 'lin@example.com',
    provider: 'apple',
  })

  const link = async () => {
    const { authUrl } = await identity.startAppleLink({ redirectMode }, as(session))
    return broughtBack(await answerInBrowser(authUrl, { email: 'lin@icloud.example' }))
  }
  expect(await link()).toEqual({ linked: 'apple' })
  // An account holds one identity per provider, so linking a second time inserts no row.
  expect(await link()).toEqual({ error: 'already_linked' })
  expect(await chooseWithApple()).toHaveProperty('code')
  const { identities } = await identity.listLinkedIdentities({}, as(session))
  // The list is sorted by provider in descending order, not by the time of linking.
  expect(identities.map(({ provider, email }) => [provider, email])).toEqual([
    ['google', 'lin@example.com'],
    ['apple', 'lin@icloud.example'],
  ])
})

test('an account is deleted with its files, once its own holder has confirmed', async () => {
  const session = await signIn(LIN)
  const other = await signIn({ name: 'Someone else' })
  const files = accountFolder(folder, session.user!.id)
  mkdirSync(files, { recursive: true })
  writeFileSync(join(files, 'cover'), Buffer.alloc(1234))
  const { summary } = await identity.getAccountSummary({}, as(session))
  expect(summary).toMatchObject({ storageUsedBytes: 1234n })

  // The flow always belongs to `session`; `account` is the one chosen in the browser, so the two
  // can be made to differ.
  const confirm = async (account: string) => {
    const begun = await identity.beginDeletionReauth(
      { provider: 'google', redirectMode, codeChallenge },
      as(session),
    )
    const { code } = broughtBack(await answerInBrowser(begun.authUrl, { account }))
    return identity.completeDeletionReauth({ state: begun.state, code, codeVerifier: VERIFIER }, as(session))
  }
  expect(await codeOf(confirm(other.user!.id))).toBe('PermissionDenied')
  const { reauthReceipt } = await confirm(session.user!.id)
  const request = { reauthReceipt, idempotencyKey: 'once' }
  // The receipt is bound to the account that confirmed. This refusal does not use it up, so the
  // holder can still use it next.
  expect(await codeOf(identity.requestAccountDeletion(request, as(other)))).toBe('PermissionDenied')
  expect(await codeOf(identity.requestAccountDeletion(request, as(session)))).toBe('answered')
  // The answer got lost, and the program asks again.
  expect(await codeOf(identity.requestAccountDeletion(request, as(session)))).toBe('answered')

  // The session's row is deleted along with its account by the foreign key's cascade.
  expect(await codeOf(identity.refreshSession({ refreshToken: session.refreshToken }))).toBe(
    'Unauthenticated',
  )
  expect(readdirSync(join(folder, 'files'))).toEqual([])
})

/**
 * Only root may start a process under another user's id. `getuid` does not exist on Windows, hence
 * the optional call.
 */
const canBecomeSomebodyElse = process.platform === 'linux' && process.getuid?.() === 0

test.runIf(canBecomeSomebodyElse)('another user who saw the address of the page gets nothing', async () => {
  const { authUrl } = await identity.startDesktopGoogleLogin({ redirectMode, codeChallenge })
  const { hostname, port, pathname } = new URL(authUrl)
  // Sends a bare HTTP request through bash as the given user and answers with the status line. A
  // failed script gives an empty or partial text, which matches no expected status.
  const ask = (uid: number, host: string) =>
    new Promise<string>((resolve) => {
      const script = `exec 3<>/dev/tcp/${host}/${port}
        printf 'GET ${pathname} HTTP/1.1\\r\\nHost: ${hostname}:${port}\\r\\nConnection: close\\r\\n\\r\\n' >&3
        head -n 1 <&3`
      // The other user may have no access to the current directory, so the script starts in the
      // root.
      execFile('bash', ['-c', script], { uid, cwd: '/' }, (_error, answer) => resolve(answer.trim()))
    })
  expect(await ask(0, hostname)).toBe('HTTP/1.1 200 OK')
  expect(await ask(65534, hostname)).toBe('HTTP/1.1 403 Forbidden')
  // The IPv4-mapped form reaches the same listener by another spelling. The Host header stays the
  // right one, so the refusal comes from the user and not from the host.
  expect(await ask(65534, `::ffff:${hostname}`)).toBe('HTTP/1.1 403 Forbidden')
})

test.skipIf(process.platform === 'win32')('only the owner can read what it keeps', async () => {
  await signIn(LIN)
  // The mask keeps the bits for group and others: 0o600 gives 0, while 0o644 would give 0o044. The
  // '.' adds the folder itself.
  const files = ['.', ...readdirSync(folder)].map((name) => statSync(join(folder, name)).mode & 0o077)
  // Makes sure that there were files to look at besides the folder.
  expect(files.length).toBeGreaterThan(2)
  expect(new Set(files)).toEqual(new Set([0]))
})

/**
 * Connects to the address in `url` but claims another name in the Host header.
 */
function statusUnderHost(url: string, host: string): Promise<number | undefined> {
  return new Promise((resolve, reject) => {
    request(url, { headers: { host } }, (answer) => {
      // The body is not needed, but must be drained for the connection to be released.
      answer.resume()
      resolve(answer.statusCode)
    })
      .on('error', reject)
      .end()
  })
}
