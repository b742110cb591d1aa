/*
 * Checks with two hand-set clocks that a deadline, once started, follows the monotonic clock and
 * ignores a jump of the wall clock.
 */
import { expect, test } from 'vitest'
import { systemEnv } from '../../runtime/index.ts'
import { startToolDeadline } from './deadline.ts'

test('a call that was at work when the lid was closed may still write in the morning', () => {
  const clocks = { wall: 0, monotonic: 0 }
  const env = { ...systemEnv, now: () => clocks.wall, monotonic: () => clocks.monotonic }
  const { signal } = new AbortController()
  const deadline = startToolDeadline({ timeoutMs: 60_000, runDeadlineAt: 30_000, signal }, env)
  clocks.wall = 9 * 60 * 60_000
  deadline.assertActive()
  // 30,000 ms reach the run's limit before the timeout of 60,000, so the budget error is thrown.
  clocks.monotonic = 30_000
  expect(() => deadline.assertActive()).toThrow('spent its budget')
  deadline.end()
})
