/*
 * Holds the named page widths and the checks that make a map of them usable. Overrides may be
 * partial, an effective map must name all widths, and the order is compared last, because it needs
 * the complete map of finite numbers that the earlier checks give.
 */
import { assertAllowedKeys, assertRecord } from './validation.ts'

/**
 * The order carries meaning: neighbours are compared along this list, so a new name must stand at
 * its place by width.
 */
export const WIDTH_BREAKPOINT_NAMES = ['sm', 'md', 'lg', 'xl'] as const

export type BreakpointName = (typeof WIDTH_BREAKPOINT_NAMES)[number]

/** Page widths in CSS pixels, each above the one before. */
export type Breakpoints = Record<BreakpointName, number>

export const DEFAULT_WIDTH_BREAKPOINTS: Readonly<Breakpoints> = { sm: 640, md: 768, lg: 1024, xl: 1280 }

export function isBreakpointName(name: unknown): name is BreakpointName {
  return WIDTH_BREAKPOINT_NAMES.some((known) => known === name)
}

/**
 * A width that is absent or `undefined` gets no key, so spreading the result over another map
 * leaves that map's width alone.
 */
export function normalizeBreakpointOverrides(value: unknown, path: string): Partial<Breakpoints> {
  assertRecord(value, path)
  assertAllowedKeys(value, WIDTH_BREAKPOINT_NAMES, path)
  const points: Partial<Breakpoints> = {}
  for (const name of WIDTH_BREAKPOINT_NAMES) {
    const width = value[name]
    if (width === undefined) continue
    if (typeof width !== 'number' || !Number.isFinite(width) || width <= 0) {
      throw new Error(`${path}.${name} must be a finite positive number of CSS pixels.`)
    }
    points[name] = width
  }
  return points
}

export function assertCompleteBreakpoints(value: unknown, path: string): Breakpoints {
  const points = normalizeBreakpointOverrides(value, path)
  const width = (name: BreakpointName) => {
    const point = points[name]
    if (point === undefined) throw new Error(`${path}.${name} is missing from the effective breakpoint map.`)
    return point
  }
  return { sm: width('sm'), md: width('md'), lg: width('lg'), xl: width('xl') }
}

/**
 * Equal widths are refused as well: with `sm` and `md` both at 640, the range from `sm` to below
 * `md` would be empty. The first name has no neighbour to compare.
 */
export function assertIncreasingBreakpoints(points: Breakpoints, path: string): void {
  let previous: BreakpointName | undefined
  for (const name of WIDTH_BREAKPOINT_NAMES) {
    if (previous && points[name] <= points[previous]) {
      throw new Error(
        `${path} must be strictly increasing: ${name} (${points[name]}) is not above ${previous} (${points[previous]}).`,
      )
    }
    previous = name
  }
}
