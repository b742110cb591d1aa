/*
 * Draws a padded, centred line of secondary text for a list without options, styled under the
 * theme name of the component that shows it.
 */
import * as stylex from '@stylexjs/stylex'
import { mergeProps } from '../../hooks/merge-props.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { color, spacing, text } from '../../tokens.stylex.ts'

const styles = stylex.create({
  empty: {
    padding: spacing[3],
    color: color.textSecondary,
    fontSize: text.labelSize,
    lineHeight: text.labelLeading,
    textAlign: 'center',
  },
})

/** Says in a list that there is nothing to choose. */
export function EmptyList({ component, text: message }: { component: string; text?: string }) {
  // The role keeps the box itself meaningless to assistive technology, while its words stay
  // readable.
  return (
    <div role="presentation" {...mergeProps(themeProps(component), stylex.props(styles.empty))}>
      {message}
    </div>
  )
}
