/*
 * Holds the shape, colours and sizes from which the indicator frame picks by kind, state and size.
 * The unfilled border answers to hover and press on an ancestor marked with `indicatorScope`,
 * while `filled` and `disabled` set a plain border colour and so end that response.
 */
import * as stylex from '@stylexjs/stylex'
import { color, duration, layout, radius, spacing } from '../../tokens.stylex.ts'
import { indicatorScope } from './indicator-scope.stylex.ts'

/**
 * For readers who ask for less motion the colours still change, but at once.
 */
const STILL = '@media (prefers-reduced-motion: reduce)'

/** What the drawn checkbox and the drawn radio share. */
export const indicatorStyles = stylex.create({
  base: {
    display: 'inline-grid',
    placeItems: 'center',
    flexShrink: 0,
    boxSizing: 'border-box',
    borderWidth: layout.borderWidth,
    borderStyle: 'solid',
    borderColor: {
      default: color.borderEmphasized,
      [stylex.when.ancestor(':hover', indicatorScope)]: color.textSecondary,
      [stylex.when.ancestor(':active', indicatorScope)]: color.accent,
    },
    backgroundColor: color.backgroundSurface,
    color: color.onAccent,
    transitionProperty: 'background-color, border-color',
    transitionDuration: { default: duration.fast, [STILL]: '0s' },
    transitionTimingFunction: layout.easeStandard,
  },
  checkbox: { borderRadius: radius.inner },
  radio: { borderRadius: radius.full },
  filled: { borderColor: color.accent, backgroundColor: color.accent },
  disabled: { borderColor: color.borderEmphasized, opacity: 0.5 },
  disabledFill: { borderColor: color.accent },
})

/**
 * Outer measures: `base` uses `border-box`, so the border lies within them.
 */
export const indicatorSizes = stylex.create({
  sm: {
    width: `calc(${spacing[3]} + ${spacing['0_5']})`,
    height: `calc(${spacing[3]} + ${spacing['0_5']})`,
  },
  md: { width: spacing[4], height: spacing[4] },
  lg: { width: spacing[5], height: spacing[5] },
})
