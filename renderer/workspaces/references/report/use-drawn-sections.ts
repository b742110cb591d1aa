import { useCallback, useEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import { drawAside } from '../../../shell/index.ts'

/**
 * The first picture of a long report waits for none of its texts: they follow one by one. `drawAll` is for whoever wants to
 * go to one of them now.
 */
export function useDrawnSections(total: number): { drawn: number; drawAll: () => void } {
  const [drawn, setDrawn] = useState(0)
  useEffect(() => {
    if (drawn < total) return drawAside(() => setDrawn((count) => count + 1))
  }, [drawn, total])
  const drawAll = useCallback(() => flushSync(() => setDrawn(total)), [total])
  return { drawn, drawAll }
}
