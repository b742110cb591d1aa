/*
 * Drives the session manager with a fake sign-in source whose listener the test calls itself, and
 * keeps each lease to see whether it ended.
 */
import { expect, test } from 'vitest'
import { AccountMediaSessionManager, type MediaIdentity } from './media-session.ts'

test('whoever was signed in before can reach nothing once somebody else is', () => {
  let userId: string | null = 'anna'
  let tell: (userId: string | null) => void = () => {}
  const leases: MediaIdentity[] = []
  const manager = new AccountMediaSessionManager({
    getCurrentUserId: () => userId,
    onAuthStateChanged: (listener) => {
      tell = listener
      return () => (tell = () => {})
    },
    createLease: (identity) => {
      leases.push(identity)
      return identity
    },
    createTransport: () => ({}) as never,
  })
  const change = (next: string | null) => tell((userId = next))
  expect(manager.getCurrentClient()).toBeUndefined()
  manager.initialize()
  // `initialize` already built a client for anna, so hearing of her again makes no second lease.
  change('anna')
  expect(leases).toHaveLength(1)

  change('ben')
  expect(leases.map((lease) => [lease.userId, lease.isCurrent(), lease.signal.aborted])).toEqual([
    ['anna', false, true],
    ['ben', true, false],
  ])
  expect(manager.getCurrentClient()?.userId).toBe('ben')
  // Anna's client took generation 1, dropping it made 2, and ben's took 3.
  expect(manager.getGeneration()).toBe(3)

  manager.dispose()
  manager.initialize()
  expect([leases.length, leases[1]?.signal.aborted, manager.getCurrentClient()]).toEqual([2, true, undefined])
})
