/*
 * Measures an element while it is active and keeps a marker attribute on it up to date for style
 * rules to select. The first measurement runs in the layout effect, before the browser paints;
 * later ones follow resizes, content changes and loads, gathered into one per frame.
 */
import { useLayoutEffect, type RefObject } from 'react'
import { observeResize } from '../hooks/resize.ts'

/** Marks an element with `data-overflowing` while its content needs more room than it has in the window. */
export function useOverflowMark(elementRef: RefObject<HTMLElement | null>, isActive: boolean): void {
  useLayoutEffect(() => {
    const element = elementRef.current
    if (!isActive || !element) return undefined
    const measure = () => {
      const { top, bottom } = element.getBoundingClientRect()
      // One pixel of difference is tolerated: 301 of content in 300 is not marked, 302 is.
      // Reaching past the top or bottom of the window counts even when nothing overflows inside.
      const isTooTall =
        element.scrollHeight > element.clientHeight + 1 || top < 0 || bottom > window.innerHeight
      const isTooWide = element.scrollWidth > element.clientWidth + 1
      element.toggleAttribute('data-overflowing', isTooTall || isTooWide)
    }
    let frame = 0
    const measureSoon = () => {
      // Replaces the frame already waiting, so a burst of changes ends in a single measurement.
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(measure)
    }
    measure()
    const stop = new AbortController()
    const { signal } = stop
    const unobserve = observeResize(element, measureSoon)
    const mutations = new MutationObserver(measureSoon)
    mutations.observe(element, { childList: true, characterData: true, subtree: true })
    // Pictures do not bubble their arrival.
    element.addEventListener('load', measureSoon, { capture: true, signal })
    window.addEventListener('resize', measureSoon, { signal })
    window.visualViewport?.addEventListener('resize', measureSoon, { signal })
    return () => {
      cancelAnimationFrame(frame)
      stop.abort()
      unobserve()
      mutations.disconnect()
    }
  }, [elementRef, isActive])
}
