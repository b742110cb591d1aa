export interface StepRequest {
  currentValue: number | null
  direction: 1 | -1
  min?: number
  max?: number
  step?: number
  isIntegerOnly?: boolean
}

const MAX_DECIMALS = 12

/**
 * The next value up or down. Values lie on a grid that begins at the minimum; one between two grid points
 * moves to the nearer end of its gap, one on the grid a whole step.
 */
export function getSteppedValue({
  currentValue,
  direction,
  min,
  max,
  step,
  isIntegerOnly = false,
}: StepRequest): number | null {
  const size = effectiveStep(step, isIntegerOnly)
  const base = min !== undefined && (!isIntegerOnly || Number.isInteger(min)) ? min : 0
  const next =
    currentValue === null
      ? firstValue({ direction, min, max, isIntegerOnly })
      : roundTo(base + nextPosition((currentValue - base) / size, direction) * size, size, base)
  const limited = Math.min(Math.max(next, min ?? -Infinity), max ?? Infinity)
  if (!Number.isFinite(limited) || (isIntegerOnly && !Number.isInteger(limited))) return currentValue
  return limited === 0 ? 0 : limited
}

/** A step that cannot be taken counts as 1, and whole numbers move by whole steps. */
function effectiveStep(step: number | undefined, isIntegerOnly: boolean): number {
  if (step === undefined || !Number.isFinite(step) || step <= 0) return 1
  return isIntegerOnly ? Math.max(1, Math.round(step)) : step
}

function firstValue({ direction, min, max, isIntegerOnly }: Omit<StepRequest, 'currentValue'>): number {
  const bound = (direction === 1 ? min : max) ?? 0
  if (!isIntegerOnly) return bound
  return direction === 1 ? Math.ceil(bound) : Math.floor(bound)
}

/** The tolerance keeps a value whose binary form falls just short of the grid from counting as off it. */
function nextPosition(position: number, direction: 1 | -1): number {
  const tolerance = Number.EPSILON * Math.max(1, Math.abs(position)) * 4
  return direction === 1 ? Math.floor(position + tolerance) + 1 : Math.ceil(position - tolerance) - 1
}

function roundTo(value: number, step: number, base: number): number {
  const decimals = Math.max(getDecimalPrecision(step), getDecimalPrecision(base))
  return Number(value.toFixed(Math.min(decimals, MAX_DECIMALS)))
}

/** Digits after the decimal point, also of numbers so small that they are written with an exponent. */
export function getDecimalPrecision(value: number): number {
  const [mantissa = '', exponent = '0'] = String(value).split('e')
  const decimals = mantissa.split('.')[1]?.length ?? 0
  return Math.max(0, decimals - Number(exponent))
}
