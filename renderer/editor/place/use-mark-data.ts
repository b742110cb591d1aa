import { useEffect } from 'react'
import type { Read } from '../../shell/index.ts'

const RETRY_MS = 10_000

/**
 * What marks are made of. Nobody misses marks that never came, so what could not be read is asked for again until it is
 * there. `what` names it for whoever looks into the page's messages.
 */
export function useMarkData<Value>(
  what: string,
  { value, error, refresh }: Pick<Read<Value>, 'value' | 'error' | 'refresh'>,
): Value | undefined {
  const failure = value === undefined ? error : undefined
  useEffect(() => {
    if (failure === undefined) return undefined
    console.error(`[editor] There are no marks: ${what} could not be read.`, failure)
    const retry = setTimeout(() => void refresh(), RETRY_MS)
    return () => clearTimeout(retry)
  }, [failure, what, refresh])
  return value
}
