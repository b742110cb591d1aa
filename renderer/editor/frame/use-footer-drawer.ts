import { useEffect, useState } from 'react'
import { applyFooterOverscroll, closedFooter, shouldOpenFooter } from './footer-overscroll.ts'

const SETTLE_MS = 90
/** The element that scrolls the prose. */
export const PROSE_SCROLL_CLASS = 'workspace-editor-prose-scroll'

/**
 * The footer lies in a drawer that an author pulls out by scrolling past the end of the prose. Answers how far
 * it is out, in pixels. `paper` holds the prose's scroller.
 */
export function useFooterDrawer(paper: HTMLElement | null, footerHeight = 56): number {
  const [footerReveal, setFooterReveal] = useState(0)
  useEffect(() => {
    if (!paper) return undefined
    const state = closedFooter()
    let settling: ReturnType<typeof setTimeout> | undefined

    const settle = () => {
      const rest = shouldOpenFooter(state.reveal, footerHeight) ? footerHeight : 0
      state.budget = rest
      state.reveal = rest
      setFooterReveal(rest)
    }
    const turn = (event: WheelEvent) => {
      // Every chapter brings a scroller of its own.
      const scroller = event.target instanceof Element && event.target.closest(`.${PROSE_SCROLL_CLASS}`)
      if (!scroller) return
      const { scrollHeight, scrollTop, clientHeight } = scroller
      const isAtEnd = scrollHeight - scrollTop - clientHeight <= 1
      const isOut = state.reveal > 0
      if (!(event.deltaY > 0 && isAtEnd) && !(event.deltaY < 0 && isOut)) return
      const reveal = applyFooterOverscroll(state, event.deltaY, footerHeight, event.timeStamp)
      if (event.deltaY < 0 || reveal > 0) event.preventDefault()
      setFooterReveal(reveal)
      clearTimeout(settling)
      settling = setTimeout(settle, SETTLE_MS)
    }
    paper.addEventListener('wheel', turn, { passive: false })
    return () => {
      paper.removeEventListener('wheel', turn)
      clearTimeout(settling)
      setFooterReveal(0)
    }
  }, [paper, footerHeight])
  return footerReveal
}
