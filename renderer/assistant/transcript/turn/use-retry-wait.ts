import { useEffect, useState } from 'react'
import type { RetryWait } from '../../../../shared/assistant/turn/index.ts'

const GRACE_MS = 2000

/** The wait for another attempt, until that attempt is well under way. */
export function useRetryWait(wait: RetryWait | null): RetryWait | null {
  const [over, setOver] = useState<RetryWait | null>(null)
  useEffect(() => {
    if (!wait) return undefined
    const timer = setTimeout(
      () => setOver(wait),
      Math.max(0, wait.since + wait.delayMs + GRACE_MS - Date.now()),
    )
    return () => clearTimeout(timer)
  }, [wait])
  return wait === over ? null : wait
}
