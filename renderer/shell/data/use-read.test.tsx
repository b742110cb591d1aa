/*
 * Drives useRead against a fetch whose answers the test releases by hand and a scripted bridge
 * that sends change news. Entries outlive a test because the module keeps them by key, so each
 * test reads a key of its own. The expected numbers of fetches show which requests were shared.
 */
import { act, cleanup, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { useRead } from './use-read.ts'

/**
 * Hoisted above the imports, since the mock factory below needs it before use-read.ts loads the
 * bridge.
 */
const news = await vi.hoisted(async () => (await import('./scripted-news.ts')).scriptedNews())
vi.mock('../quill-vane.ts', () => ({ quillVane: news }))
const hear = (...change: Parameters<typeof news.tell>) => act(async () => news.tell(...change))

/** A main process that answers when the test says so, in whatever order. */
function slowSource() {
  // One resolver for each fetch, in order of asking: answer(1, …) settles the second fetch even
  // while the first is open.
  const waiting: ((value: unknown) => void)[] = []
  return {
    fetchValue: () => new Promise((resolve) => waiting.push(resolve)),
    answer: (call: number, value: unknown) => act(async () => waiting[call]!(value)),
    calls: () => waiting.length,
  }
}

test('readers that appear together ask once, and an overtaken answer changes nothing', async () => {
  const source = slowSource()
  const { result } = renderHook(() => [
    useRead('shelf', source.fetchValue),
    useRead('shelf', source.fetchValue),
  ])
  const shown = () => result.current.map(({ value }) => value)
  const refresh = () => act(async () => void result.current[0]!.refresh())
  // Still in the same moment as the mount, before the microtask that clears `shared`, so all three
  // requests cost one fetch.
  await refresh()
  expect(source.calls()).toBe(1)

  await refresh()
  // Fetch 1 is already under way, yet answer 0 is shown because there is no value so far.
  await source.answer(0, ['Tide'])
  expect(shown()).toEqual([['Tide'], ['Tide']])

  await refresh()
  await source.answer(2, ['Tide', 'Harbour'])
  // Fetch 2 has answered, so the late empty list from fetch 1 is dropped.
  await source.answer(1, [])
  expect(shown()).toEqual([
    ['Tide', 'Harbour'],
    ['Tide', 'Harbour'],
  ])
  const [before] = shown()
  await refresh()
  await source.answer(3, ['Tide', 'Harbour'])
  // An equal answer keeps the old object, which toBe checks by identity.
  expect(shown()[0]).toBe(before)
  expect(result.current[0]!.isLoading).toBe(false)
})

test('whoever comes back soon sees the last answer at once, and after some minutes a new one', async () => {
  vi.useFakeTimers()
  const source = slowSource()
  const read = () => renderHook(() => useRead('novel', source.fetchValue))
  const first = read()
  await source.answer(0, 'Tide')
  first.unmount()
  vi.advanceTimersByTime(4 * 60_000)
  const second = read()
  expect(second.result.current.value).toBe('Tide')
  // Eight minutes after the first unmount the answer is still there: the second reader stopped the
  // five-minute timer by mounting.
  vi.advanceTimersByTime(4 * 60_000)
  expect(read().result.current.value).toBe('Tide')
  cleanup()
  // Six minutes without a reader exceed the five, so the entry is gone.
  vi.advanceTimersByTime(6 * 60_000)
  expect(read().result.current.value).toBeUndefined()
  vi.useRealTimers()
})

test('a read follows the news of what it shows, and news in a row cost one more answer', async () => {
  const source = slowSource()
  const usePeople = () =>
    useRead('people', source.fetchValue, { shows: ['assets', 'ledger'], projectId: 'tide' })
  const readers = [renderHook(usePeople), renderHook(usePeople)]
  await source.answer(0, [])

  // Neither kind is among those shown, and the next news concern another novel, so nothing is
  // fetched.
  await hear('tide', 'outline', 'plotlines')
  await hear('harbour', 'assets')
  expect(source.calls()).toBe(1)

  await hear('tide', 'novels', 'ledger')
  expect(source.calls()).toBe(2)
  // Null stands for any novel. Fetch 1 is still open, so these news and the following ones share a
  // single successor, which starts once it settles.
  await hear(null, 'assets')
  await hear('tide', 'assets')
  expect(source.calls()).toBe(2)
  await source.answer(1, ['Mei'])
  expect(source.calls()).toBe(3)
  await source.answer(2, ['Mei', 'Anna'])
  expect(readers[0]!.result.current.value).toEqual(['Mei', 'Anna'])

  cleanup()
  expect(news.listeners.size).toBe(0)
})
