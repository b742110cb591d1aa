/*
 * Moves a bottom sheet by hand between its detents, held as offsets in pixels: 0 shows the whole
 * sheet and a greater offset stands lower. Measuring turns the snap points into offsets, a drag by
 * the handle or the body shifts the current one, and the release settles on a detent or asks for
 * dismissal. This state lives in the closure of the layout effect and reaches the page as inline
 * custom properties, so following a finger needs no render.
 */
import { useLayoutEffect, type RefObject } from 'react'
import { useLatest } from '../../hooks/latest.ts'
import {
  computeDetentOffsets,
  dismissOffsetFor,
  offsetUnderDrag,
  parseSnapPoint,
  peekOffsetFor,
  scrimOpacityForOffset,
  settle,
  type SnapPoint,
} from './detents.ts'

interface SheetDragOptions {
  /** The sheet moves by `--_sheet-offset`, and its body is shorter by `--_sheet-layout-offset`. */
  sheetRef: RefObject<HTMLElement | null>
  /** What a pointer can take hold of. */
  handleRef: RefObject<HTMLElement | null>
  /** What scrolls. A finger on it drags the sheet where the content has nothing left to scroll. */
  bodyRef: RefObject<HTMLElement | null>
  isPresented: boolean
  snapPoints?: readonly SnapPoint[]
  canDismiss: boolean
  onDismiss: () => void
  /** Told how much of the sheet can be seen where it has come to rest. */
  onSnap?: (visibleHeight: number) => void
}

/**
 * One gesture, in client pixels and milliseconds. Velocity is positive downwards, and `baseOffset`
 * is where the sheet rested at the start and returns to when the gesture is cancelled.
 */
interface Drag {
  start: number
  last: number
  lastTime: number
  velocity: number
  baseOffset: number
}

/** How far a finger goes before its move is a drag and no scrolling. */
const PROMOTION_SLOP_PX = 8

/** Lets a sheet follow the pointer, and rest at its heights. */
export function useSheetDrag({ sheetRef, handleRef, bodyRef, isPresented, ...options }: SheetDragOptions) {
  const latest = useLatest(options)

  useLayoutEffect(() => {
    const sheet = sheetRef.current
    const handle = handleRef.current
    const body = bodyRef.current
    if (!isPresented || !sheet || !handle || !body) return undefined
    let offsets = [0]
    // The last settled offset. `offset` below also follows the finger, so the two differ only
    // during a drag.
    let rest = 0
    let offset = 0
    let drag: Drag | undefined

    const draw = (next: number, isAnimated: boolean) => {
      offset = next
      const peek = peekOffsetFor(offsets, sheet.offsetHeight)
      const scrim = scrimOpacityForOffset(next, offsets, dismissOffsetFor(offsets, sheet.offsetHeight), peek)
      // A transition would let the sheet lag behind the finger; the empty string gives the one of
      // the stylesheet back.
      sheet.style.transition = isAnimated ? '' : 'none'
      sheet.style.setProperty('--_sheet-offset', `${next}px`)
      sheet.style.setProperty('--_sheet-scrim-opacity', String(scrim))
    }
    const restAt = (next: number, isAnimated: boolean) => {
      rest = next
      draw(next, isAnimated)
      // At the peek offset the body keeps its full layout height; at other offsets it is
      // shortened, so that its end can still be scrolled into view.
      const isPeeking = next > 0 && next === peekOffsetFor(offsets, sheet.offsetHeight)
      sheet.style.setProperty('--_sheet-layout-offset', `${isPeeking ? 0 : next}px`)
      latest.current.onSnap?.(sheet.offsetHeight - next)
    }
    const measure = () => {
      if (drag) return
      // The sheet keeps its detent by index, since the offset itself changes with the height. At
      // index 2 with only two offsets left it goes to index 1; an unknown place falls back to 0.
      const place = offsets.indexOf(rest)
      const heights = (latest.current.snapPoints ?? []).flatMap(
        (point) => parseSnapPoint(point, window.innerHeight) ?? [],
      )
      offsets = computeDetentOffsets(sheet.offsetHeight, heights)
      restAt(offsets[Math.min(place, offsets.length - 1)] ?? 0, false)
    }

    const begin = (start: number, time: number) => {
      drag = { start, last: start, lastTime: time, velocity: 0, baseOffset: rest }
    }
    const move = (coordinate: number, time: number) => {
      if (!drag) return
      // Two events with the same time keep the earlier velocity, which avoids a division by zero.
      // From 300 to 312 in 8 ms gives 1.5.
      if (time > drag.lastTime) drag.velocity = (coordinate - drag.last) / (time - drag.lastTime)
      drag.last = coordinate
      drag.lastTime = time
      draw(offsetUnderDrag(drag.baseOffset + coordinate - drag.start, offsets), false)
      // Pulled up from its rest, the sheet uncovers more of the body, which therefore needs its
      // full height before the release.
      if (offset < drag.baseOffset) sheet.style.setProperty('--_sheet-layout-offset', '0px')
    }
    const end = (isCancelled = false) => {
      if (!drag) return
      const { baseOffset, velocity, last, start } = drag
      // Cleared before the callbacks run, because `measure` does nothing while a drag is set.
      drag = undefined
      const { canDismiss, onDismiss } = latest.current
      const released = { offset, baseOffset, velocity, travel: last - start, canDismiss }
      const next = isCancelled
        ? baseOffset
        : settle({ ...released, sheetHeight: sheet.offsetHeight }, offsets)
      restAt(next ?? baseOffset, true)
      // No offset from `settle` means dismissal: the sheet heads back to its base, and the caller
      // decides what closes.
      if (next === undefined) onDismiss()
    }

    const stop = new AbortController()
    const { signal } = stop
    const on = <Name extends keyof HTMLElementEventMap>(
      element: HTMLElement,
      name: Name,
      hear: (event: HTMLElementEventMap[Name]) => void,
      passive = true,
    ) => element.addEventListener(name, hear as (event: Event) => void, { signal, passive })

    on(handle, 'pointerdown', ({ pointerId, clientY, timeStamp }) => {
      handle.setPointerCapture(pointerId)
      begin(clientY, timeStamp)
    })
    on(handle, 'pointermove', ({ clientY, timeStamp }) => move(clientY, timeStamp))
    on(handle, 'pointerup', () => end())
    on(handle, 'pointercancel', () => end(true))

    // The finger scrolls the content first; where that ends, the same movement goes on with the sheet.
    let touchStart: number | undefined
    on(body, 'touchstart', ({ touches }) => {
      touchStart = touches[0]?.clientY
    })
    on(
      body,
      'touchmove',
      (event) => {
        const touch = event.touches[0]
        if (!touch || touchStart === undefined) return
        const distance = touch.clientY - touchStart
        const isAtTop = body.scrollTop <= 0
        // One pixel of tolerance allows for fractional scroll positions. A sheet at offset 0 has
        // no way further up, so its content keeps the gesture.
        const isAtEnd = body.scrollTop + body.clientHeight >= body.scrollHeight - 1 && rest > 0
        const isLeaving = distance > 0 ? isAtTop : isAtEnd
        // The drag starts at the present point, not at the first touch, so the sheet does not jump
        // by the slop. With a start at 400, a finger at 409 begins a drag from 409.
        if (!drag && isLeaving && Math.abs(distance) > PROMOTION_SLOP_PX)
          begin(touch.clientY, event.timeStamp)
        if (!drag) return
        // Stops the content from scrolling along, which is why this listener is not passive.
        event.preventDefault()
        move(touch.clientY, event.timeStamp)
      },
      false,
    )
    on(body, 'touchend', () => end())
    on(body, 'touchcancel', () => end(true))

    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(sheet)
    window.addEventListener('resize', measure, { signal })
    return () => {
      stop.abort()
      observer.disconnect()
    }
  }, [sheetRef, handleRef, bodyRef, isPresented, latest])
}
