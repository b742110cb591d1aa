/*
 * Reads the condition of a rule and answers it in two forms, as the text of a media query and as a
 * test against an environment in code. The two must agree, because the search for token cycles
 * uses the second to learn which queries can hold together. Breakpoint names stay names until
 * then; both forms turn them into pixels with the map they are given.
 */
import {
  isBreakpointName,
  WIDTH_BREAKPOINT_NAMES,
  type BreakpointName,
  type Breakpoints,
} from './breakpoints.ts'
import { assertAllowedKeys, assertRecord, cloneData, themePath } from './validation.ts'

/**
 * These lists give the types, the accepted values and the environments tried for cycles. A value
 * added here reaches all three, but the error messages in `normalizeCondition` spell the values
 * out and need the same change.
 */
export const POINTERS = ['coarse', 'fine'] as const
export const CONTRASTS = ['more', 'less', 'no-preference'] as const
export const MOTIONS = ['reduce', 'no-preference'] as const

/** When a theme adapts itself. All fields that are given must hold. */
export type Condition = {
  width?: { from?: BreakpointName; below?: BreakpointName }
  pointer?: (typeof POINTERS)[number]
  contrast?: (typeof CONTRASTS)[number]
  motion?: (typeof MOTIONS)[number]
}

/** Where a page is shown: the same facts that its media queries ask for. */
export type Environment = Required<Omit<Condition, 'width'>> & { width: number }

export function normalizeCondition(value: unknown, path: string): Condition {
  assertRecord(value, path)
  assertAllowedKeys(value, ['width', 'pointer', 'contrast', 'motion'], path)
  // Dropped before counting, so that `{ pointer: undefined }` is as empty as `{}`. A `null` stays
  // and is refused by its own check.
  const given = Object.fromEntries(Object.entries(value).filter(([, field]) => field !== undefined))
  if (!Object.keys(given).length) throw new Error(`${path} must contain at least one condition.`)
  const { width, pointer, contrast, motion } = cloneData(given)
  // Spreading `false` adds nothing, so an absent field leaves no key behind.
  return {
    ...(width !== undefined && { width: normalizeWidth(width, `${path}.width`) }),
    ...(pointer !== undefined && {
      pointer: oneOf(pointer, POINTERS, `${path}.pointer must be 'coarse' or 'fine'.`),
    }),
    ...(contrast !== undefined && {
      contrast: oneOf(contrast, CONTRASTS, `${path}.contrast must be 'more', 'less', or 'no-preference'.`),
    }),
    ...(motion !== undefined && {
      motion: oneOf(motion, MOTIONS, `${path}.motion must be 'reduce' or 'no-preference'.`),
    }),
  }
}

/**
 * Checks names only. Whether `from` lies under `below` depends on the breakpoints, which are not
 * known here; `mediaQueryForCondition` compares them.
 */
function normalizeWidth(value: unknown, path: string): NonNullable<Condition['width']> {
  assertRecord(value, path)
  assertAllowedKeys(value, ['from', 'below'], path)
  const width: NonNullable<Condition['width']> = {}
  for (const edge of ['from', 'below'] as const) {
    const name = value[edge]
    if (name === undefined) continue
    if (!isBreakpointName(name)) {
      throw new Error(`${path}.${edge} must be one of ${WIDTH_BREAKPOINT_NAMES.join(', ')}.`)
    }
    width[edge] = name
  }
  if (!width.from && !width.below) throw new Error(`${path} must contain \`from\`, \`below\`, or both.`)
  return width
}

/**
 * Returns the member of the list, not the input, which gives the narrow type without a cast.
 */
function oneOf<Value extends string>(value: unknown, allowed: readonly Value[], message: string): Value {
  const found = allowed.find((known) => known === value)
  if (found === undefined) throw new Error(message)
  return found
}

export function mediaQueryForCondition(
  themeName: string,
  ruleIndex: number,
  condition: Condition,
  points: Breakpoints,
): string {
  const path = `${themePath(themeName)}.adaptations.rules[${ruleIndex}].when`
  const { width, pointer, contrast, motion } = condition
  // Such a range could never hold. From `md` below `xl` is 768 to 1280 and passes; from `md` below
  // `md` is 768 to 768 and throws.
  if (width?.from && width.below && points[width.from] >= points[width.below]) {
    throw new Error(
      `${path}.width must resolve to \`from < below\`; ${width.from} is ${points[width.from]}px and ${width.below} is ${points[width.below]}px.`,
    )
  }
  // The lower edge is included and the upper is not, so at exactly 1280px a rule from `xl` applies
  // and one below `xl` does not.
  const parts = [
    width?.from && `(width >= ${points[width.from]}px)`,
    width?.below && `(width < ${points[width.below]}px)`,
    pointer && `(pointer: ${pointer})`,
    contrast && `(prefers-contrast: ${contrast})`,
    motion && `(prefers-reduced-motion: ${motion})`,
  ].filter(Boolean)
  // `normalizeCondition` already refuses an empty condition; this holds for one that was built in
  // another way.
  if (!parts.length) throw new Error(`${path} must contain at least one concrete condition.`)
  return parts.join(' and ')
}

/** What the media query of the condition says, asked of an environment in code. */
export function conditionMatchesEnvironment(
  condition: Condition,
  points: Breakpoints,
  environment: Environment,
): boolean {
  // The comparisons mirror the query: a width of 768 satisfies from `md` and fails below `md`. A
  // field that is absent accepts any environment. Change one form and the other must follow.
  const { width, pointer, contrast, motion } = condition
  if (width?.from && environment.width < points[width.from]) return false
  if (width?.below && environment.width >= points[width.below]) return false
  return (
    (!pointer || pointer === environment.pointer) &&
    (!contrast || contrast === environment.contrast) &&
    (!motion || motion === environment.motion)
  )
}
