import { useCallback, useSyncExternalStore } from 'react'
import { type BookCoverReference, RANKED_BOOKS } from '../../../../shared/research/index.ts'
import { quillVane } from '../../../shell/index.ts'

// Pictures are asked for when their books come into sight, many at once, and each one once: what is known stands here, and
// not in a list that goes when one of its charts is opened.

/** A picture's address, null for a book that has none, or how far the question is. */
type Known = { url: string | null } | 'asked' | 'failed'

/** By book and revision of its picture. */
const covers = new Map<string, Known>()
const listeners = new Set<() => void>()
const subscribe = (listener: () => void) => {
  listeners.add(listener)
  return () => listeners.delete(listener)
}
const tell = () => {
  for (const listener of listeners) listener()
}

/** Time in which those that come into sight together meet. */
const GATHER_MS = 30
/** From cover to book, in the order in which they have come. */
const queue = new Map<string, string>()
let timer: ReturnType<typeof setTimeout> | undefined

function ask(key: string, bookId: string): void {
  if (covers.has(key)) return
  covers.set(key, 'asked')
  queue.set(key, bookId)
  timer ??= setTimeout(() => void send(), GATHER_MS)
}

async function send(): Promise<void> {
  const batch = [...queue].slice(0, RANKED_BOOKS)
  for (const [key] of batch) queue.delete(key)
  timer = queue.size ? setTimeout(() => void send(), GATHER_MS) : undefined
  const bookIds = [...new Set(batch.map(([, bookId]) => bookId))]
  const found = await quillVane.loadBookCovers({ bookIds }).catch((): Record<string, string | null> => ({}))
  for (const [key, bookId] of batch) {
    const url = found[bookId]
    covers.set(key, url === undefined ? 'failed' : { url })
  }
  tell()
}

/** A screen's height is seldom more than some rows: they are asked for before they are seen. */
const MARGIN = '100px'
const wanted = new WeakMap<Element, () => void>()
let observer: IntersectionObserver | undefined

function whenInSight(element: Element, onSight: () => void): () => void {
  observer ??= new IntersectionObserver(
    (entries) => {
      for (const { isIntersecting, target } of entries) if (isIntersecting) wanted.get(target)?.()
    },
    { rootMargin: MARGIN, scrollMargin: MARGIN } as IntersectionObserverInit,
  )
  wanted.set(element, onSight)
  observer.observe(element)
  return () => observer?.unobserve(element)
}

/** The picture of a ranked book. `observe` is for the element that shows it. */
export function useRankingCover(bookId: string, cover: BookCoverReference | null) {
  const key = cover && `${bookId}:${cover.assetId}:${cover.coverRevision}`
  const known = useSyncExternalStore(subscribe, () => (key === null ? undefined : covers.get(key)))
  const isWanted = key !== null && known === undefined
  const observe = useCallback(
    (element: Element | null) => {
      if (element && isWanted) return whenInSight(element, () => ask(key, bookId))
      return undefined
    },
    [key, bookId, isWanted],
  )
  const url = typeof known === 'object' ? known.url : null
  return { url, isLoading: isWanted || known === 'asked', observe }
}

/** Whether a picture could not be had, and how to ask again. */
export function useFailedCovers() {
  const hasFailed = useSyncExternalStore(subscribe, () => [...covers.values()].includes('failed'))
  const retry = useCallback(() => {
    for (const [key, known] of covers) if (known === 'failed') covers.delete(key)
    tell()
  }, [])
  return { hasFailed, retry }
}
