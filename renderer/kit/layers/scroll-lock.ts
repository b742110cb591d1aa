import { useLayoutEffect } from 'react'

// While a modal layer is open the page behind it stands still, without a jump when its scrollbar goes.

interface ScrollbarGutter {
  /** Makes up for the width that the element gained when the scrollbar went; works once. */
  settle: () => void
  release: () => void
}

const NOOP: ScrollbarGutter = { settle: () => undefined, release: () => undefined }

const LOCKED = { overflow: 'hidden', position: 'fixed', left: '0px', right: '0px' }
const SAVED_PROPERTIES = ['overflow', 'position', 'top', 'left', 'right'] as const

let lockCount = 0
let restorePage: (() => void) | undefined

/** Holds the page still while `isLocked`. Locks only count: the last one to end restores the page. */
export function useScrollLock(isLocked: boolean): void {
  useLayoutEffect(() => {
    if (!isLocked) return undefined
    if (lockCount === 0) restorePage = freezePage()
    lockCount += 1
    return () => {
      lockCount -= 1
      if (lockCount > 0) return
      restorePage?.()
      restorePage = undefined
    }
  }, [isLocked])
}

function freezePage(): () => void {
  const { scrollX, scrollY } = window
  const { style } = document.body
  const gutter = holdScrollbarGutter(document.body)
  const saved = SAVED_PROPERTIES.map((property) => [property, style[property]] as const)
  Object.assign(style, LOCKED, { top: `${-scrollY}px` })
  gutter.settle()
  return () => {
    for (const [property, value] of saved) style[property] = value
    gutter.release()
    window.scrollTo(scrollX, scrollY)
  }
}

/** Keeps the room of a classic scrollbar free in the page while it cannot scroll. */
export function holdScrollbarGutter(element: HTMLElement): ScrollbarGutter {
  if (typeof window === 'undefined' || typeof document === 'undefined') return NOOP
  const root = document.documentElement
  if (root.clientWidth === 0) return NOOP
  const savedGutter = root.style.scrollbarGutter
  const savedPadding = element.style.paddingRight
  const width = element.getBoundingClientRect().width
  const hasScrollbar = window.innerWidth > root.clientWidth
  if (hasScrollbar) root.style.scrollbarGutter = 'stable'

  let isSettled = false
  let isPadded = false
  return {
    settle() {
      if (isSettled) return
      isSettled = true
      const growth = element.getBoundingClientRect().width - width
      if (growth <= 0) return
      const padding = Number.parseFloat(getComputedStyle(element).paddingRight) || 0
      element.style.paddingRight = `${padding + growth}px`
      isPadded = true
    },
    release() {
      if (isPadded) element.style.paddingRight = savedPadding
      if (hasScrollbar) root.style.scrollbarGutter = savedGutter
    },
  }
}
