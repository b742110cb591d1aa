import { useEffect, useState } from 'react'

/** The time, moving on every minute: what the page says of today stays true while it stands open. */
export function useClock(): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 60_000)
    return () => clearInterval(timer)
  }, [])
  return now
}
