export interface Box {
  left: number
  top: number
  right: number
  bottom: number
}
export interface Size {
  width: number
  height: number
}
export interface Point {
  x: number
  y: number
}

const MARGIN = 8
const GAP = { above: 6, beside: 8 }

const clamp = (value: number, min: number, max: number) => Math.max(min, Math.min(value, max))

/** Both ways between the pet's corner in pixels and the part of the free room that is kept. */
export const petPositionFraction = ({ x, y }: Point, size: number, { width, height }: Size): Point => ({
  x: clamp(x / Math.max(1, width - size), 0, 1),
  y: clamp(y / Math.max(1, height - size), 0, 1),
})
export const petPositionPixels = ({ x, y }: Point, size: number, { width, height }: Size): Point => ({
  x: Math.round(x * Math.max(0, width - size)),
  y: Math.round(y * Math.max(0, height - size)),
})

interface BubbleInput extends Point, Size {
  /** Of the pet. */
  size: number
  viewport: Size
  protectedRects: readonly Box[]
}

/** Where the bubble covers the least of what should stay visible, as near to the pet as that allows. */
export function placePetBubble({ x, y, size, width, height, viewport, protectedRects }: BubbleInput): {
  left: number
  top: number
  /** It covers nothing of that. */
  clear: boolean
} {
  const right = viewport.width - width - MARGIN
  const bottom = viewport.height - height - MARGIN
  const centre = x + (size - width) / 2
  const kept = [...protectedRects, { left: x, top: y, right: x + size, bottom: y + size }]
  const [first, ...others] = [
    [centre, y - height - GAP.above],
    [centre, y + size + GAP.above],
    [x - width - GAP.beside, y],
    [x + size + GAP.beside, y],
    [MARGIN, bottom],
    [right, bottom],
  ].map(([wantedLeft = 0, wantedTop = 0]) => {
    const left = clamp(wantedLeft, MARGIN, right)
    const top = clamp(wantedTop, MARGIN, bottom)
    const box = { left, top, right: left + width, bottom: top + height }
    return { left, top, overlap: kept.reduce((sum, other) => sum + sharedArea(box, other), 0) }
  })
  const best = others.reduce((least, place) => (place.overlap < least.overlap ? place : least), first!)
  return { left: best.left, top: best.top, clear: best.overlap === 0 }
}

export const sharedArea = (one: Box, other: Box): number =>
  Math.max(0, Math.min(one.right, other.right) - Math.max(one.left, other.left)) *
  Math.max(0, Math.min(one.bottom, other.bottom) - Math.max(one.top, other.top))

/** In a straight line, from edge to edge. */
export const distanceBetween = (one: Box, other: Box): number =>
  Math.hypot(
    Math.max(0, other.left - one.right, one.left - other.right),
    Math.max(0, other.top - one.bottom, one.top - other.bottom),
  )
