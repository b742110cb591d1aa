/*
 * Plays pages that end, crash or run side by side, to see which words survive. `loadPage` loads
 * the modules afresh, so each page has its own memory, while `localStorage` and `disk` outlast it
 * as they would in the browser and the main process. Most tests write on one page, take away its
 * timers or its storage, and read on the next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { UnsavedText } from '../../../shared/requests/index.ts'
import type { OwnUnsaved } from './unsaved-texts.ts'

/** What the main process has. */
const disk = vi.hoisted(() => new Map<string, UnsavedText>())
/**
 * Hoisted, because the mock factory runs before the rest of the module and needs it.
 */
const api = vi.hoisted(() => ({
  keepUnsavedTexts: vi.fn(async ({ texts }: { texts: UnsavedText[] }) => {
    // Whatever comes last under a key wins here, without a look at `keptAt`.
    for (const text of texts) disk.set(text.key, text)
  }),
  listUnsavedTexts: async () => [...disk.values()],
}))
vi.mock('../quill-vane.ts', () => ({ quillVane: api }))
beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  disk.clear()
  api.keepUnsavedTexts.mockClear()
})
afterEach(() => vi.useRealTimers())

/** The module as a page has it that was loaded just now. */
async function loadPage() {
  // Empties `waiting`, `homeless` and `latest` for the new page. The three imports follow one
  // reset, so they share the same instances.
  vi.resetModules()
  const [texts, { holdUnsaved }, storage] = await Promise.all([
    import('./unsaved-texts.ts'),
    import('./written-elsewhere.ts'),
    import('../account/account-storage.ts'),
  ])
  // Must come before the recall, which returns at once while nobody owns the storage.
  storage.selectAccountStorage('mei')
  await texts.recallUnsaved()
  return { ...texts, holdUnsaved, accountStorage: storage.accountStorage }
}
const storage = () => Object.keys(localStorage).map((key) => [key, localStorage.getItem(key)!] as const)
/** A killed browser loses what it has not written down. */
const forgetStorage = (earlier: ReturnType<typeof storage> = []) => {
  localStorage.clear()
  for (const [key, item] of earlier) localStorage.setItem(key, item)
}

test('whoever types without a pause loses no more than a second when the browser is killed', async () => {
  const page = await loadPage()
  for (let words = 1; words <= 25; words++) {
    page.keepUnsaved('idea', { words })
    await vi.advanceTimersByTimeAsync(100)
  }
  expect(page.readUnsaved('idea')?.value).toEqual({ words: 25 })
  // The first key sets the timer and later ones don't push it back. It fires at 1000 ms with 10
  // words and at 2000 ms with 20; words 21 to 25 are still waiting when the browser dies.
  expect(api.keepUnsavedTexts).toHaveBeenCalledTimes(2)
  forgetStorage()
  expect((await loadPage()).readUnsaved('idea')?.value).toEqual({ words: 20 })
})

test('a page that ends hands over what it still has', async () => {
  const page = await loadPage()
  const stop = page.keepUnsavedToTheEnd()
  page.keepUnsaved('idea', 'A lamp')
  window.dispatchEvent(new Event('pagehide'))
  // No await before this: the hand-over must reach the main process within the event itself, as a
  // page that ends may get no further turn.
  expect(disk.get('idea')?.json).toBe('"A lamp"')
  stop()
})

test('what was typed in the last moment of a page gets to the disk from the next one', async () => {
  // The first round leaves a key the disk has never had, the second a newer text than the disk's.
  // `recallUnsaved` finds these in two different places.
  for (const words of ['A lamp', 'A lamp burns']) {
    const page = await loadPage()
    page.keepUnsaved('idea', words)
    vi.clearAllTimers() // the page ends, and nobody hears its last words
    expect((await loadPage()).readUnsaved('idea')?.value).toBe(words)
    await vi.advanceTimersByTimeAsync(1000)
    forgetStorage()
    expect((await loadPage()).readUnsaved('idea')?.value).toBe(words)
  }
})

test('what was saved does not come back, whoever of the two has forgotten it', async () => {
  const page = await loadPage()
  page.keepUnsaved('idea', 'A lamp')
  await page.handOverUnsaved()
  const before = storage()

  page.dropUnsaved('idea')
  const after = storage()
  forgetStorage(after)
  const next = await loadPage()
  expect(next.readUnsaved('idea')).toBeUndefined()
  await next.handOverUnsaved()
  // Brings back the storage from before the drop. The disk holds a later time without a text, so
  // `meetOnDisk` removes the old words.
  forgetStorage(before)
  expect((await loadPage()).readUnsaved('idea')).toBeUndefined()
})

test('what another window is writing is no rest of a crash, until that window is gone', async () => {
  const [writing, other] = [await loadPage(), await loadPage()]
  const stop = writing.holdUnsaved('idea')
  writing.keepUnsaved('idea', 'A lamp')
  const later = await loadPage()
  // Holds are heard of with a delay, hence the polling. The writing window itself still sees its
  // words.
  await expect.poll(() => other.readUnsaved('idea')).toBeUndefined()
  expect(later.readUnsaved('idea')).toBeUndefined()
  expect(writing.readUnsaved('idea')?.value).toBe('A lamp')
  stop()
  await expect.poll(() => other.readUnsaved('idea')?.value).toBe('A lamp')
  expect(later.readUnsaved('idea')?.value).toBe('A lamp')
})

test('two windows that write in one form keep the words of both', async () => {
  const [mine, theirs] = [await loadPage(), await loadPage()].map((page) => page.ownUnsaved('idea')) as [
    OwnUnsaved,
    OwnUnsaved,
  ]
  mine.keep('A lamp')
  const leave = mine.hold()
  // 'idea' holds words this window has not begun with, so `keep` moves to a place beside it.
  theirs.keep('A storm')
  theirs.hold()
  mine.keep('A lamp burns')
  leave()
  theirs.keep('A storm comes')

  const page = await loadPage()
  const again = page.ownUnsaved('idea')
  await expect.poll(() => again.read()?.value).toBe('A lamp burns')
  // Held words are not offered by `read`, but `readOthers` lists them all the same.
  expect(again.readOthers()).toEqual(['A storm comes'])
  again.drop()
  expect(page.readUnsaved('idea')).toBeUndefined()
  expect(theirs.read()?.value).toBe('A storm comes')
})

test('the latest word wins also after the clock was set back', async () => {
  const page = await loadPage()
  page.keepUnsaved('idea', 'A lamp')
  await page.handOverUnsaved()
  // The recall takes `latest` from the disk, so the next text is stamped one above the earlier
  // time and not 0.
  vi.setSystemTime(0)
  const next = await loadPage()
  next.keepUnsaved('idea', 'A lamp burns')
  await next.handOverUnsaved()
  expect((await loadPage()).readUnsaved('idea')?.value).toBe('A lamp burns')
})

test('without room in the storage, or without an answer, a text is still known and handed over later', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const page = await loadPage()
  vi.spyOn(page.accountStorage, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  api.keepUnsavedTexts.mockRejectedValueOnce(new Error('UNKNOWN'))
  page.keepUnsaved('idea', 'A lamp')
  expect(page.readUnsaved('idea')?.value).toBe('A lamp')
  await page.handOverUnsaved()
  expect(disk.size).toBe(0)
  // The failed text waits 10 seconds for its next try, well within this minute.
  await vi.advanceTimersByTimeAsync(60_000)
  expect((await loadPage()).readUnsaved('idea')?.value).toBe('A lamp')
})
