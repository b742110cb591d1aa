/*
 * Turns pointer events on the handle into grips that take, move and let go of the sheet, until the
 * signal aborts.
 */
import type { Grip, SheetMotion } from './sheet-motion.ts'

/** Lets a pointer take the sheet by its handle. */
export function dragByPointer(handle: HTMLElement, motion: SheetMotion, signal: AbortSignal): void {
  const gripOf = ({ pointerId, clientY, timeStamp }: PointerEvent): Grip => ({
    id: pointerId,
    isFromContent: false,
    coordinate: clientY,
    time: timeStamp,
  })
  const take = (event: PointerEvent) => {
    // Capture comes only after a successful take, and keeps the moves coming when the pointer
    // leaves the handle.
    if (event.button === 0 && motion.take(gripOf(event))) handle.setPointerCapture(event.pointerId)
  }
  handle.addEventListener('pointerdown', take, { signal })
  // Moves without a held grip arrive too, and `follow` ignores them.
  handle.addEventListener('pointermove', (event) => motion.follow(gripOf(event)), { signal })
  handle.addEventListener('pointerup', (event) => motion.release(gripOf(event)), { signal })
  handle.addEventListener('pointercancel', (event) => motion.cancel(gripOf(event)), { signal })
}
