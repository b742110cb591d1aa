/*
 * Checks the way to the backend from address to answer: which of environment, build and
 * development default names it, what the interceptor does before and after a call, when a call is
 * repeated, and how an answer is turned into plain data. Calls run against an in-memory router, so
 * no network is needed, yet they pass through the real interceptor and a real account boundary.
 * Changing the boundary before or during a call is how signing out and switching accounts are
 * played through.
 */
import { create } from '@bufbuild/protobuf'
import { Code, ConnectError, createClient, createRouterTransport } from '@connectrpc/connect'
import { beforeEach, describe, expect, test } from 'vitest'
import { IdentityService } from '../../../proto/index.ts'
import { AccountRuntimeBoundary } from '../../runtime/index.ts'
import { makeWithAuthRetry } from './auth-retry.ts'
import { resolveBackendBaseUrlFrom, resolveGrpcUrls } from './endpoints.ts'
import { plainifyProto } from './plain-message.ts'
import { authInterceptor, isUnauthenticated } from './transports.ts'

/**
 * Both addresses are https because resolveGrpcUrls resolves the two together: in the packaged row
 * a missing sync address would throw before mainUrl could be compared. The slash at the end of the
 * first must be gone from the result.
 */
const BUILD = { grpcUrl: 'https://rpc.example/', syncGrpcUrl: 'https://sync.example' }

test.each([
  ['the environment of a program run from source', ' http://127.0.0.1:1/a/ ', false, 'http://127.0.0.1:1/a'],
  ['the build, when the environment is blank', '  ', false, 'https://rpc.example'],
  ['the build alone, in a packaged program', 'http://elsewhere.example', true, 'https://rpc.example'],
])('the backend is named by %s', (_, variable, isPackaged, expected) => {
  expect(resolveGrpcUrls({ LARKSPINDLE_GRPC_URL: variable }, isPackaged, BUILD).mainUrl).toBe(expected)
})

test('without any setting the backend is on this machine, and a packaged program refuses that', () => {
  expect(resolveGrpcUrls({}, false)).toEqual({
    mainUrl: 'http://127.0.0.1:9090',
    syncUrl: 'http://127.0.0.1:9091',
  })
  expect(resolveBackendBaseUrlFrom({}, undefined, false)).toBe('http://127.0.0.1:8080')
  // The main address is given and passes, so the error comes from the sync one, which fell back to
  // plain http.
  expect(() => resolveGrpcUrls({}, true, { grpcUrl: BUILD.grpcUrl })).toThrow(
    /^LARKSPINDLE_SYNC_GRPC_URL must be .*"http:\/\/127.0.0.1:9091" from the development default\./,
  )
})

describe('a call for the account', () => {
  let account: AccountRuntimeBoundary
  // One entry for each call that reached the service, null where it carried no authorization
  // header.
  let seen: (string | null)[]
  // Runs inside the service, after the interceptor has let the request out and before it sees the
  // response.
  let whileAnswering: () => void

  beforeEach(() => {
    account = new AccountRuntimeBoundary()
    seen = []
    whileAnswering = () => {}
  })

  const client = () => {
    const interceptors = [authInterceptor({ boundary: account, getAccessToken: () => 'token' })]
    const answer = (_: unknown, { requestHeader }: { requestHeader: Headers }) => {
      seen.push(requestHeader.get('authorization'))
      whileAnswering()
      return {}
    }
    return createClient(
      IdentityService,
      createRouterTransport(
        ({ service }) => service(IdentityService, { logout: answer, listLinkedIdentities: answer }),
        { transport: { interceptors } },
      ),
    )
  }

  // Turns a success into undefined, so a call that wrongly goes through fails the comparison of
  // codes.
  const failureOf = (call: Promise<unknown>) =>
    call.then(
      () => undefined,
      (error: unknown) => ConnectError.from(error),
    )

  test('carries the token, unless it brings its own', async () => {
    account.select('lin')
    await client().listLinkedIdentities({})
    await client().listLinkedIdentities({}, { headers: { authorization: 'Bearer lease' } })
    expect(seen).toEqual(['Bearer token', 'Bearer lease'])
  })

  test('is not sent while nobody is signed in; a sign-out is', async () => {
    account.select(null)
    const refused = await failureOf(client().listLinkedIdentities({}))
    expect(refused?.code).toBe(Code.Unauthenticated)
    // The local refusal carries its cause, so it has the code of a refused token without counting
    // as one, and no refresh would follow.
    expect(isUnauthenticated(refused)).toBe(false)
    await client().logout({})
    // Only the sign-out arrived, and without the token, although getAccessToken had one to give.
    expect(seen).toEqual([null])
  })

  test('has no answer for the account that comes after', async () => {
    account.select('lin')
    // The first check passes for lin; the second, after the answer, finds the account changing and
    // drops the response.
    whileAnswering = () => account.beginChange('su')
    expect((await failureOf(client().listLinkedIdentities({})))?.code).toBe(Code.Unauthenticated)
    expect(seen).toHaveLength(1)
  })
})

// The last column counts attempts. The call fails every time, so 2 also shows that the second
// failure is passed on and not retried. In the last row a refresh would succeed, but the code does
// not ask for one.
test.each([
  ['the token was refused and could be renewed', Code.Unauthenticated, true, 2],
  ['the token could not be renewed', Code.Unauthenticated, false, 1],
  ['something else failed', Code.Unavailable, true, 1],
])('a call is made again only when %s', async (_, code, isRenewed, calls) => {
  let made = 0
  const withAuthRetry = makeWithAuthRetry({ isUnauthenticated, refresh: async () => isRenewed })
  const call = () => {
    made += 1
    return Promise.reject(new ConnectError('no', code))
  }
  await expect(withAuthRetry(call)).rejects.toMatchObject({ code })
  expect(made).toBe(calls)
})

test('a message reaches a page as plain data', () => {
  const user = create(IdentityService.method.refreshSession.output, {
    session: { accessToken: 'a', expiresAt: 1_900_000_000n, user: { id: 'lin' } },
  })
  expect(plainifyProto(user)).toMatchObject({ session: { expiresAt: 1_900_000_000, user: { id: 'lin' } } })
  expect(
    plainifyProto({ $typeName: 'x', $unknown: [], bytes: new Uint8Array([1, 2]), list: [{ n: 3n }] }),
  ).toEqual({
    bytes: 'AQI=',
    list: [{ n: 3 }],
  })
})
