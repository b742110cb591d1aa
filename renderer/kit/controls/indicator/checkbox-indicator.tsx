import * as stylex from '@stylexjs/stylex'
import { mergeProps } from '../../hooks/merge-props.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { indicatorThemeProperties, type IndicatorProps } from './indicator-props.ts'
import { indicatorSizes, indicatorStyles } from './indicator-styles.ts'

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

/** A drawn checkbox. The control around it carries the state for assistive technology. */
export function CheckboxIndicator({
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
        themeProps('checkbox-indicator', indicatorThemeProperties({ state, size, isDisabled }), {
          legacyNames: ['checkbox'],
        }),
        stylex.props(
          indicatorStyles.base,
          indicatorStyles.square,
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
          <svg
            viewBox="0 0 10 10"
            {...mergeProps(
              themeProps(`checkbox-indicator-${state === 'checked' ? 'check' : 'dash'}`, { size }),
              stylex.props(styles.mark),
            )}
          >
            <path d={state === 'checked' ? 'M1.75 5.25 4 7.5 8.25 2.75' : 'M2 5h6'} />
          </svg>
        ))}
    </span>
  )
}
