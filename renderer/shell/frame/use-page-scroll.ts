import { useRouter } from '@tanstack/react-router'
import { useEffect } from 'react'

/** The element in which pages stand and scroll. */
export const mainArea = () => document.querySelector<HTMLElement>('[data-app-main-scroll-container]')

/** A page opens at its top, and going back finds it where the author had scrolled to. */
export function usePageScroll(): void {
  const router = useRouter()
  useEffect(() => {
    /** By entry of the window's history. */
    const places = new Map<string | undefined, number>()
    const stops = [
      router.subscribe('onBeforeLoad', ({ fromLocation }) => {
        places.set(fromLocation?.state.__TSR_key, mainArea()?.scrollTop ?? 0)
      }),
      router.subscribe('onRendered', ({ toLocation, pathChanged }) => {
        if (pathChanged) mainArea()?.scrollTo({ top: places.get(toLocation.state.__TSR_key) ?? 0 })
      }),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }, [router])
}
