/*
 * Checks that each way of ending a stream aborts its signal, stops listening to the page and gives
 * back its lease. Streams and leases are counted for the whole process, so every test has to end
 * all it began.
 */
import { expect, test, vi } from 'vitest'
import { runtimeAdmissionGate } from '../runtime/index.ts'
import {
  cancelGenerationStream,
  cancelGenerationStreams,
  countActiveGenerationStreams,
  startGenerationStream,
} from './generation-streams.ts'

/**
 * A page that never leaves.
 */
const lasting = { onGone: () => () => {} }

test('a text ends with its page, with the next one of its name, or when somebody stops it', () => {
  const leave = new Set<() => void>()
  const page = {
    onGone(listener: () => void) {
      leave.add(listener)
      return () => void leave.delete(listener)
    },
  }
  const first = startGenerationStream('one', page)!
  const second = startGenerationStream('one', page)!
  const other = startGenerationStream('two', lasting)!
  expect([first.signal.aborted, second.signal.aborted]).toEqual([true, false])
  // The first was replaced: its end is not that of the second.
  first.finish()
  expect(countActiveGenerationStreams()).toBe(2)
  // Only the second stream still listens here, as the first stopped when it was replaced.
  for (const listener of leave) listener()
  expect([second.signal.aborted, other.signal.aborted]).toEqual([true, false])
  expect([cancelGenerationStream('two'), cancelGenerationStream('two')]).toEqual([true, false])
  expect([other.signal.aborted, leave.size, runtimeAdmissionGate.countLeases()]).toEqual([true, 0, 0])
})

test('none begins for a page that has left, nor while the program ends', () => {
  const gone = {
    onGone(listener: () => void) {
      // Calls back before onGone has returned, so the stream ends while it is still being set up.
      listener()
      return vi.fn()
    },
  }
  expect(startGenerationStream('late', gone)?.signal.aborted).toBe(true)
  const running = startGenerationStream('running', lasting)!
  const hold = runtimeAdmissionGate.tryAcquireExclusive()
  expect(startGenerationStream('next', lasting)).toBeNull()
  cancelGenerationStreams()
  expect([running.signal.aborted, runtimeAdmissionGate.countLeases()]).toEqual([true, 0])
  // Given back, or no later stream could begin.
  hold?.release()
})
