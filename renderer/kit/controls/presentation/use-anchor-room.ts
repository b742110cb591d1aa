import { useCallback, useEffect, useState, type RefObject } from 'react'
import type { LayerPlacement } from '../../layers/position.ts'

/**
 * How high a floating list may be, in CSS pixels: as high as there is room on the roomier side of its anchor.
 * So it fits on one side at least, and the browser finds that side without a second layout. Measure before the
 * list is drawn, while the page is laid out already.
 */
export function useAnchorRoom(
  anchorRef: RefObject<Element | null>,
  placement: LayerPlacement,
  isOpen: boolean,
): { room: number | undefined; measureRoom: () => void } {
  const [room, setRoom] = useState<number>()
  const measureRoom = useCallback(() => {
    if (anchorRef.current) setRoom(roomBeside(anchorRef.current, placement))
  }, [anchorRef, placement])

  useEffect(() => {
    if (!isOpen) return undefined
    window.addEventListener('resize', measureRoom)
    return () => window.removeEventListener('resize', measureRoom)
  }, [isOpen, measureRoom])

  return { room, measureRoom }
}

function roomBeside(anchor: Element, placement: LayerPlacement): number {
  const { top, bottom } = anchor.getBoundingClientRect()
  const isStacked = placement === 'above' || placement === 'below'
  return isStacked ? Math.max(top, window.innerHeight - bottom) : Math.max(bottom, window.innerHeight - top)
}
