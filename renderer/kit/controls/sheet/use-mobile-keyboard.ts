import { useEffect, type RefObject } from 'react'
import { observeResize } from '../../hooks/resize.ts'
import { isIosWebKit, keepIosFocus } from './ios-focus.ts'
import type { SheetMotion } from './sheet-motion.ts'
import { textEntryFor } from './text-entry.ts'

interface MobileKeyboardOptions {
  panelRef: RefObject<HTMLElement | null>
  bodyRef: RefObject<HTMLElement | null>
  motionRef: RefObject<SheetMotion | undefined>
  /** Whether there can be a keyboard on the screen, and the sheet is presented. */
  isEnabled: boolean
  /** Whether the page behind the sheet is held still. */
  isPageHeld: boolean
}

const INSET = '--_sheet-keyboard-inset'
/** Room between a field and the keyboard. */
const CLEARANCE_PX = 16

/**
 * Keeps the field in which the author types clear of a keyboard on the screen. The content gets as much room
 * at its end as the keyboard covers, and the field is scrolled into what is left.
 */
export function useMobileKeyboard(options: MobileKeyboardOptions): void {
  const { panelRef, bodyRef, motionRef, isEnabled, isPageHeld } = options
  useEffect(() => {
    const panel = panelRef.current
    const body = bodyRef.current
    const viewport = window.visualViewport
    if (!isEnabled || !panel || !body || !viewport) return undefined
    let frame: number | undefined
    let isSmooth = false
    let heldScroll: { left: number; top: number } | undefined

    const update = () => {
      frame = undefined
      const motion = motionRef.current
      if (motion?.isTravelling()) {
        // The layout stays as it is until the sheet stands.
        schedule()
        return
      }
      const field = motion?.isFullyOpen() ? textEntryFor(document.activeElement, body) : undefined
      const keyboardTop = viewport.offsetTop + viewport.height
      const overlap = body.getBoundingClientRect().bottom - keyboardTop
      if (field && overlap > 0) {
        heldScroll ??= { left: window.scrollX, top: window.scrollY }
        body.style.setProperty(INSET, `${overlap + CLEARANCE_PX}px`)
        reveal(field, body, keyboardTop - CLEARANCE_PX, isSmooth)
      } else {
        heldScroll = undefined
        body.style.setProperty(INSET, '0px')
      }
      isSmooth = false
    }
    const schedule = () => {
      frame ??= requestAnimationFrame(update)
    }
    const noteFocus = () => {
      isSmooth = true
      schedule()
    }
    // Some browsers scroll the page to bring a field into view, though nothing else may scroll it.
    const holdPage = () => {
      if (!isPageHeld || !heldScroll) return
      if (window.scrollX === heldScroll.left && window.scrollY === heldScroll.top) return
      window.scrollTo({ ...heldScroll, behavior: 'instant' })
      isSmooth = false
      schedule()
    }

    const stop = new AbortController()
    const { signal } = stop
    body.addEventListener('focusin', noteFocus, { signal })
    body.addEventListener('focusout', schedule, { signal })
    panel.addEventListener('transitionend', schedule, { signal })
    viewport.addEventListener('resize', schedule, { signal })
    viewport.addEventListener('scroll', schedule, { signal })
    window.addEventListener('resize', schedule, { signal })
    document.addEventListener('scroll', holdPage, { signal })
    if (isIosWebKit()) keepIosFocus(panel, body, () => motionRef.current, signal)
    const endResize = observeResize(body, schedule)
    const mutations = new MutationObserver((records) => {
      if (records.some(({ type, target }) => type !== 'attributes' || target !== body)) schedule()
    })
    mutations.observe(body, { attributes: true, characterData: true, childList: true, subtree: true })
    return () => {
      stop.abort()
      endResize()
      mutations.disconnect()
      if (frame !== undefined) cancelAnimationFrame(frame)
      body.style.removeProperty(INSET)
    }
  }, [panelRef, bodyRef, motionRef, isEnabled, isPageHeld])
}

/** Scrolls as far as it takes to have the field between the top of the body and the given line. */
function reveal(field: HTMLElement, body: HTMLElement, lowerEdge: number, isSmooth: boolean): void {
  const upperEdge = body.getBoundingClientRect().top
  const { top, bottom } = field.getBoundingClientRect()
  // A field higher than the room stays as long as it fills it: the author may be at its end.
  const above = Math.min(top - upperEdge, 0)
  const below = Math.max(bottom - lowerEdge, 0)
  const distance = above && below ? 0 : above || Math.min(below, top - upperEdge)
  if (distance === 0) return
  const isStill = window.matchMedia('(prefers-reduced-motion: reduce)').matches
  body.scrollBy({ top: distance, behavior: isSmooth && !isStill ? 'smooth' : 'instant' })
}
