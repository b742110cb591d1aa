import { act, cleanup, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { useRead } from './use-read.ts'

/** A main process that answers when the test says so, in whatever order. */
function slowSource() {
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
  await refresh()
  expect(source.calls()).toBe(1)

  await refresh()
  await source.answer(0, ['Tide'])
  expect(shown()).toEqual([['Tide'], ['Tide']])

  await refresh()
  await source.answer(2, ['Tide', 'Harbour'])
  await source.answer(1, [])
  expect(shown()).toEqual([
    ['Tide', 'Harbour'],
    ['Tide', 'Harbour'],
  ])
  const [before] = shown()
  await refresh()
  await source.answer(3, ['Tide', 'Harbour'])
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
  vi.advanceTimersByTime(4 * 60_000)
  expect(read().result.current.value).toBe('Tide')
  cleanup()
  vi.advanceTimersByTime(6 * 60_000)
  expect(read().result.current.value).toBeUndefined()
  vi.useRealTimers()
})
