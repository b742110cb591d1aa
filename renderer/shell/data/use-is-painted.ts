import { startTransition, useEffect, useState } from 'react'

/**
 * False until what was drawn stands on the screen: whatever nobody needs before they have seen it can wait so long.
 * While `isDrawn` is false, there is nothing to see yet.
 */
export function useIsPainted(isDrawn = true): boolean {
  const [isPainted, setPainted] = useState(false)
  useEffect(() => {
    if (!isDrawn) return undefined
    let timer: ReturnType<typeof setTimeout>
    const frame = requestAnimationFrame(() => {
      // The frame is painted once its callbacks are done.
      timer = setTimeout(() => startTransition(() => setPainted(true)))
    })
    return () => {
      cancelAnimationFrame(frame)
      clearTimeout(timer)
    }
  }, [isDrawn])
  return isPainted
}
