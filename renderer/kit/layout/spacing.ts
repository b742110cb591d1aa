import * as stylex from '@stylexjs/stylex'
import type { KitStyles } from '../hooks/merge-props.ts'

/** Steps of the spacing scale; a step is 4 px in the product's theme. */
export type SpacingStep = 0 | 0.5 | 1 | 1.5 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9 | 10 | 11 | 12

/** The spacing token of a step, for styles that take it at run time. */
export function spacingVar(step: SpacingStep): string {
  return `var(--spacing-${String(step).replace('.', '-')})`
}

/** A number of CSS pixels or any CSS length. */
export type Length = number | string

export interface BoxSize {
  width?: Length
  height?: Length
  maxWidth?: Length
  minHeight?: Length
}

export function toCssLength(length: Length): string {
  return typeof length === 'number' ? `${length}px` : length
}

/** The size properties of a box as inline declarations; absent ones leave no trace. */
export function getBoxSize({ width, height, maxWidth, minHeight }: BoxSize): Record<string, string> {
  const sizes = Object.entries({ width, height, maxWidth, minHeight })
  return Object.fromEntries(
    sizes.flatMap(([name, length]) => (length === undefined ? [] : [[name, toCssLength(length)]])),
  )
}

const sizeStyles = stylex.create({
  width: (width: string) => ({ width }),
  height: (height: string) => ({ height }),
  maxWidth: (maxWidth: string) => ({ maxWidth }),
  minHeight: (minHeight: string) => ({ minHeight }),
})

/** The same as kit styles, for boxes whose caller may still change them by `xstyle` or `style`. */
export function getBoxSizeStyles({ width, height, maxWidth, minHeight }: BoxSize): KitStyles {
  return [
    width !== undefined && sizeStyles.width(toCssLength(width)),
    height !== undefined && sizeStyles.height(toCssLength(height)),
    maxWidth !== undefined && sizeStyles.maxWidth(toCssLength(maxWidth)),
    minHeight !== undefined && sizeStyles.minHeight(toCssLength(minHeight)),
  ]
}
