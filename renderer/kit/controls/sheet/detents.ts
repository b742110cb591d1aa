// The heights at which a sheet rests, and what a drag does between them. Everything is counted on one axis in
// CSS pixels: an offset is how far the sheet has moved down from where it is fully open.

/** A share of the window's height, or a text in per cent or pixels. */
export type SnapPoint = number | string

/** Two heights closer than this are one. */
const DEDUP_PX = 24
/** A sheet that shows no more of itself than this only peeks in. */
const PEEK_RATIO = 0.35
const MIN_PEEK_SCRIM = 0.4
/** How far below its shortest height a sheet is let go, as a share of what is visible there. */
const DISMISS_OVERSHOOT = 0.4
const MAGNET_RANGE_PX = 32
const OVERSCROLL_RESISTANCE = 0.25
const MAX_OVERSCROLL_PX = 48
const FLICK_PX_PER_MS = 0.5
const FLICK_DISTANCE_PX = 24

/** The height that a snap point means; nothing for one that means none. */
export function parseSnapPoint(point: SnapPoint, viewportPx: number): number | undefined {
  if (typeof point === 'number') return point > 0 && point <= 1 ? point * viewportPx : undefined
  const [, amount, unit] = /^(\d+(?:\.\d+)?|\.\d+)(%|px)$/i.exec(point.trim()) ?? []
  const value = Number(amount)
  if (!(value > 0)) return undefined
  return unit === '%' ? (value / 100) * viewportPx : value
}

/** The offsets of all resting heights, ascending from fully open. */
export function computeDetentOffsets(
  sheetHeight: number,
  detentHeights: readonly number[],
  dedupPx = DEDUP_PX,
): number[] {
  const offsets = detentHeights
    .filter((height) => height > 0 && height < sheetHeight)
    .map((height) => sheetHeight - height)
  const kept = [0]
  for (const offset of offsets.toSorted((one, other) => one - other)) {
    if (offset - (kept.at(-1) ?? 0) >= dedupPx) kept.push(offset)
  }
  return kept
}

/** The offset of the shortest height, if only a little of the sheet shows there. */
export function peekOffsetFor(offsets: readonly number[], visibleSheetHeight: number): number | undefined {
  const lowest = offsets.at(-1) ?? 0
  if (offsets.length < 2 || visibleSheetHeight <= 0) return undefined
  return visibleSheetHeight - lowest <= visibleSheetHeight * PEEK_RATIO ? lowest : undefined
}

export function dismissOffsetFor(offsets: readonly number[], sheetHeight: number): number {
  const lowest = offsets.at(-1) ?? 0
  return lowest + (sheetHeight - lowest) * DISMISS_OVERSHOOT
}

/** The scrim fades on the last stretch: down to the peek, where some of it stays, or else on the way out. */
export function scrimOpacityForOffset(
  offset: number,
  offsets: readonly number[],
  dismissOffset: number,
  peekOffset?: number,
): number {
  const start = peekOffset === undefined ? (offsets.at(-1) ?? 0) : (offsets.at(-2) ?? 0)
  const end = peekOffset ?? dismissOffset
  const floor = peekOffset === undefined ? 0 : MIN_PEEK_SCRIM
  if (offset <= start) return 1
  if (offset >= end) return floor
  return 1 - ((offset - start) / (end - start)) * (1 - floor)
}

/** Draws an offset towards the nearest resting height, the more the closer it is. */
export function magnetize(value: number, targets: readonly number[]): number {
  const nearest = nearestOf(value, targets)
  const distance = Math.abs(value - nearest)
  if (distance >= MAGNET_RANGE_PX) return value
  return value + (nearest - value) * (1 - (distance / MAGNET_RANGE_PX) ** 2)
}

/** Where a sheet is drawn that is dragged to an offset. Above fully open it gives way reluctantly. */
export function offsetUnderDrag(raw: number, offsets: readonly number[]): number {
  if (raw < 0) return Math.max(raw * OVERSCROLL_RESISTANCE, -MAX_OVERSCROLL_PX)
  return raw > (offsets.at(-1) ?? 0) ? raw : magnetize(raw, offsets)
}

/** The nearest resting height on the way that the drag went. */
export function resolveSettleOffset(
  offset: number,
  offsets: readonly number[],
  baseOffset: number,
  direction: number,
): number {
  const ahead = offsets.filter((detent) =>
    direction > 0 ? detent >= baseOffset : direction < 0 ? detent <= baseOffset : true,
  )
  return nearestOf(offset, ahead.length > 0 ? ahead : offsets)
}

interface DragRelease {
  offset: number
  baseOffset: number
  /** Pixels per millisecond, positive downwards; and how far the drag went. */
  velocity: number
  travel: number
  sheetHeight: number
  canDismiss: boolean
}

export interface Settlement {
  /** Where the sheet comes to rest; nothing when it leaves. */
  offset: number | undefined
  /** Whether the hand is to feel it. */
  hasTick: boolean
}

/** What becomes of a sheet that is let go. */
export function settle(release: DragRelease, offsets: readonly number[]): Settlement {
  const { offset, baseOffset, velocity, travel, sheetHeight, canDismiss } = release
  const restAt = (next: number) => ({ offset: next, hasTick: next !== baseOffset })
  const isFlick = Math.abs(velocity) > FLICK_PX_PER_MS && Math.abs(travel) > FLICK_DISTANCE_PX
  if (isFlick && velocity < 0) return { offset: 0, hasTick: true }
  if (isFlick || offset > dismissOffsetFor(offsets, sheetHeight)) {
    return canDismiss ? { offset: undefined, hasTick: false } : restAt(offsets.at(-1) ?? 0)
  }
  return restAt(resolveSettleOffset(offset, offsets, baseOffset, Math.sign(travel)))
}

function nearestOf(value: number, targets: readonly number[]): number {
  let nearest = targets[0] ?? 0
  for (const target of targets) {
    if (Math.abs(value - target) < Math.abs(value - nearest)) nearest = target
  }
  return nearest
}
