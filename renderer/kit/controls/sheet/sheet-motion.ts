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
import { hapticTick } from './haptic-tick.ts'
import { waitForTransition } from './wait-for-transition.ts'

interface SheetParts {
  panel: HTMLElement
  handle: HTMLElement
  /** What scrolls, and what is in it. */
  body: HTMLElement
  content: HTMLElement
}

export interface SheetRules {
  snapPoints?: readonly SnapPoint[]
  canDismiss: boolean
  onDismiss: () => void
  /** Told how much of the sheet can be seen where a drag has left it. */
  onSnap?: (visibleHeight: number) => void
  onScrimOpacityChange: (opacity: number) => void
  /** Called before the sheet moves away from where it rests. */
  onDeparture: () => void
}

/** A pointer, or a finger that first scrolled the content. Each has identifiers of its own. */
export interface Grip {
  id: number
  isFromContent: boolean
  /** Down the window, in CSS pixels. */
  coordinate: number
  /** Milliseconds. */
  time: number
}

interface Place {
  offset: number
  /** By how much the body is shorter than it would be in the open sheet, so that its end lies in the window. */
  layoutOffset: number
}

interface Drag extends Grip {
  start: number
  velocity: number
  base: Place
  /** The offset at which the sheet was taken: that of its base, unless it was on its way. */
  caughtAt: number
}

/** A pointer that has rested for so long throws nothing when it lets go. */
const THROW_MS = 100

export type SheetMotion = ReturnType<typeof createSheetMotion>

/**
 * Where a sheet is and how it gets there. It is drawn by custom properties of the panel: without
 * `--_sheet-offset` it lies below the window, and every change of it is a movement unless `--_sheet-duration`
 * says otherwise.
 */
export function createSheetMotion({ panel, handle, content }: SheetParts, getRules: () => SheetRules) {
  const { style } = panel
  let isShown = false
  let height = 0
  let offsets: readonly number[] = [0]
  let detent = 0
  let place: Place = { offset: 0, layoutOffset: 0 }
  let drag: Drag | undefined
  let isSettling = false
  let stopWaiting: (() => void) | undefined

  function restAt(index: number): Place {
    const offset = offsets[index] ?? 0
    // Where a sheet only peeks in, nobody reads.
    return { offset, layoutOffset: offset === peekOffsetFor(offsets, height) ? 0 : offset }
  }

  function draw(next: Place): void {
    place = next
    const { offset, layoutOffset } = next
    style.setProperty('--_sheet-offset', `${offset}px`)
    style.setProperty('--_sheet-layout-offset', `${layoutOffset}px`)
    // As much as the body reaches below the window can be scrolled further: so the text stays where it is
    // while the sheet moves, and its end can be reached everywhere.
    style.setProperty('--_sheet-scroll-inset', `${Math.max(0, offset - layoutOffset)}px`)
    const dismissOffset = dismissOffsetFor(offsets, height)
    getRules().onScrimOpacityChange(
      scrimOpacityForOffset(offset, offsets, dismissOffset, peekOffsetFor(offsets, height)),
    )
  }

  function readDetents(): void {
    const points = getRules().snapPoints ?? []
    const heights = points.flatMap((point) => parseSnapPoint(point, window.innerHeight) ?? [])
    offsets = computeDetentOffsets(height, heights)
  }

  /** A sheet that is as high as its content takes its height from here, however short its body is now. */
  function fit(): void {
    const needed = handle.getBoundingClientRect().height + content.getBoundingClientRect().height
    style.setProperty('--_sheet-height', `${Math.ceil(needed)}px`)
  }

  function measure(): void {
    if (!isShown) return
    fit()
    if (drag || isSettling) return
    const measured = panel.offsetHeight
    if (measured <= 0) return
    const isSameHeight = measured === height
    height = measured
    readDetents()
    detent = Math.min(detent, offsets.length - 1)
    const target = restAt(detent)
    if (
      isSameHeight &&
      isNear(target.offset, place.offset) &&
      isNear(target.layoutOffset, place.layoutOffset)
    )
      return
    style.setProperty('--_sheet-duration', '0s')
    draw(target)
    // The browser has to see it before movements are allowed again.
    panel.getBoundingClientRect()
    style.removeProperty('--_sheet-duration')
  }

  function settleAt(index: number): void {
    detent = index
    const target = restAt(index)
    style.removeProperty('--_sheet-duration')
    // The body grows at once and shrinks when the sheet stands, or the page would show below it.
    draw({ ...target, layoutOffset: Math.min(place.layoutOffset, target.layoutOffset) })
    stopWaiting?.()
    isSettling = true
    stopWaiting = waitForTransition(panel, 'transform', () => {
      isSettling = false
      measure()
    })
  }

  function stop(): void {
    stopWaiting?.()
    isSettling = false
    drag = undefined
  }

  const holds = (grip: Pick<Grip, 'id' | 'isFromContent'>) =>
    drag?.id === grip.id && drag.isFromContent === grip.isFromContent

  return {
    measure,

    /** Brings the sheet in, fully open. */
    enter() {
      isShown = true
      fit()
      // Reading the height also makes the browser note where the sheet comes from.
      height = panel.offsetHeight
      readDetents()
      settleAt(0)
    },

    /** Sends it below the window. */
    leave() {
      if (!isShown) return
      getRules().onDeparture()
      stop()
      isShown = false
      style.removeProperty('--_sheet-duration')
      style.removeProperty('--_sheet-offset')
      getRules().onScrimOpacityChange(0)
    },

    stop,
    isTravelling: () => !isShown || drag !== undefined || isSettling,
    isFullyOpen: () => isShown && detent === 0,

    /** Answers whether the sheet now follows the grip. */
    take(grip: Grip): boolean {
      if (!isShown || drag) return false
      getRules().onDeparture()
      const caughtAt = new DOMMatrixReadOnly(getComputedStyle(panel).transform).m42
      stop()
      drag = { ...grip, start: grip.coordinate, velocity: 0, base: restAt(detent), caughtAt }
      style.setProperty('--_sheet-duration', '0s')
      draw({ ...place, offset: caughtAt })
      return true
    },

    follow(grip: Grip): void {
      if (!drag || !holds(grip)) return
      const { coordinate, time, start, base, caughtAt } = drag
      if (grip.time > time) drag.velocity = (grip.coordinate - coordinate) / (grip.time - time)
      drag.coordinate = grip.coordinate
      drag.time = grip.time
      const offset = offsetUnderDrag(caughtAt + grip.coordinate - start, offsets)
      draw({ offset, layoutOffset: offset < base.offset ? 0 : base.layoutOffset })
    },

    release(grip: Pick<Grip, 'id' | 'isFromContent' | 'time'>): void {
      if (!drag || !holds(grip)) return
      const { coordinate, start, time, velocity, base } = drag
      const { canDismiss, onDismiss, onSnap } = getRules()
      drag = undefined
      if (coordinate === start) {
        settleAt(detent)
        return
      }
      const { offset, hasTick } = settle(
        {
          offset: place.offset,
          baseOffset: base.offset,
          velocity: grip.time - time < THROW_MS ? velocity : 0,
          travel: coordinate - start,
          sheetHeight: height,
          canDismiss,
        },
        offsets,
      )
      // The owner has the last word on closing. Until then the sheet is on its way back.
      settleAt(offset === undefined ? detent : offsets.indexOf(offset))
      if (offset === undefined) {
        onDismiss()
        return
      }
      if (hasTick) hapticTick()
      onSnap?.(height - offset)
    },

    cancel(grip: Pick<Grip, 'id' | 'isFromContent'>): void {
      if (!holds(grip)) return
      drag = undefined
      settleAt(detent)
    },
  }
}

function isNear(one: number, other: number): boolean {
  return Math.abs(one - other) <= 0.5
}

/** How much of a sheet can be seen where it rests, in CSS pixels. */
export function visibleHeightOf(panel: HTMLElement): number {
  return panel.offsetHeight - (Number.parseFloat(panel.style.getPropertyValue('--_sheet-offset')) || 0)
}
