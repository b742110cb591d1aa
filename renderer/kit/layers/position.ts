import { toCssLength, type Length } from '../layout/spacing.ts'

// Where a floating element stands beside its anchor, in the words of CSS anchor positioning: the browser
// places it, tries the other places when the first does not fit, and follows when the page scrolls.

export type LayerPlacement = 'above' | 'below' | 'start' | 'end'
export type LayerAlignment = 'start' | 'center' | 'end'

const SIDES: Record<LayerPlacement, { area: string; acrossAxis: 'block' | 'inline'; centred: string }> = {
  above: {
    area: 'self-block-start',
    acrossAxis: 'inline',
    centred: 'top span-left, top span-right, bottom span-left, bottom span-right',
  },
  below: {
    area: 'self-block-end',
    acrossAxis: 'inline',
    centred: 'bottom span-left, bottom span-right, top span-left, top span-right',
  },
  start: {
    area: 'self-inline-start',
    acrossAxis: 'block',
    centred: 'left span-top, left span-bottom, right span-top, right span-bottom',
  },
  end: {
    area: 'self-inline-end',
    acrossAxis: 'block',
    centred: 'right span-top, right span-bottom, left span-top, left span-bottom',
  },
}

/** The `position-area` of a side and an alignment. Aligned at the start, a layer spans towards the end. */
export function getPositionArea(placement: LayerPlacement, alignment: LayerAlignment): string {
  const { area, acrossAxis } = SIDES[placement]
  if (alignment === 'center') return area
  return `${area} span-self-${acrossAxis}-${alignment === 'start' ? 'end' : 'start'}`
}

/** The places to try in turn when the wished one does not fit. */
export function getPositionTryFallbacks(placement: LayerPlacement, alignment: LayerAlignment): string {
  const flips = 'flip-block, flip-inline, flip-block flip-inline'
  return alignment === 'center' ? `${flips}, ${SIDES[placement].centred}` : flips
}

export interface DialogPosition {
  top?: Length
  bottom?: Length
  start?: Length
  end?: Length
}

/** The insets that put a dialog at a place of the window; what is not given is free. */
export function resolveDialogPositionOffsets({ top, bottom, start, end }: DialogPosition) {
  return {
    top: formatPosition(top),
    bottom: formatPosition(bottom),
    insetInlineStart: formatPosition(start),
    insetInlineEnd: formatPosition(end),
  }
}

function formatPosition(length: Length | undefined): string {
  return length === undefined ? 'auto' : toCssLength(length)
}

/** The way from the middle of the window towards the trigger, for a dialog that enters from there. */
export function getDialogDirection(trigger: Element, distance = 16): { x: number; y: number } {
  const box = trigger.getBoundingClientRect()
  const dx = box.left + box.width / 2 - window.innerWidth / 2
  const dy = box.top + box.height / 2 - window.innerHeight / 2
  const length = Math.hypot(dx, dy) || 1
  return { x: Math.round((dx / length) * distance), y: Math.round((dy / length) * distance) }
}
