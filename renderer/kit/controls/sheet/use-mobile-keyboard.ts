import { useEffect, type RefObject } from 'react'
import { isTextField } from '../../input/text-field.ts'

/** Room between a field and the keyboard. */
const CLEARANCE_PX = 16

/** Whether typing into the element brings up a keyboard. */
function isTextEntry(element: Element | null): element is HTMLElement {
  if (isTextField(element)) return !element.disabled && !element.readOnly
  return element instanceof HTMLElement && element.isContentEditable
}

/**
 * Keeps the field in which the author types clear of a keyboard on the screen. The body of the sheet gets as
 * much room below its content as the keyboard covers, in `--_sheet-keyboard-inset`.
 */
export function useMobileKeyboard(bodyRef: RefObject<HTMLElement | null>, isPresented: boolean): void {
  useEffect(() => {
    const body = bodyRef.current
    const viewport = window.visualViewport
    if (!isPresented || !body || !viewport) return undefined
    let frame = 0
    const reveal = () => {
      const field = document.activeElement
      const isTyping = isTextEntry(field) && body.contains(field)
      const covered = body.getBoundingClientRect().bottom - viewport.offsetTop - viewport.height
      const inset = isTyping && covered > 0 ? covered + CLEARANCE_PX : 0
      body.style.setProperty('--_sheet-keyboard-inset', `${inset}px`)
      if (inset > 0 && field) field.scrollIntoView({ block: 'nearest' })
    }
    const revealSoon = () => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(reveal)
    }
    const stop = new AbortController()
    const { signal } = stop
    body.addEventListener('focusin', revealSoon, { signal })
    body.addEventListener('focusout', revealSoon, { signal })
    viewport.addEventListener('resize', revealSoon, { signal })
    viewport.addEventListener('scroll', revealSoon, { signal })
    return () => {
      cancelAnimationFrame(frame)
      stop.abort()
      body.style.removeProperty('--_sheet-keyboard-inset')
    }
  }, [bodyRef, isPresented])
}
