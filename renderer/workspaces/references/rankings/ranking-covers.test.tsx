import { act, cleanup, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { RankingEntry } from '../../../../shared/research/index.ts'
import { RankingCover } from './ranking-cover.tsx'
import { useFailedCovers } from './ranking-covers.ts'

/**
 * Hoisted because vi.mock is moved above the imports and its factory needs this function.
 */
const loadBookCovers = vi.hoisted(() => vi.fn())
vi.mock('../../../shell/quill-vane.ts', () => ({ quillVane: { loadBookCovers } }))

/** Lets the test say what has come into sight. */
let look: (targets: Element[]) => void
// The store creates its observer at first use and keeps it, so this class is in place in time and
// one instance serves both tests.
vi.stubGlobal(
  'IntersectionObserver',
  class {
    readonly #observed = new Set<Element>()
    constructor(callback: (entries: { isIntersecting: boolean; target: Element }[]) => void) {
      // Elements that are no longer observed are left out, as a real observer would do. Without
      // this the test could not tell whether covers stop watching once they are known.
      look = (targets) =>
        callback(
          targets
            .filter((one) => this.#observed.has(one))
            .map((target) => ({ isIntersecting: true, target })),
        )
    }
    observe(element: Element) {
      this.#observed.add(element)
    }
    unobserve(element: Element) {
      this.#observed.delete(element)
    }
  },
)

/**
 * Without a revision the book has no cover at all, and so nothing to ask for.
 */
const book = (bookId: string, coverRevision?: number) =>
  ({
    bookId,
    cover: coverRevision === undefined ? null : { assetId: `of-${bookId}`, coverRevision },
  }) as RankingEntry

function Books({ books }: { books: RankingEntry[] }) {
  const { hasFailed, retry } = useFailedCovers()
  return (
    <>
      {books.map((entry) => (
        <RankingCover key={entry.bookId} entry={entry} className="" />
      ))}
      {hasFailed && <button onClick={retry}>again</button>}
    </>
  )
}
const slots = () => [...document.querySelectorAll('[data-book-cover]')]
const pictures = () => [...document.querySelectorAll('img')].map((img) => img.getAttribute('src'))
const scrollThrough = () =>
  act(async () => {
    look(slots())
    // Long enough for two batches, which leave 30 milliseconds apart.
    await vi.advanceTimersByTimeAsync(100)
  })
const asked = () => loadBookCovers.mock.calls.map(([{ bookIds }]) => bookIds as string[])

afterEach(cleanup)
beforeEach(() => {
  vi.useFakeTimers()
  loadBookCovers.mockReset()
  loadBookCovers.mockImplementation(async ({ bookIds }: { bookIds: string[] }) =>
    Object.fromEntries(bookIds.map((id) => [id, `media://${id}`])),
  )
})

test('however often books pass by, each picture is asked for once, fifty at a time', async () => {
  const books = Array.from({ length: 60 }, (_, index) => book(`a${index}`, 1))
  const { unmount } = render(<Books books={[...books, book('bare')]} />)
  await scrollThrough()
  await scrollThrough()
  // The 60 covers leave as 50 and 10. The second pass adds no call, and the book without a cover
  // is never asked for.
  expect(asked().map(({ length }) => length)).toEqual([50, 10])
  expect(pictures()).toHaveLength(60)

  // A chart is opened and closed again, and one book has a new picture.
  unmount()
  render(<Books books={[book('a0', 2), ...books.slice(1)]} />)
  await scrollThrough()
  // The revision is part of the key, so only the changed cover is unknown; the other 59 are
  // answered from the store after the remount.
  expect(asked().slice(2)).toEqual([['a0']])
})

test('only what could not be had is asked for again, when the author wants it', async () => {
  // For b2, null is an answer: it has no picture. b3 is missing from the reply and counts as
  // failed.
  loadBookCovers.mockResolvedValueOnce({ b1: 'media://b1', b2: null })
  render(<Books books={[book('b1', 1), book('b2', 1), book('b3', 1)]} />)
  await scrollThrough()
  expect(pictures()).toEqual(['media://b1'])
  // The first retry is rejected, which leaves b3 failed and the button in place. The second falls
  // back to the default loader and succeeds.
  loadBookCovers.mockRejectedValueOnce(new Error('offline'))
  for (const bookIds of [['b3'], ['b3']]) {
    act(() => screen.getByText('again').click())
    await scrollThrough()
    expect(asked().at(-1)).toEqual(bookIds)
  }
  expect(pictures()).toEqual(['media://b1', 'media://b3'])
  expect(screen.queryByText('again')).toBeNull()
})
