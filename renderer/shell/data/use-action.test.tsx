import { renderHook } from '@testing-library/react'
import { useLayoutEffect } from 'react'
import { expect, test } from 'vitest'
import { useAction } from './use-action.ts'

test('whoever presses a button the moment it changes means what it says now', () => {
  const done: string[] = []
  const { rerender } = renderHook(
    ({ choice }) => {
      const { run } = useAction(async () => done.push(choice), 'common.actionFailed')
      // No later effect has run yet, as when the press was waiting for the page to be drawn.
      useLayoutEffect(() => void run(), [choice, run])
    },
    { initialProps: { choice: 'first' } },
  )
  rerender({ choice: 'second' })
  expect(done).toEqual(['first', 'second'])
})
