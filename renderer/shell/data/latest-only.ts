/**
 * Wraps a request whose answers may overtake each other: only the latest call's value is applied, and only
 * its failure is reported. `invalidate` makes every call in flight stale.
 */
export function createLatestOnlyFetcher<Args extends unknown[], Value>(
  fetchValue: (...args: Args) => Promise<Value>,
  apply: (value: Value, ...args: Args) => void,
  onError?: (error: unknown, ...args: Args) => void,
): ((...args: Args) => Promise<Value | undefined>) & { invalidate(): void } {
  let latest = 0
  const fetchLatest = async (...args: Args): Promise<Value | undefined> => {
    const call = ++latest
    try {
      const value = await fetchValue(...args)
      if (call !== latest) return undefined
      apply(value, ...args)
      return value
    } catch (error) {
      if (call === latest) onError?.(error, ...args)
      return undefined
    }
  }
  return Object.assign(fetchLatest, {
    invalidate: () => {
      latest += 1
    },
  })
}
