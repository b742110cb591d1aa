import { useCallback, useLayoutEffect, useMemo, useRef, useState, type RefObject } from 'react'
import { flushSync } from 'react-dom'
import { useLatest } from '../../hooks/latest.ts'
import { observeResize } from '../../hooks/resize.ts'
import { createRowHeights, type RowRange } from './row-heights.ts'
import { findScroller, measureVisiblePart } from './visible-part.ts'

interface WindowedRowsOptions {
  count: number
  /** The usual height of a row in CSS pixels, until rows have been measured. */
  rowHeight: number
  /** Rows that are drawn wherever the list stands: whatever names a row needs it in the page. */
  keep?: readonly number[]
}

/** A stretch of the list: rows to draw, or rows for which an empty element holds the room. */
export type ListPart = RowRange & { isDrawn: boolean }

interface WindowedRows<List extends HTMLElement> {
  /** The element whose content the rows are. */
  listRef: RefObject<List | null>
  /** The whole list, from top to bottom. */
  parts: readonly ListPart[]
  /** The room that rows take, in CSS pixels. */
  heightOf: (rows: RowRange) => number
  /** Belongs on the element of each row. */
  rowProps: (index: number) => { 'data-list-row': number }
}

/** Up to here a list is drawn whole: leaving rows out would save less than it costs. */
const SHORT_LIST = 60
/** How far down rows are drawn at first, before anything could be measured. */
const FIRST_PX = 960
/** How far beyond the visible part rows are drawn, and how little of that may be left before more are. */
const MARGIN_PX = 480
const RESERVE_PX = 160

/**
 * Draws of a long list only what can be seen, a margin around it, and the rows that must stay: those named in
 * `keep`, and the one with focus. Rows stand in the flow of the page and may have any height.
 */
export function useWindowedRows<List extends HTMLElement = HTMLElement>({
  count,
  rowHeight,
  keep = [],
}: WindowedRowsOptions): WindowedRows<List> {
  const listRef = useRef<List>(null)
  const [heights] = useState(() => createRowHeights(rowHeight))
  const [drawn, setDrawn] = useState<RowRange>({ from: 0, to: Math.ceil(FIRST_PX / rowHeight) })
  const [focusedRow, setFocusedRow] = useState(-1)
  const [, setAverageVersion] = useState(0)
  const isWindowed = count > SHORT_LIST
  const latest = useLatest({ count, drawn })

  /** Answers the rows to draw now, or nothing while those that are drawn will do. */
  const findMissingRows = useCallback(
    (list: List, scroller: Element | undefined): RowRange | undefined => {
      const { count: rowCount, drawn: current } = latest.current
      const { start, end } = measureVisiblePart(list, scroller)
      const needed = heights.rowsIn({ start: start - RESERVE_PX, end: end + RESERVE_PX }, rowCount)
      if (needed.from >= current.from && needed.to <= current.to) return undefined
      return heights.rowsIn({ start: start - MARGIN_PX, end: end + MARGIN_PX }, rowCount)
    },
    [heights, latest],
  )

  useLayoutEffect(() => {
    const list = listRef.current
    if (!isWindowed || !list) return undefined
    const scroller = findScroller(list)
    const follow = () => {
      const rows = findMissingRows(list, scroller)
      // At once: the browser paints the new position right after this event.
      if (rows) flushSync(() => setDrawn(rows))
    }
    const followScroll = ({ target }: Event) => {
      if (target instanceof Node && target.contains(list)) follow()
    }
    const followFocus = ({ target }: FocusEvent) => {
      const row = target instanceof Element ? target.closest<HTMLElement>('[data-list-row]') : null
      setFocusedRow(Number(row?.dataset.listRow ?? -1))
    }
    const stop = new AbortController()
    const { signal } = stop
    document.addEventListener('scroll', followScroll, { capture: true, passive: true, signal })
    window.addEventListener('resize', follow, { signal })
    list.addEventListener('focusin', followFocus, { signal })
    list.addEventListener('focusout', () => setFocusedRow(-1), { signal })
    let isFirstReport = true
    const endResize = observeResize(scroller ?? document.documentElement, () => {
      if (!isFirstReport) follow()
      isFirstReport = false
    })
    return () => {
      stop.abort()
      endResize()
    }
  }, [isWindowed, findMissingRows])

  useLayoutEffect(() => {
    const list = listRef.current
    if (!isWindowed || !list) return
    const rows = [...list.querySelectorAll<HTMLElement>('[data-list-row]')]
    // Not the box on the screen: the list may be growing into place.
    const hasNewAverage = heights.note(
      rows.map((row) => [Number(row.dataset.listRow), row.offsetHeight] as const),
    )
    if (hasNewAverage) setAverageVersion((version) => version + 1)
    const missing = findMissingRows(list, findScroller(list))
    if (missing) setDrawn(missing)
  }, [isWindowed, count, drawn, heights, findMissingRows])

  const parts = isWindowed
    ? divide(drawn, [...keep, focusedRow], count)
    : [{ from: 0, to: count, isDrawn: true }]
  const rowProps = useMemo(() => (index: number) => ({ 'data-list-row': index }), [])
  return { listRef, parts, heightOf: heights.heightOf, rowProps }
}

/** Puts the drawn rows and the single ones beside them in order, and what lies between them. */
function divide(drawn: RowRange, single: readonly number[], count: number): ListPart[] {
  const to = Math.min(drawn.to, count)
  const from = Math.min(drawn.from, to)
  const ranges = [...new Set(single)]
    .filter((index) => index >= 0 && index < count && (index < from || index >= to))
    .map((index) => ({ from: index, to: index + 1 }))
  if (from < to) ranges.push({ from, to })
  ranges.sort((one, other) => one.from - other.from)

  const parts: ListPart[] = []
  let reached = 0
  for (const range of ranges) {
    if (range.from > reached) parts.push({ from: reached, to: range.from, isDrawn: false })
    parts.push({ ...range, isDrawn: true })
    reached = range.to
  }
  if (reached < count) parts.push({ from: reached, to: count, isDrawn: false })
  return parts
}
