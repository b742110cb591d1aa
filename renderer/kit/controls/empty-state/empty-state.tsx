/*
 * Draws a centred column for a place without content: an icon, a title, a description and actions,
 * of which only the title is drawn unconditionally. The compact flag picks smaller spacing and
 * text, stacks the actions, and is passed to the theme as a variant. The caller's attributes are
 * spread after the status role, so a caller can replace that role, while class and style are
 * merged with the component's own.
 */
import * as stylex from '@stylexjs/stylex'
import type { HTMLAttributes, ReactNode, Ref } from 'react'
import { isShown } from '../../hooks/is-shown.ts'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import { renderIconSlot, type IconSlot } from '../../icon/icon.tsx'
import type { HeadingLevel } from '../../text/text-styles.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { color, font, spacing, text } from '../../tokens.stylex.ts'

interface EmptyStateProps
  extends StyledProps, Omit<HTMLAttributes<HTMLDivElement>, 'className' | 'style' | 'title'> {
  /**
   * The native title attribute is left out of the inherited ones, since that is a plain string and
   * this can be any node.
   */
  title: ReactNode
  /** May hold blocks of its own. */
  description?: ReactNode
  /**
   * Drawn inside an aria-hidden wrapper, so whatever the icon tells has to be in the title or
   * description as well.
   */
  icon?: IconSlot
  actions?: ReactNode
  headingLevel?: HeadingLevel
  isCompact?: boolean
  /**
   * Not taken out by name in EmptyState, so it reaches the root div with the other attributes.
   */
  ref?: Ref<HTMLDivElement>
}

/**
 * Each compact style is passed after its base style and overrides just the properties it repeats:
 * a compact root goes from spacing[3] to spacing[2] in its gap and keeps the rest.
 */
const styles = stylex.create({
  root: {
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'center',
    gap: spacing[3],
    padding: spacing[6],
    overflowWrap: 'anywhere',
    textAlign: 'center',
  },
  compactRoot: { gap: spacing[2], padding: spacing[4] },
  icon: { display: 'inline-flex', color: color.iconSecondary },
  column: { display: 'grid', gap: spacing[1], maxWidth: 360 },
  title: {
    color: color.textPrimary,
    fontSize: text.largeSize,
    fontWeight: font.weightSemibold,
    lineHeight: text.largeLeading,
  },
  compactTitle: { fontSize: text.labelSize, lineHeight: text.labelLeading },
  description: {
    color: color.textSecondary,
    fontSize: text.bodySize,
    fontWeight: font.weightNormal,
    lineHeight: text.bodyLeading,
  },
  compactDescription: { fontSize: text.supportingSize, lineHeight: text.supportingLeading },
  actions: {
    display: 'flex',
    flexWrap: 'wrap',
    justifyContent: 'center',
    gap: spacing[2],
    maxWidth: '100%',
    paddingBlockStart: spacing[1],
  },
  compactActions: { flexDirection: 'column', alignItems: 'center' },
})

/** Says that there is nothing here, and what to do about it. */
export function EmptyState({
  title,
  description,
  icon,
  actions,
  headingLevel = 3,
  isCompact = false,
  xstyle,
  className,
  style,
  ...attributes
}: EmptyStateProps) {
  // The level becomes the tag name, so the default 3 gives an h3. A caller sets it to fit the
  // outline of the surrounding page; the look stays the same, as size and weight come from the
  // styles.
  const Title = `h${headingLevel}` as const
  const variant = { variant: isCompact ? 'compact' : null }
  return (
    <div
      role="status"
      {...attributes}
      {...mergeProps(
        themeProps('empty-state', variant),
        stylex.props(styles.root, isCompact && styles.compactRoot, xstyle),
        className,
        style,
      )}
    >
      {Boolean(icon) && (
        <span aria-hidden="true" {...stylex.props(styles.icon)}>
          {renderIconSlot(icon, { size: 'lg' })}
        </span>
      )}
      <div {...stylex.props(styles.column)}>
        <Title
          {...mergeProps(
            themeProps('empty-state-title', variant),
            stylex.props(styles.title, isCompact && styles.compactTitle),
          )}
        >
          {title}
        </Title>
        {isShown(description) && (
          <div
            {...mergeProps(
              themeProps('empty-state-description', variant),
              stylex.props(styles.description, isCompact && styles.compactDescription),
            )}
          >
            {description}
          </div>
        )}
      </div>
      {isShown(actions) && (
        <div {...stylex.props(styles.actions, isCompact && styles.compactActions)}>{actions}</div>
      )}
    </div>
  )
}
