import * as stylex from '@stylexjs/stylex'
import type { ReactNode } from 'react'
import { isShown } from '../hooks/is-shown.ts'
import type { KitStyles } from '../hooks/merge-props.ts'
import { color, spacing, text } from '../tokens.stylex.ts'

export interface ItemContentProps {
  startContent?: ReactNode
  label: ReactNode
  description?: ReactNode
  endContent?: ReactNode
  /** Whether the description stands under the label or beside it. */
  layout?: 'stacked' | 'inline'
  isDisabled?: boolean
}

const styles = stylex.create({
  side: { display: 'flex', alignItems: 'center', gap: spacing[2], flexShrink: 0 },
  // A count, a key, a reason: words at the end are a note to the label.
  end: {
    color: color.textSecondary,
    fontSize: text.supportingSize,
    fontWeight: text.supportingWeight,
    lineHeight: text.supportingLeading,
  },
  body: { flexGrow: 1, flexBasis: 0, minWidth: 0, overflowWrap: 'anywhere', textAlign: 'start' },
  inline: { display: 'flex', alignItems: 'baseline', columnGap: spacing[2], flexWrap: 'wrap' },
  label: { display: 'block' },
  disabled: { color: color.textDisabled },
  // It stays readable when the row is disabled: it is often the reason.
  description: {
    display: 'block',
    color: color.textSecondary,
    fontSize: text.supportingSize,
    fontWeight: text.supportingWeight,
    lineHeight: text.supportingLeading,
  },
})

/** What a row holds, whatever the row is: an entry of a list, of a menu, or an option. */
export function ItemContent({
  startContent,
  label,
  description,
  endContent,
  layout = 'stacked',
  isDisabled = false,
}: ItemContentProps) {
  return (
    <>
      {isShown(startContent) && (
        <span {...stylex.props(styles.side, isDisabled && styles.disabled)}>{startContent}</span>
      )}
      <span {...stylex.props(styles.body, layout === 'inline' && styles.inline)}>
        <span {...stylex.props(styles.label, isDisabled && styles.disabled)}>{label}</span>
        {isShown(description) && <span {...stylex.props(styles.description)}>{description}</span>}
      </span>
      <ItemEnd>{endContent}</ItemEnd>
    </>
  )
}

/** What stands at the end of a row. */
export function ItemEnd({ xstyle, children }: { xstyle?: KitStyles; children: ReactNode }) {
  return isShown(children) && <span {...stylex.props(styles.side, styles.end, xstyle)}>{children}</span>
}
