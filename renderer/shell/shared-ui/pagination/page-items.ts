type PageItem = number | 'gap'

/**
 * The page buttons of a pager: every page while there are at most seven; else the first, the last and a run
 * around the current one, seven slots in all.
 */
export function pageItems(page: number, total: number): PageItem[] {
  if (total <= 7) return range(1, total)
  const start = Math.max(2, Math.min(page - 1, total - 4))
  const end = Math.min(total - 1, Math.max(page + 1, 5))
  return [1, ...gapIf(start > 2), ...range(start, end), ...gapIf(end < total - 1), total]
}

const gapIf = (isNeeded: boolean): 'gap'[] => (isNeeded ? ['gap'] : [])

function range(first: number, last: number): number[] {
  return Array.from({ length: last - first + 1 }, (_, index) => first + index)
}
