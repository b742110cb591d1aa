import * as stylex from '@stylexjs/stylex'
import { mergeProps } from '../../hooks/merge-props.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { radius } from '../../tokens.stylex.ts'
import { indicatorThemeProperties, type IndicatorProps } from './indicator-props.ts'
import { indicatorSizes, indicatorStyles } from './indicator-styles.ts'

const styles = stylex.create({
  dot: { width: '43%', height: '43%', borderRadius: radius.full, backgroundColor: 'currentColor' },
})

/** A drawn radio button. The control around it carries the state for assistive technology. */
export function RadioIndicator({
  state,
  size = 'md',
  isDisabled = false,
  children,
  xstyle,
  className,
  style,
  ...attributes
}: IndicatorProps) {
  const isFilled = state !== 'unchecked'
  return (
    <span
      aria-hidden="true"
      {...attributes}
      {...mergeProps(
        themeProps('radio-indicator', indicatorThemeProperties({ state, size, isDisabled }), {
          legacyNames: ['radio'],
        }),
        stylex.props(
          indicatorStyles.base,
          indicatorStyles.round,
          indicatorSizes[size],
          isFilled && indicatorStyles.filled,
          isDisabled && indicatorStyles.disabled,
          isDisabled && isFilled && indicatorStyles.disabledFill,
          xstyle,
        ),
        className,
        style,
      )}
    >
      {children ??
        (isFilled && (
          <span
            {...mergeProps(
              themeProps('radio-indicator-dot', {}, { legacyNames: ['radio-dot'] }),
              stylex.props(styles.dot),
            )}
          />
        ))}
    </span>
  )
}
