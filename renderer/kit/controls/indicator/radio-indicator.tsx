/*
 * Draws a dot for any state but 'unchecked' and hands it to the shared frame, which makes the
 * circle.
 */
import * as stylex from '@stylexjs/stylex'
import { mergeProps } from '../../hooks/merge-props.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { radius } from '../../tokens.stylex.ts'
import { IndicatorFrame } from './indicator-frame.tsx'
import type { IndicatorProps } from './indicator-props.ts'

/**
 * Rounds to the nearest multiple of 2px: in a space of 20px, 43% is 8.6px and becomes 8px. The
 * colour is the text colour inherited from the frame.
 */
const styles = stylex.create({
  dot: {
    // Whole pixels: the screen would make an oval of anything else.
    width: 'round(43%, 2px)',
    height: 'round(43%, 2px)',
    borderRadius: radius.full,
    backgroundColor: 'currentColor',
  },
})

/** A drawn radio button. */
export function RadioIndicator({ children, ...indicator }: IndicatorProps) {
  const dot = indicator.state !== 'unchecked' && (
    <span
      {...mergeProps(
        themeProps('radio-indicator-dot', {}, { legacyNames: ['radio-dot'] }),
        stylex.props(styles.dot),
      )}
    />
  )
  return (
    <IndicatorFrame kind="radio" {...indicator}>
      {children ?? dot}
    </IndicatorFrame>
  )
}
