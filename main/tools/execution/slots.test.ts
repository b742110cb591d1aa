/*
 * Checks in which order the scheduler grants, queues and refuses the calls of one root run. Each
 * test has its own scheduler, and take notes a name once its lease has come, so granted is the
 * order of grants.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { type ToolResourceAccess, ToolExecutionScheduler, ToolResourcePendingError } from './slots.ts'

const never = new AbortController().signal
const writes = (...path: string[]): ToolResourceAccess => ({ mode: 'shared', writes: [path] })
const reads = (...path: string[]): ToolResourceAccess => ({ mode: 'shared', reads: [path] })
const EXCLUSIVE = { mode: 'exclusive' } as const

function schedule(policy = {}) {
  const scheduler = new ToolExecutionScheduler({ maxConcurrent: 2, maxQueued: 3, drainMs: 5, ...policy })
  const granted: string[] = []
  return {
    granted,
    take: async (name: string, access: ToolResourceAccess, signal = never) => {
      const lease = await scheduler.acquire('run', access, signal)
      granted.push(name)
      return lease
    },
  }
}

test('calls that touch the same thing run in the order in which they came, others beside them', async () => {
  const { granted, take } = schedule({ maxConcurrent: 8 })
  const first = await take('write rules', writes('novel', 'rules'))
  const all = take('write novel', writes('novel'))
  // Held back by the running write on its path and also by the waiting write above it, which it
  // may not overtake.
  const below = take('read rules', reads('novel', 'rules'))
  await take('read other', reads('other'))
  expect(granted).toEqual(['write rules', 'read other'])
  first.release()
  // A second release must change nothing: the entry has already left the running set.
  first.release()
  ;(await all).release()
  await below
  expect(granted).toEqual(['write rules', 'read other', 'write novel', 'read rules'])
})

test('a place is free again when its call ends, and waiting can be given up', async () => {
  const { granted, take } = schedule()
  const [one] = await Promise.all([take('1', reads('a')), take('2', reads('a'))])
  const stop = new AbortController()
  // Calls 1 and 2 hold both places, and 3, 4 and 5 fill the queue of three, so 6 is refused. A
  // coordination call needs neither.
  const stopped = take('3', reads('a'), stop.signal)
  const next = take('4', reads('a'))
  const last = take('5', EXCLUSIVE)
  await expect(take('6', reads('a'))).rejects.toThrow('队列已满')
  await take('talk', { mode: 'coordination' })
  stop.abort(new Error('Stopped'))
  await expect(stopped).rejects.toThrow('Stopped')
  one.release()
  await next
  expect(granted).toEqual(['1', '2', 'talk', '4'])
  // Still waiting, since an exclusive call can't run beside 2 and 4.
  void last
})

test('nobody waits behind a call that was given up and does not end', async () => {
  const { take } = schedule()
  const stuck = await take('stuck', writes('a'))
  const behind = take('behind', writes('a'))
  // After 5 ms without a release the call counts as stalled and the write behind it is refused.
  // The second place still serves other paths.
  stuck.beginDrain()
  await expect(behind).rejects.toBeInstanceOf(ToolResourcePendingError)
  await take('elsewhere', writes('b'))
  await pause(1)
  await expect(take('again', reads('a'))).rejects.toBeInstanceOf(ToolResourcePendingError)
})
