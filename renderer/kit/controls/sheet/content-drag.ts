import type { Grip, SheetMotion } from './sheet-motion.ts'

/** How far a finger goes before its move is a drag and no scrolling. */
const PROMOTION_SLOP_PX = 8
/** The same, where the finger had been scrolling and came to the end of the content. */
const CONTENT_END_SLOP_PX = 16

interface Drag {
  id: number
  /** Where the content had come to its end, for a drag that went on from there. */
  end?: number
}

/**
 * Lets a finger on the content drag the sheet where there is nothing left to scroll: down from the top of the
 * content, and up from its end while the sheet is not fully open.
 */
export function dragByContent(body: HTMLElement, motion: SheetMotion, signal: AbortSignal): void {
  /** What the finger might do yet; nothing once it scrolls. */
  let armed: { start: number; isAtTop: boolean; isAtEnd: boolean } | undefined
  /** What the finger can scroll; nothing where it has no business with the sheet. */
  let scrollers: HTMLElement[] = []
  let end: number | undefined
  let drag: Drag | undefined

  const isAtTop = () => scrollers.every(({ scrollTop }) => scrollTop <= 0)
  const isAtEnd = () =>
    !motion.isFullyOpen() &&
    scrollers.every(
      ({ scrollTop, clientHeight, scrollHeight }) => scrollTop + clientHeight >= scrollHeight - 1,
    )
  const gripOf = (id: number, coordinate: number, time: number): Grip => ({
    id,
    isFromContent: true,
    coordinate,
    time,
  })
  const begin = (next: Drag, from: number, time: number) => {
    if (!motion.take(gripOf(next.id, from, time))) return
    drag = next
    // The browser is scrolling already, and would go on with the first step back.
    if (next.end !== undefined) body.style.overflowY = 'hidden'
  }
  const letGo = () => {
    drag = undefined
    end = undefined
    body.style.overflowY = ''
  }

  const start = ({ touches, target }: TouchEvent) => {
    if (drag) return
    armed = undefined
    end = undefined
    scrollers = []
    const [touch] = touches
    // Two fingers enlarge the page, and a layer that was opened from the content is not content.
    if (!touch || touches.length > 1 || isInLayer(target, body)) return
    scrollers = scrollersAround(target, body)
    armed = { start: touch.clientY, isAtTop: isAtTop(), isAtEnd: isAtEnd() }
  }

  const move = (event: TouchEvent) => {
    const [first] = event.touches
    if (!drag && first && scrollers.length > 0) promote(first, event.timeStamp)
    if (!drag) return
    const touch = findTouch(event.touches, drag.id)
    if (!touch) return
    if (drag.end !== undefined && touch.clientY >= drag.end) {
      motion.cancel({ id: drag.id, isFromContent: true })
      letGo()
      return
    }
    if (event.cancelable) event.preventDefault()
    motion.follow(gripOf(drag.id, touch.clientY, event.timeStamp))
  }

  const promote = ({ clientY, identifier: id }: Touch, time: number) => {
    if (armed) {
      const distance = clientY - armed.start
      const canLeave = distance > 0 ? armed.isAtTop && isAtTop() : armed.isAtEnd && isAtEnd()
      if (canLeave && Math.abs(distance) > PROMOTION_SLOP_PX) begin({ id }, armed.start, time)
      if (canLeave || distance === 0) return
      armed = undefined
    }
    if (!isAtEnd()) {
      end = undefined
      return
    }
    end = Math.max(end ?? clientY, clientY)
    if (end - clientY >= CONTENT_END_SLOP_PX) begin({ id, end }, end, time)
  }

  const finish = (event: TouchEvent) => {
    armed = undefined
    if (!drag || findTouch(event.touches, drag.id)) return
    const grip = { id: drag.id, isFromContent: true, time: event.timeStamp }
    if (event.type === 'touchend' && findTouch(event.changedTouches, drag.id)) motion.release(grip)
    else motion.cancel(grip)
    letGo()
  }

  body.addEventListener('touchstart', start, { signal, passive: true })
  body.addEventListener('touchmove', move, { signal, passive: false })
  body.addEventListener('touchend', finish, { signal, passive: true })
  body.addEventListener('touchcancel', finish, { signal, passive: true })
}

function findTouch(touches: TouchList, id: number): Touch | undefined {
  return Array.from(touches).find(({ identifier }) => identifier === id)
}

function isInLayer(target: EventTarget | null, body: HTMLElement): boolean {
  const layer = target instanceof Element ? target.closest('[popover], dialog') : null
  return layer !== null && body.contains(layer)
}

/** The body, and whatever scrolls by itself between it and the finger, such as a long list. */
function scrollersAround(target: EventTarget | null, body: HTMLElement): HTMLElement[] {
  const scrollers = [body]
  let element = target instanceof Element ? target : null
  for (; element && element !== body; element = element.parentElement) {
    if (element instanceof HTMLElement && scrollsByItself(element)) scrollers.push(element)
  }
  return scrollers
}

function scrollsByItself(element: HTMLElement): boolean {
  const { scrollHeight, clientHeight } = element
  return scrollHeight > clientHeight + 1 && /auto|scroll/.test(getComputedStyle(element).overflowY)
}
