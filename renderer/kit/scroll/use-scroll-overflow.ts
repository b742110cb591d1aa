/*
 * Keeps three flags on how a sideways strip overflows, for the component that binds `scrollRef` to
 * its element. Binding adds a scroll listener and a resize observer, which both run the same
 * measurement. Binding another element, or null on unmount, first lets go of the old pair through
 * `release`.
 */
import { useCallback, useRef, useState, type RefCallback } from 'react'
import { observeResize } from '../hooks/resize.ts'

interface ScrollOverflow {
  overflowStart: boolean
  overflowEnd: boolean
  hasOverflow: boolean
}

const NONE: ScrollOverflow = { overflowStart: false, overflowEnd: false, hasOverflow: false }

/** Tells on which side a strip that scrolls sideways goes on. */
export function useScrollOverflow(): ScrollOverflow & { scrollRef: RefCallback<HTMLElement> } {
  const [overflow, setOverflow] = useState(NONE)
  const release = useRef<(() => void) | undefined>(undefined)

  const scrollRef = useCallback((element: HTMLElement | null) => {
    release.current?.()
    release.current = undefined
    if (!element) return

    const measure = () => {
      const next = measureEdges(element)
      // Scroll events come in quick succession; answering the old object lets React skip the
      // update while no flag has flipped.
      setOverflow((last) =>
        last.overflowStart === next.overflowStart &&
        last.overflowEnd === next.overflowEnd &&
        last.hasOverflow === next.hasOverflow
          ? last
          : next,
      )
    }
    element.addEventListener('scroll', measure, { passive: true })
    const endResize = observeResize(element, measure)
    release.current = () => {
      element.removeEventListener('scroll', measure)
      endResize()
    }
  }, [])

  return { scrollRef, ...overflow }
}

/** Right-to-left content reports negative positions. */
function measureEdges({ scrollLeft, scrollWidth, clientWidth }: HTMLElement): ScrollOverflow {
  // With a scroll width of 500 and a client width of 200, position 299 already counts as the end,
  // since 299 < 299 fails.
  const position = Math.abs(scrollLeft)
  return {
    overflowStart: position > 1,
    overflowEnd: position < scrollWidth - clientWidth - 1,
    hasOverflow: scrollWidth > clientWidth + 1,
  }
}
