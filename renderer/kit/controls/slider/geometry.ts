import { getDecimalPrecision } from '../number-input/step.ts'

// The thumb never leaves its track: at the minimum its centre stands half a thumb inside the start, at the
// maximum half a thumb inside the end.

const THUMB_SIZE = 20
const INSET = THUMB_SIZE / 2

export function percentOf(value: number, min: number, max: number): number {
  return max === min ? 0 : ((value - min) / (max - min)) * 100
}

/** Where the centre of a thumb at this percent stands, as a CSS length. */
export function positionOf(percent: number): string {
  return calc(percent, INSET - (percent / 100) * THUMB_SIZE)
}

/** How far it is from one percent to another. */
export function spanBetween(from: number, to: number): string {
  return calc(to - from, -((to - from) / 100) * THUMB_SIZE)
}

/** The share of the track that a pointer at this offset means. */
export function fractionAt(offset: number, trackSize: number): number {
  if (trackSize > THUMB_SIZE) return (offset - INSET) / (trackSize - THUMB_SIZE)
  return trackSize > 0 ? offset / trackSize : 0
}

function calc(percent: number, pixels: number): string {
  const rounded = (number: number) => Number(number.toFixed(3))
  return `calc(${rounded(percent)}% ${pixels < 0 ? '-' : '+'} ${rounded(Math.abs(pixels))}px)`
}

/** The nearest value on the grid that begins at the minimum, without the residue of binary fractions. */
export function snapToStep(value: number, min: number, step: number): number {
  if (step <= 0) return value
  const snapped = min + Math.round((value - min) / step) * step
  return Number(snapped.toFixed(Math.min(20, Math.max(getDecimalPrecision(min), getDecimalPrecision(step)))))
}
