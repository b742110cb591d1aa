/*
 * Draws the span around a mark and turns state, size and disabledness into theme attributes and
 * styles. The mark itself arrives as children among the remaining attributes.
 */
import * as stylex from '@stylexjs/stylex'
import { mergeProps } from '../../hooks/merge-props.ts'
import { themeProps } from '../../theme/theme-props.ts'
import type { IndicatorProps } from './indicator-props.ts'
import { indicatorSizes, indicatorStyles } from './indicator-styles.ts'

interface IndicatorFrameProps extends IndicatorProps {
  kind: 'checkbox' | 'radio'
}

/** The box or the circle around a mark, in the colours of its state. The control around it carries that state
 * for assistive technology. */
export function IndicatorFrame({
  kind,
  state,
  size = 'md',
  isDisabled = false,
  xstyle,
  className,
  style,
  ...attributes
}: IndicatorFrameProps) {
  // 'indeterminate' counts as filled, so it gets the accent colours just as 'checked' does.
  const isFilled = state !== 'unchecked'
  // Order matters in the styles: `disabled` greys the border, and `disabledFill` after it brings
  // the accent back for a filled one. The caller's `xstyle` comes last.
  return (
    <span
      aria-hidden="true"
      {...attributes}
      {...mergeProps(
        themeProps(
          `${kind}-indicator`,
          { size, checked: isFilled ? state : null, disabled: isDisabled ? 'disabled' : null },
          { legacyNames: [kind] },
        ),
        stylex.props(
          indicatorStyles.base,
          indicatorStyles[kind],
          indicatorSizes[size],
          isFilled && indicatorStyles.filled,
          isDisabled && indicatorStyles.disabled,
          isDisabled && isFilled && indicatorStyles.disabledFill,
          xstyle,
        ),
        className,
        style,
      )}
    />
  )
}
