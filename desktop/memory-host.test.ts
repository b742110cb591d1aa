/*
 * Plays one window of the in-memory desktop through its life: a request and its answer, two page
 * loads, a refused and a granted close, then a shutdown by the host.
 */
import { expect, test, vi } from 'vitest'
import { createMemoryHost } from './memory-host.ts'

const SIZES = { size: { width: 1200, height: 800 }, smallest: { width: 600, height: 400 } }

test('windows keep the promises of real ones', async () => {
  const host = createMemoryHost()
  const allClosed = vi.fn()
  host.onAllWindowsClosed(allClosed)
  let mayClose = false
  const window = await host.openWindow({ path: '/', ...SIZES, mayClose: async () => mayClose })
  const gone = vi.fn()
  window.onPageGone(gone)

  window.onRequest(async ({ args, url }) => ({ url, args, dropped: undefined }))
  const bytes = new Uint8Array([1, 2])
  // toStrictEqual tells a missing key from one that holds undefined, so this also proves that
  // `dropped` did not cross.
  expect(await window.request('echo', { bytes })).toStrictEqual({ url: window.url, args: [{ bytes }] })
  window.load()
  window.load()
  expect(gone).toHaveBeenCalledTimes(1)

  expect(await window.closeByAuthor()).toBe(false)
  mayClose = true
  expect(await window.closeByAuthor()).toBe(true)
  expect(allClosed).toHaveBeenCalledTimes(1)
  await host.openWindow({ path: '/', ...SIZES })
  await host.close()
  expect(host.windows).toEqual([])
  // Still one: host.close() ends the second window without reporting it.
  expect(allClosed).toHaveBeenCalledTimes(1)
})
