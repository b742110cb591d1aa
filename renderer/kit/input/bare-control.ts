import * as stylex from '@stylexjs/stylex'
import { color, spacing } from '../tokens.stylex.ts'

/** A native control without a look of its own: the box that it stands in is drawn, and wears its ring. */
export const bareControl = stylex.create({
  base: {
    minWidth: 0,
    padding: spacing[0],
    borderStyle: 'none',
    outlineStyle: 'none',
    backgroundColor: 'transparent',
    color: 'inherit',
    font: 'inherit',
    '::placeholder': { color: color.textSecondary, opacity: 1 },
  },
})
