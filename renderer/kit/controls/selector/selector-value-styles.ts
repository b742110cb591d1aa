import * as stylex from '@stylexjs/stylex'
import { color, spacing } from '../../tokens.stylex.ts'

/** The value on a trigger: one line, cut off where the field ends. */
export const selectorValueStyles = stylex.create({
  value: { display: 'flex', alignItems: 'center', gap: spacing[2], minWidth: 0 },
  text: {
    display: 'block',
    minWidth: 0,
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    // An empty value keeps the height of its line.
    '::before': { content: '"\\200b"' },
  },
  placeholder: { color: color.textSecondary },
})
