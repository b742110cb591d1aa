/**
 * Works out from plain numbers where a tooltip stands beside its target. resolveSide chooses the
 * side, unless one was asked for; placeTooltip centres the tooltip along it and then draws both
 * coordinates into the window.
 */
type Side = 'top' | 'bottom' | 'left' | 'right'
export type PreferredSide = Side | 'auto'

export interface Size {
  width: number
  height: number
}
export interface Rect extends Size {
  x: number
  y: number
}

const TOOLTIP_GAP = 8
const VIEWPORT_MARGIN = 8

/** Where the words stand beside what they are about: on the side that was asked for, and always inside the window. */
export function placeTooltip(
  target: Rect,
  tooltip: Size,
  viewport: Size,
  preferred: PreferredSide = 'auto',
  gap = TOOLTIP_GAP,
): { left: number; top: number; side: Side } {
  const side = resolveSide(target, tooltip, viewport, preferred)
  // For a target at 400, 200 wide, and a tooltip of 320 this is 400 + (200 - 320) / 2 = 340.
  const middle = target.x + (target.width - tooltip.width) / 2
  const centre = target.y + (target.height - tooltip.height) / 2
  const { left, top } = {
    bottom: { left: middle, top: target.y + target.height + gap },
    top: { left: middle, top: target.y - gap - tooltip.height },
    right: { left: target.x + target.width + gap, top: centre },
    left: { left: target.x - gap - tooltip.width, top: centre },
  }[side]
  return {
    side,
    left: within(left, viewport.width - tooltip.width),
    top: within(top, viewport.height - tooltip.height),
  }
}

/**
 * The margin at the start wins: if the tooltip is larger than the window, its left or top edge
 * stays in sight and the far one may not.
 */
const within = (place: number, room: number) =>
  Math.max(VIEWPORT_MARGIN, Math.min(place, room - VIEWPORT_MARGIN))

export function resolveSide(
  target: Rect,
  tooltip: Size,
  viewport: Size,
  preferred: PreferredSide = 'auto',
): Side {
  if (preferred !== 'auto') return preferred
  const around = TOOLTIP_GAP + VIEWPORT_MARGIN
  const sides: [side: Side, room: number, need: number][] = [
    ['bottom', viewport.height - target.y - target.height, tooltip.height + around],
    ['top', target.y, tooltip.height + around],
    ['right', viewport.width - target.x - target.width, tooltip.width + around],
    ['left', target.x, tooltip.width + around],
  ]
  // The first side with enough room is taken, even if a later one has more. If none has enough,
  // the roomiest is; it comes from the same list, so the second search finds it, and a tie goes to
  // the earlier side.
  const roomiest = Math.max(...sides.map(([, room]) => room))
  const [side] = sides.find(([, room, need]) => room >= need) ?? sides.find(([, room]) => room === roomiest)!
  return side
}
