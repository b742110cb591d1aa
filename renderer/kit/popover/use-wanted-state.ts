import { useLayoutEffect } from 'react'

interface Surface {
  isOpen: boolean
  show: () => void
  hide: () => void
}

/**
 * The owner has the last word: what the trigger or the browser did without consent is undone. An owner that
 * wants nothing leaves the surface to itself.
 */
export function useWantedState(isWanted: boolean | undefined, { isOpen, show, hide }: Surface): void {
  useLayoutEffect(() => {
    if (isWanted === undefined || isWanted === isOpen) return
    if (isWanted) show()
    else hide()
  }, [isWanted, isOpen, show, hide])
}
