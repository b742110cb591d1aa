/*
 * Checks that one merged reference attaches and releases every kind of reference, and that its
 * memoized form survives a render.
 */
import { cleanup, render } from '@testing-library/react'
import { createRef, type Ref } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { mergeRefs, useMergedRefs } from './merge-refs.ts'

afterEach(cleanup)

test('on detach each reference gets what it expects', () => {
  const holder = createRef<HTMLElement>()
  const cleanup = vi.fn()
  const withCleanup = vi.fn(() => cleanup)
  const plain = vi.fn()
  const element = document.createElement('p')

  const detach = mergeRefs(holder, undefined, withCleanup, plain)(element)
  expect(holder.current).toBe(element)
  // Narrows the type too: a reference callback may answer nothing.
  if (typeof detach !== 'function') throw new Error('No cleanup')
  detach()
  expect(holder.current).toBeNull()
  expect(cleanup).toHaveBeenCalledOnce()
  // One call only: having answered with a cleanup, it is not called again with null, unlike
  // `plain` below.
  expect(withCleanup.mock.calls).toEqual([[element]])
  expect(plain.mock.calls).toEqual([[element], [null]])
  // With nothing to feed there is nothing to undo, so no cleanup comes back.
  expect(mergeRefs(undefined)(element)).toBeUndefined()
})

test('a render with the same references leaves the element attached', () => {
  const first = vi.fn()
  const second = createRef<HTMLElement>()
  function Row({ own }: { own: Ref<HTMLElement> }) {
    return <p ref={useMergedRefs(own, second)} />
  }
  const { rerender, container } = render(<Row own={first} />)
  rerender(<Row own={first} />)
  // A new merged function would make React detach and attach again, calling `first` with null and
  // then with the element.
  expect(first).toHaveBeenCalledOnce()
  expect(second.current).toBe(container.firstChild)
})
