import * as stylex from '@stylexjs/stylex'
import type { ReactNode } from 'react'
import { color, spacing, text } from '../../tokens.stylex.ts'

const styles = stylex.create({
  line: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'baseline',
    justifyContent: 'space-between',
    columnGap: spacing[3],
  },
  label: { minWidth: 0, maxWidth: '100%' },
  reason: {
    color: color.textSecondary,
    fontSize: text.supportingSize,
    fontWeight: text.supportingWeight,
    lineHeight: text.supportingLeading,
  },
})

/** What cannot be chosen, and why: at the end of the line, or below it where the two have no room. */
export function LabelWithReason({ label, reason }: { label: ReactNode; reason: ReactNode }) {
  return (
    <span {...stylex.props(styles.line)}>
      <span {...stylex.props(styles.label)}>{label}</span>
      <span {...stylex.props(styles.reason)}>{reason}</span>
    </span>
  )
}
