import { snapToStep } from './geometry.ts'

/** One value, or the low and the high one of a range. */
export type SliderValues = readonly [number] | readonly [number, number]

export interface SliderScale {
  min: number
  max: number
  step: number
  /** The least distance between the thumbs of a range, in steps. */
  minStepsBetweenThumbs: number
}

export function isSame(one: SliderValues, other: SliderValues): boolean {
  return one[0] === other[0] && one[1] === other[1]
}

const limit = (value: number, min: number, max: number) => Math.min(Math.max(value, min), max)

/** The values after one thumb has gone for a target: on the grid, in bounds, and not past the other thumb. */
export function moveThumb(
  values: SliderValues,
  thumb: number,
  target: number,
  { min, max, step, minStepsBetweenThumbs }: SliderScale,
): SliderValues {
  const wanted = limit(snapToStep(target, min, step), min, max)
  const [low, high] = values
  if (high === undefined) return [wanted]
  const gap = minStepsBetweenThumbs * step
  return thumb === 0
    ? [limit(Math.min(wanted, high - gap), min, max), high]
    : [low, limit(Math.max(wanted, low + gap), min, max)]
}

/** How far one thumb can go, for assistive technology. */
export function thumbBounds(
  values: SliderValues,
  thumb: number,
  { min, max, step, minStepsBetweenThumbs }: SliderScale,
): { min: number; max: number } {
  const [low, high] = values
  if (high === undefined) return { min, max }
  const gap = minStepsBetweenThumbs * step
  return thumb === 0 ? { min, max: limit(high - gap, min, max) } : { min: limit(low + gap, min, max), max }
}

const STEPS: Readonly<Record<string, number>> = {
  ArrowRight: 1,
  ArrowUp: 1,
  ArrowLeft: -1,
  ArrowDown: -1,
  PageUp: 10,
  PageDown: -10,
}

/** Where a key sends a thumb; nothing for a key that is not the slider's. */
export function keyTarget(key: string, value: number, { min, max, step }: SliderScale): number | undefined {
  if (key === 'Home') return min
  if (key === 'End') return max
  const steps = STEPS[key]
  return steps === undefined ? undefined : value + steps * step
}
