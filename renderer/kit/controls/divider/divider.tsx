/*
 * Draws a separator as a flex box holding one growing line, or two with a label between them.
 * Orientation picks the axis along which the line grows and the side that gets its thickness. The
 * label, where there is one, also names the separator for assistive technology unless the caller
 * names it otherwise.
 */
import * as stylex from '@stylexjs/stylex'
import { useId, type HTMLAttributes, type ReactNode, type Ref } from 'react'
import { isShown } from '../../hooks/is-shown.ts'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { color, layout, spacing, text } from '../../tokens.stylex.ts'

export interface DividerProps
  extends StyledProps, Omit<HTMLAttributes<HTMLDivElement>, 'className' | 'style'> {
  orientation?: 'horizontal' | 'vertical'
  /** Stands in the middle of the line and names it. */
  label?: ReactNode
  variant?: 'subtle' | 'strong'
  /** Reaches through the padding of the container around it. */
  isFullBleed?: boolean
  /**
   * Not taken out in the component, so it reaches the element along with the other attributes.
   */
  ref?: Ref<HTMLDivElement>
}

/**
 * The bleed styles pull the divider outwards by the padding that the container publishes in custom
 * properties: with 16px at the inline start, the margin there becomes -16px. Where a property is
 * not set, spacing[0] is used in its place. Across, the inline sides are pulled, and down, the
 * block sides.
 */
const styles = stylex.create({
  horizontal: { display: 'flex', alignItems: 'center', gap: spacing[2] },
  vertical: { display: 'inline-flex', flexDirection: 'column', alignSelf: 'stretch', alignItems: 'center' },
  line: { flexGrow: 1, backgroundColor: color.border },
  strong: { backgroundColor: color.borderEmphasized },
  across: { height: layout.borderWidth },
  down: { width: layout.borderWidth },
  label: {
    color: color.textSecondary,
    fontSize: text.supportingSize,
    lineHeight: text.supportingLeading,
    overflowWrap: 'anywhere',
  },
  bleedAcross: {
    marginInlineStart: `calc(-1 * var(--container-padding-inline-start, ${spacing[0]}))`,
    marginInlineEnd: `calc(-1 * var(--container-padding-inline-end, ${spacing[0]}))`,
  },
  bleedDown: {
    marginBlockStart: `calc(-1 * var(--container-padding-block-start, ${spacing[0]}))`,
    marginBlockEnd: `calc(-1 * var(--container-padding-block-end, ${spacing[0]}))`,
  },
})

/** A thin line between groups, with a few words in it where the next group needs a name. */
export function Divider({
  orientation = 'horizontal',
  label,
  variant = 'subtle',
  isFullBleed = false,
  'aria-label': ariaLabel,
  'aria-labelledby': ariaLabelledBy,
  xstyle,
  className,
  style,
  ...attributes
}: DividerProps) {
  const labelId = useId()
  const hasLabel = isShown(label)
  const isHorizontal = orientation === 'horizontal'
  // Sets just the thickness; the length comes from flexGrow. Used twice, the element yields two
  // lines that share the free space equally, which keeps the label in the middle.
  const line = (
    <span
      {...stylex.props(
        styles.line,
        isHorizontal ? styles.across : styles.down,
        variant === 'strong' && styles.strong,
      )}
    />
  )
  // aria-labelledby outranks aria-label in browsers, so the label's id is set only when the caller
  // gave neither; otherwise it would defeat the caller's aria-label. The remaining attributes are
  // spread after the role and the ARIA props and can replace them, while class and style are
  // merged last.
  return (
    <div
      role="separator"
      aria-orientation={orientation}
      aria-label={ariaLabel}
      aria-labelledby={ariaLabelledBy ?? (hasLabel && !ariaLabel ? labelId : undefined)}
      {...attributes}
      {...mergeProps(
        themeProps('divider', { variant, orientation }),
        stylex.props(
          isHorizontal ? styles.horizontal : styles.vertical,
          isFullBleed && (isHorizontal ? styles.bleedAcross : styles.bleedDown),
          xstyle,
        ),
        className,
        style,
      )}
    >
      {line}
      {hasLabel && (
        <span id={labelId} {...stylex.props(styles.label)}>
          {label}
        </span>
      )}
      {hasLabel && line}
    </div>
  )
}
