/*
 * Tests two promises of useAction: `run` calls the action of the latest render, and a failure is
 * shown to the author while the console is told only what isn't reported elsewhere.
 */
import { act, renderHook } from '@testing-library/react'
import { useLayoutEffect } from 'react'
import { expect, test, vi } from 'vitest'
import { useAction } from './use-action.ts'

test('whoever presses a button the moment it changes means what it says now', () => {
  const done: string[] = []
  const { rerender } = renderHook(
    ({ choice }) => {
      // If `run` took up the new action in a later effect, the second call would push "first"
      // again.
      const { run } = useAction(async () => done.push(choice), 'common.actionFailed')
      // No later effect has run yet, as when the press was waiting for the page to be drawn.
      useLayoutEffect(() => void run(), [choice, run])
    },
    { initialProps: { choice: 'first' } },
  )
  rerender({ choice: 'second' })
  expect(done).toEqual(['first', 'second'])
})

test('while the author reads that something did not work, the console says why, unless the main process does', async () => {
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  const faults = [
    Object.assign(new Error('Local data write failed.'), { code: 'UNKNOWN' }),
    new TypeError('id'),
  ]
  const { result } = renderHook(() =>
    useAction(async () => {
      throw faults.shift()!
    }, 'common.actionFailed'),
  )
  // Picked out before the runs, because each run shifts a fault off the array. It is the one
  // without a `code`, and the only one expected in the console.
  const [, ofPage] = faults
  await act(() => result.current.run())
  await act(() => result.current.run())
  expect(result.current.error).toBeDefined()
  expect(told.mock.calls.map(([, fault]) => fault)).toEqual([ofPage])
  told.mockRestore()
})
