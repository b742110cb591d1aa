import { type ReactNode, useEffect, useState } from 'react'

const DELAY_MS = 150

/** For what says that something is on its way: nothing flashes for what is there in a moment. */
export function Delayed({ children }: { children: ReactNode }) {
  const [isDue, setDue] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setDue(true), DELAY_MS)
    return () => clearTimeout(timer)
  }, [])
  return isDue ? children : null
}
