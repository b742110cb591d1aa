/*
 * Drives two background jobs through hand-made ports: renewing a token near its end, and keeping
 * the model list in step with who is signed in. The clock stands still and catalog loads resolve
 * only on demand, so late answers can be staged exactly.
 */
import { expect, test } from 'vitest'
import { systemEnv } from '../../runtime/index.ts'
import { startGatewayModelSyncLifecycle } from './gateway-models.ts'
import { TokenRefreshScheduler } from './token-refresh.ts'

const settled = () => new Promise((resolve) => setImmediate(resolve))

// The end is in seconds while the clock gives milliseconds, so now is 100. An end at 400 is
// exactly 300 seconds away and is renewed; 401 is not, and 0 counts as unknown.
test.each([
  ['nobody is signed in', null, 100, 0],
  ['the end is unknown', 'token', 0, 0],
  ['the end is far', 'token', 100 + 301, 0],
  ['the end is near', 'token', 100 + 300, 1],
  ['the end has passed', 'token', 50, 1],
])('a token is renewed in the background or not: %s', async (_, refreshToken, expiresAt, refreshes) => {
  let made = 0
  const scheduler = new TokenRefreshScheduler(
    {
      ensureAuthStateLoaded: async () => true,
      getAuthState: () => ({ user: null, accessToken: refreshToken, refreshToken, expiresAt }),
      onAuthenticated: () => () => {},
      refreshAccessToken: async () => {
        made += 1
        return true
      },
    },
    {},
    { ...systemEnv, now: () => 100_000 },
  )
  // Two ticks overlap, yet at most one refresh may come of them.
  await Promise.all([scheduler.tick(), scheduler.tick()])
  expect(made).toBe(refreshes)
})

test('the models offered to one author are never shown to the next', async () => {
  let token: string | null = 'lin'
  let change = () => {}
  const happened: string[] = []
  const loads: (() => void)[] = []
  const stop = startGatewayModelSyncLifecycle(
    {
      getAccessToken: () => token,
      onAuthStateChanged: (listener) => {
        change = listener
        return () => (change = () => {})
      },
      listGatewayModelCatalog: () => new Promise<void>((resolve) => loads.push(resolve)),
      clearCachedGatewayModelCatalog: () => happened.push('cleared'),
    },
    () => happened.push('changed'),
  )
  token = 'su'
  change()
  // The first author's list arrives after the second one has signed in.
  for (const load of loads) load()
  // Both loads have resolved, but only the second holds the latest revision, hence a single
  // 'changed'.
  await settled()
  expect(happened).toEqual(['cleared', 'changed'])

  token = null
  change()
  expect(happened.slice(2)).toEqual(['cleared', 'changed'])

  token = 'lin'
  change()
  // Stopping raises the revision, so the load still under way reports nothing.
  stop()
  loads.at(-1)!()
  await settled()
  expect(happened.slice(4)).toEqual(['cleared'])
})
