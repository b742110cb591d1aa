import { useLayoutEffect, useState, type ReactNode, type RefObject } from 'react'
import { observeScrollArea } from '../../scroll/observe-scroll-area.ts'

/** Whether an open menu has more entries than it can show at once. */
export function useMenuOverflow(
  menuRef: RefObject<HTMLElement | null>,
  content: ReactNode,
  isOpen: boolean,
): boolean {
  const [isOverflowing, setOverflowing] = useState(false)

  useLayoutEffect(() => {
    const menu = menuRef.current
    if (isOpen && menu) setOverflowing(exceedsBox(menu))
  }, [menuRef, content, isOpen])

  useLayoutEffect(() => {
    const menu = menuRef.current
    if (!isOpen || !menu) return undefined
    return observeScrollArea(menu, menu, () => setOverflowing(exceedsBox(menu)))
  }, [menuRef, isOpen])

  return isOpen && isOverflowing
}

/** Rounding alone makes up to a pixel. */
function exceedsBox({ scrollHeight, clientHeight }: HTMLElement): boolean {
  return scrollHeight > clientHeight + 1
}
