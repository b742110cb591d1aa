import { useCallback, useLayoutEffect, useRef } from 'react'

interface HighlightedOptionScrollOptions {
  isOpen: boolean
  highlightedIndex: number
  setHighlightedIndex: (index: number) => void
  getOptionId: (index: number) => string
  itemCount: number
}

/**
 * Keeps the highlighted option in view. Answers the function by which the pointer highlights: what it points
 * at is in view already, and scrolling would put another option under it.
 */
export function useHighlightedOptionScroll({
  isOpen,
  highlightedIndex,
  setHighlightedIndex,
  getOptionId,
  itemCount,
}: HighlightedOptionScrollOptions): (index: number) => void {
  const isFromHover = useRef(false)

  useLayoutEffect(() => {
    if (isFromHover.current) {
      isFromHover.current = false
      return
    }
    if (!isOpen || highlightedIndex < 0) return
    document.getElementById(getOptionId(highlightedIndex))?.scrollIntoView({ block: 'nearest' })
  }, [isOpen, highlightedIndex, getOptionId, itemCount])

  return useCallback(
    (index) => {
      if (index === highlightedIndex) return
      isFromHover.current = true
      setHighlightedIndex(index)
    },
    [highlightedIndex, setHighlightedIndex],
  )
}
