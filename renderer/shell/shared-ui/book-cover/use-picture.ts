import { useEffect, useState } from 'react'

const RETRY_MS = 60_000

/** Whether a picture can't be had just now. It may still be on its way from another computer, so it is asked for again. */
export function usePicture(url: string | null | undefined): { isMissing: boolean; onError: () => void } {
  const [missing, setMissing] = useState<string>()
  useEffect(() => {
    if (missing === undefined) return
    const timer = setTimeout(() => setMissing(undefined), RETRY_MS)
    return () => clearTimeout(timer)
  }, [missing])
  return { isMissing: !url || url === missing, onError: () => setMissing(url ?? undefined) }
}
