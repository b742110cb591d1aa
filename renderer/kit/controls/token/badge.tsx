/*
 * Draws a label, with an optional icon before it, in a pill whose colours come from one table of
 * variants. The role and title worked out here stand before the caller's attributes, so the
 * caller's win; the merged class and style stand after them.
 */
import * as stylex from '@stylexjs/stylex'
import type { HTMLAttributes, ReactNode, Ref } from 'react'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import { renderIconSlot, type IconSlot } from '../../icon/icon.tsx'
import { themeProps } from '../../theme/theme-props.ts'
import { color, font, radius, spacing, text } from '../../tokens.stylex.ts'
import { hues } from './hues.ts'

const meanings = stylex.create({
  neutral: { backgroundColor: color.neutral, color: color.textPrimary },
  info: { backgroundColor: color.accent, color: color.onAccent },
  success: { backgroundColor: color.success, color: color.onSuccess },
  warning: { backgroundColor: color.warning, color: color.onWarning },
  error: { backgroundColor: color.error, color: color.onError },
})
/**
 * The two sets share no name. A hue called like a meaning would replace it, as the later spread
 * wins.
 */
const variants = { ...meanings, ...hues }

export type BadgeVariant = keyof typeof variants

interface BadgeProps extends StyledProps, Omit<HTMLAttributes<HTMLSpanElement>, 'className' | 'style'> {
  variant?: BadgeVariant
  label: ReactNode
  icon?: IconSlot
  ref?: Ref<HTMLSpanElement>
}

/**
 * The label needs `minWidth: 0`, because a flex item otherwise refuses to become narrower than its
 * text and the ellipsis would not appear.
 */
const styles = stylex.create({
  base: {
    display: 'inline-flex',
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing[1],
    boxSizing: 'border-box',
    minWidth: 0,
    maxWidth: '100%',
    height: spacing[5],
    paddingBlock: spacing[0],
    paddingInline: spacing[2],
    borderRadius: radius.full,
    fontFamily: 'inherit',
    fontSize: text.supportingSize,
    fontWeight: font.weightMedium,
    lineHeight: text.supportingLeading,
    whiteSpace: 'nowrap',
  },
  label: { minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis' },
})

/** A word or a count in a small coloured pill. */
export function Badge({
  variant = 'neutral',
  label,
  icon,
  xstyle,
  className,
  style,
  ref,
  ...attributes
}: BadgeProps) {
  // The title shows a label that is cut off. Testing the type and not the truth keeps a count of
  // 0, which gets the title "0". An empty string gets none, and neither does an element, which
  // `String` would turn into "[object Object]".
  const isText = typeof label === 'number' || (typeof label === 'string' && label !== '')
  return (
    <span
      ref={ref}
      // A name says what a bare count counts. Without a role it would go unheard.
      role={attributes['aria-label'] ? 'img' : undefined}
      title={isText ? String(label) : undefined}
      {...attributes}
      {...mergeProps(
        themeProps('badge', { variant }),
        stylex.props(styles.base, variants[variant], xstyle),
        className,
        style,
      )}
    >
      {renderIconSlot(icon, { size: 'xsm' })}
      <span {...stylex.props(styles.label)}>{label}</span>
    </span>
  )
}
