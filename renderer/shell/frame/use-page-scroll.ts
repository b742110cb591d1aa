import { useRouter } from '@tanstack/react-router'
import { useEffect } from 'react'
import { isOtherScreen, keepsPlace } from './screens.ts'

/** The element in which pages stand and scroll. */
export const mainArea = () => document.querySelector<HTMLElement>('[data-app-main-scroll-container]')

/** A page opens at its top, and going back finds it where the author had scrolled to. */
export function usePageScroll(): void {
  const router = useRouter()
  useEffect(() => {
    /** By entry of the window's history. */
    const places = new Map<string | undefined, number>()
    let stopScrolling = () => {}
    const stops = [
      router.subscribe('onBeforeLoad', ({ fromLocation }) => {
        stopScrolling()
        places.set(fromLocation?.state.__TSR_key, mainArea()?.scrollTop ?? 0)
      }),
      router.subscribe('onRendered', (move) => {
        const area = mainArea()
        const { toLocation } = move
        if (!area || !isOtherScreen(router, move) || keepsPlace(router, toLocation)) return
        stopScrolling = scrollTo(area, places.get(toLocation.state.__TSR_key) ?? 0)
      }),
    ]
    return () => {
      stopScrolling()
      for (const stop of stops) stop()
    }
  }, [router])
}

const BY_AUTHOR = ['wheel', 'pointerdown', 'keydown'] as const

/** What a page still waits for may make it long enough only later; until then the author can scroll by themselves. */
function scrollTo(area: HTMLElement, top: number): () => void {
  const growth = new MutationObserver(() => scroll())
  const stop = () => {
    growth.disconnect()
    for (const input of BY_AUTHOR) area.removeEventListener(input, stop)
  }
  const scroll = () => {
    area.scrollTo({ top })
    if (area.scrollTop + 1 >= top) stop()
  }
  growth.observe(area, { childList: true, subtree: true })
  for (const input of BY_AUTHOR) area.addEventListener(input, stop, { passive: true })
  scroll()
  return stop
}
