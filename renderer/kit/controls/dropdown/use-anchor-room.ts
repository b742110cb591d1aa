import { useLayoutEffect, type RefObject } from 'react'
import type { LayerPlacement } from '../../layers/position.ts'

/**
 * Tells a floating list how high it may be: as high as there is room on the roomier side of its anchor. So it
 * fits on one side at least, and the browser finds that side without a second layout. The list reads it as
 * `--_anchor-room` in its `maxHeight`.
 */
export function useAnchorRoom(
  listRef: RefObject<HTMLElement | null>,
  getAnchor: () => Element | null | undefined,
  placement: LayerPlacement,
  isOpen: boolean,
): void {
  useLayoutEffect(() => {
    const list = listRef.current
    if (!isOpen || !list) return undefined
    const measure = () => {
      const anchor = getAnchor()
      if (anchor) list.style.setProperty('--_anchor-room', `${roomBeside(anchor, placement)}px`)
    }
    measure()
    window.addEventListener('resize', measure)
    return () => window.removeEventListener('resize', measure)
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- the anchor is looked up when it is measured
  }, [listRef, placement, isOpen])
}

function roomBeside(anchor: Element, placement: LayerPlacement): number {
  const { top, bottom } = anchor.getBoundingClientRect()
  const isStacked = placement === 'above' || placement === 'below'
  return isStacked ? Math.max(top, window.innerHeight - bottom) : Math.max(bottom, window.innerHeight - top)
}
