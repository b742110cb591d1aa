import { type RefObject, useLayoutEffect, useRef } from 'react'
import { observeResize } from '../../../kit/index.ts'
import { scrollOwnerOf } from './scroll-owner.ts'

/** Where somebody was in what they have read last, for as long as the page is there. */
const positions = new Map<string, number>()
const MOST_POSITIONS = 40

const BY_READER = ['wheel', 'pointerdown', 'keydown'] as const

/** On what is still to be drawn, and will take more room then. */
export const DRAWING = 'data-report-drawing'

/**
 * For the element that is read: whoever comes back to it finds the line that they have left. It opens at its top otherwise.
 * What is still drawn moves the lines below it, so the place is held until all is there, or the reader scrolls on.
 */
export function useReadingPosition(identity: string): RefObject<HTMLDivElement | null> {
  const element = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const { current } = element
    const owner = scrollOwnerOf(current)
    if (!current || !owner) return
    // In the dock its lines have another width.
    const key = owner.matches('[data-app-main-scroll-container]') ? identity : `${identity} beside`
    const place = positions.get(key) ?? 0
    let isReturning = true
    const stopReturning = () => {
      isReturning = false
      stopWatching()
      for (const input of BY_READER) window.removeEventListener(input, stopReturning, true)
    }
    const goBack = () => {
      if (!isReturning) return
      owner.scrollTop = place
      if (!current.querySelector(`[${DRAWING}]`)) queueMicrotask(stopReturning)
    }
    let stopWatching = () => {}
    stopWatching = observeResize(current, goBack)
    for (const input of BY_READER) window.addEventListener(input, stopReturning, { capture: true })

    const remember = () => {
      if (isReturning) return
      positions.delete(key)
      positions.set(key, owner.scrollTop)
      if (positions.size > MOST_POSITIONS) positions.delete(positions.keys().next().value!)
    }
    owner.addEventListener('scroll', remember, { passive: true })
    return () => {
      stopReturning()
      owner.removeEventListener('scroll', remember)
    }
  }, [identity])
  return element
}
