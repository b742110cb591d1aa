import type { Stretch } from './visible-part.ts'

/** Rows from the first to before the last. */
export interface RowRange {
  from: number
  to: number
}

/** The heights of the rows seen so far; every other row counts as high as these are on average. */
interface RowHeights {
  heightOf: (rows: RowRange) => number
  /** The rows that reach into a stretch. */
  rowsIn: (stretch: Stretch, count: number) => RowRange
  /** Answers whether the rows not seen yet count differently now. */
  note: (heights: Iterable<readonly [index: number, height: number]>) => boolean
}

export function createRowHeights(estimate: number): RowHeights {
  const measured: number[] = []
  let average = estimate
  let hasMeasured = false
  const height = (index: number) => measured[index] ?? average

  return {
    heightOf: ({ from, to }) => {
      let sum = 0
      for (let index = from; index < to; index++) sum += height(index)
      return sum
    },
    rowsIn: ({ start, end }, count) => {
      let from = 0
      let top = 0
      while (from < count - 1 && top + height(from) <= start) top += height(from++)
      let to = from
      while (to < count && top < end) top += height(to++)
      return { from, to: Math.max(to, from + 1) }
    },
    note: (heights) => {
      const seen: number[] = []
      for (const [index, rowHeight] of heights) {
        // An element that is not laid out has no height, and says nothing about the row.
        if (rowHeight === 0) continue
        measured[index] = rowHeight
        seen.push(rowHeight)
      }
      if (hasMeasured || seen.length === 0) return false
      hasMeasured = true
      const before = average
      average = seen.reduce((sum, rowHeight) => sum + rowHeight, 0) / seen.length
      return Math.abs(average - before) > 0.5
    },
  }
}
