import { useEffect, useState } from 'react'

/** The author's clock. */
export interface Clock {
  now: number
  timeZone: string
}

const readClock = (): Clock => ({
  now: Date.now(),
  timeZone: Intl.DateTimeFormat().resolvedOptions().timeZone,
})

/** Moves on every minute: what the page says of today stays true while it stands open. */
export function useClock(): Clock {
  const [clock, setClock] = useState(readClock)
  useEffect(() => {
    const timer = setInterval(() => setClock(readClock()), 60_000)
    return () => clearInterval(timer)
  }, [])
  return clock
}
