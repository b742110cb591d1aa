import { startTransition, useEffect, useMemo, useState } from 'react'
import { compareProse, type ProseRow } from './compute-prose-diff.ts'

/** So long the page may stand still for a comparison before it draws and listens again. */
const SLICE_MS = 16

/** What became of `before`. Undefined while a text that was mostly written anew is still being compared. */
export function useProseRows(before: string, after: string): ProseRow[] | undefined {
  const comparison = useMemo(() => startComparison(before, after), [before, after])
  const [finished, setFinished] = useState<typeof comparison>()
  useEffect(() => {
    if (comparison.isDone) return
    let timer = setTimeout(function work() {
      comparison.work()
      // Thousands of pieces are drawn in slices, too.
      if (comparison.isDone) startTransition(() => setFinished(comparison))
      else timer = setTimeout(work)
    })
    return () => clearTimeout(timer)
  }, [comparison])
  return comparison.isDone || finished === comparison ? comparison.rows : undefined
}

/** Nearly every comparison is done in its first slice, and then stands in the first picture. */
function startComparison(before: string, after: string) {
  const found = compareProse(before, after)
  const comparison = {
    rows: [] as ProseRow[],
    isDone: false,
    work() {
      const end = performance.now() + SLICE_MS
      do {
        const { done, value } = found.next()
        if (done) comparison.isDone = true
        else if (value) comparison.rows.push({ id: comparison.rows.length, ...value })
      } while (!comparison.isDone && performance.now() < end)
    },
  }
  comparison.work()
  return comparison
}
