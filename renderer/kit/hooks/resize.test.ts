/*
 * Drives the shared resize observer through a fake that the tests trigger by hand. The observer
 * and its registrations live in the module and outlast a test, so each test ends by releasing what
 * it registered; only then does the next registration construct a fresh fake.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getObserver, observeResize, unobserveResize } from './resize.ts'

const observers: FakeObserver[] = []

class FakeObserver {
  observed = new Set<Element>()
  isConnected = true
  constructor(private notify: (entries: { target: Element }[]) => void) {
    observers.push(this)
  }
  observe = (element: Element) => void this.observed.add(element)
  unobserve = (element: Element) => void this.observed.delete(element)
  disconnect = () => {
    this.isConnected = false
  }
  change = (target: Element) => this.notify([{ target }])
}

beforeEach(() => {
  // Keeps index 0 pointing at the first observer made in the current test.
  observers.length = 0
  vi.stubGlobal('ResizeObserver', FakeObserver)
})
afterEach(() => vi.unstubAllGlobals())

const element = document.createElement('div')

test('a callback registered twice is called once per change and released twice', () => {
  const callback = vi.fn()
  const releases = [observeResize(element, callback), observeResize(element, callback)]
  // Both calls come from registering, which calls back at once; no change has been reported yet.
  expect(callback).toHaveBeenCalledTimes(2)
  const change = () => observers[0]?.change(element)

  change()
  expect(callback).toHaveBeenCalledTimes(3)
  releases[0]?.()
  // Repeating a release does nothing. Otherwise the count would fall from 2 to 0 and the change
  // below would go unheard.
  releases[0]?.()
  change()
  expect(callback).toHaveBeenCalledTimes(4)
  releases[1]?.()
  expect(observers[0]?.isConnected).toBe(false)

  observeResize(element, callback)
  // The last release dropped the first observer, so registering again builds a second.
  expect(observers).toHaveLength(2)
  unobserveResize(element)
  expect(observers[1]?.isConnected).toBe(false)
})

test('callbacks that release each other during a change are all called', () => {
  const calls: string[] = []
  // Registration calls back immediately, when `second` is not yet initialized; the flag keeps the
  // first callback from reaching for it.
  let isArmed = false
  const releaseSecond = () => second()
  observeResize(element, () => {
    if (!isArmed) return
    calls.push('first')
    releaseSecond()
  })
  const second = observeResize(element, () => {
    if (isArmed) calls.push('second')
  })
  isArmed = true
  observers[0]?.change(element)
  // The second is still called although the first has just released it, because the callbacks are
  // copied before the round starts.
  expect(calls).toEqual(['first', 'second'])
  unobserveResize(element)
})

test('without a platform that observes sizes, the first call is the only one', () => {
  vi.stubGlobal('ResizeObserver', undefined)
  const callback = vi.fn()
  const release = observeResize(element, callback)
  expect(callback).toHaveBeenCalledExactlyOnceWith({ target: element })
  release()
  expect(getObserver()).toBeUndefined()
})
