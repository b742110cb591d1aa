import { type RefObject, useEffect, useRef } from 'react'

/** Whether somebody still looks, for what comes back late. */
export function useIsMounted(): RefObject<boolean> {
  const isMounted = useRef(false)
  useEffect(() => {
    isMounted.current = true
    return () => {
      isMounted.current = false
    }
  }, [])
  return isMounted
}
