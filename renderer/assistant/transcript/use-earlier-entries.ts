import { type RefObject, useEffect, useMemo, useReducer, useState } from 'react'
import { flushSync } from 'react-dom'

/** Enough to fill the pane; the first words must not wait for those above them. */
const FIRST = 8
const STEP = 2
/** Until what could not be read is asked for again: otherwise the conversation would seem to begin there. */
const RETRY_MS = 2000

/**
 * What to draw of a long list that is read from its end: the end at once, and what stands above it bit by bit, whenever
 * the page has nothing else to do.
 */
export function useEarlierEntries<Entry extends { key: string }>(
  entries: readonly Entry[],
  scroller: RefObject<HTMLElement | null>,
  /** Fetches what is before the first entry; absent when there is nothing. */
  loadOlder?: () => Promise<void>,
): readonly Entry[] {
  const [firstKey, setFirstKey] = useState<string>()
  const [failures, tryAgain] = useReducer((count: number) => count + 1, 0)
  const known = entries.findIndex(({ key }) => key === firstKey)
  const start = known >= 0 ? known : Math.max(0, entries.length - FIRST)
  const nextKey = start > 0 ? entries[Math.max(0, start - STEP)]?.key : undefined
  const isLoadingDue = start === 0 && entries.length > 0 && loadOlder !== undefined

  useEffect(() => {
    if (nextKey === undefined && !isLoadingDue) return undefined
    const idle = requestIdleCallback(() => {
      if (nextKey === undefined) loadOlder?.().catch(() => setTimeout(tryAgain, RETRY_MS))
      else showAbove(scroller.current, () => flushSync(() => setFirstKey(nextKey)))
    })
    return () => cancelIdleCallback(idle)
  }, [nextKey, isLoadingDue, loadOlder, scroller, failures])

  // Until somebody has scrolled or the list has grown upwards, it begins where it did at first.
  if (known < 0 && entries.length > 0) setFirstKey(entries[start]?.key)
  return useMemo(() => entries.slice(start), [entries, start])
}

/** The browser keeps what is on screen in its place when something appears above it, but not at the very top. */
function showAbove(scroller: HTMLElement | null, show: () => void): void {
  const heightBefore = scroller?.scrollTop === 0 ? scroller.scrollHeight : undefined
  show()
  if (scroller && heightBefore !== undefined) scroller.scrollTop = scroller.scrollHeight - heightBefore
}
