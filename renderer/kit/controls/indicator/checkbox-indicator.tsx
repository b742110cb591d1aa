/*
 * Picks the mark for the state, a check or a dash, and hands it to the shared frame, which draws
 * the box.
 */
import * as stylex from '@stylexjs/stylex'
import { mergeProps } from '../../hooks/merge-props.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { IndicatorFrame } from './indicator-frame.tsx'
import type { IndicatorProps } from './indicator-props.ts'

const styles = stylex.create({
  mark: {
    width: '70%',
    height: '70%',
    fill: 'none',
    stroke: 'currentColor',
    strokeLinecap: 'round',
    strokeLinejoin: 'round',
    strokeWidth: 1.5,
  },
})

/** A drawn checkbox. */
export function CheckboxIndicator({ children, ...indicator }: IndicatorProps) {
  // Read without being taken out, since the frame needs both as well.
  const { state, size = 'md' } = indicator
  const mark = state !== 'unchecked' && (
    <svg
      viewBox="0 0 10 10"
      {...mergeProps(
        themeProps(`checkbox-indicator-${state === 'checked' ? 'check' : 'dash'}`, { size }),
        stylex.props(styles.mark),
      )}
    >
      <path d={state === 'checked' ? 'M1.75 5.25 4 7.5 8.25 2.75' : 'M2 5h6'} />
    </svg>
  )
  // Children that are null or undefined leave the built-in mark in place; `false` would empty the
  // box.
  return (
    <IndicatorFrame kind="checkbox" {...indicator}>
      {children ?? mark}
    </IndicatorFrame>
  )
}
