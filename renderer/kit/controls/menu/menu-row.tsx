/*
 * Draws the row that the menu's entries share and makes it behave like a menu item. Size and menu
 * id come from the menu's context, the rest from props; the caller supplies the role and the click
 * handler. Pointer movement puts focus on an enabled row, and the style for `:focus` then draws
 * the highlight, so no state is kept for it. A disabled row gets no tab index and no click
 * handler, which keeps it out of `menuItemSelector`.
 */
import * as stylex from '@stylexjs/stylex'
import type { HTMLAttributes, PointerEvent, ReactNode, Ref } from 'react'
import { isShown } from '../../hooks/is-shown.ts'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import { renderIconSlot, type IconSlot } from '../../icon/icon.tsx'
import { ItemEnd } from '../../list/item-content.tsx'
import { themeProps } from '../../theme/theme-props.ts'
import { color, focus, overlay, radius, size, spacing, text } from '../../tokens.stylex.ts'
import { CheckIndicator } from '../indicator/check-indicator.tsx'
import { LabelWithReason } from '../options/label-with-reason.tsx'
import { useDropdownMenu } from './menu-context.ts'

/** What every entry of a menu shows. */
export interface MenuRowContent {
  icon?: IconSlot
  label: ReactNode
  /** Under the label; on a disabled entry it is the reason and stands at the end. */
  description?: ReactNode
  endContent?: ReactNode
  /**
   * Leaves the row visible and marks it with `aria-disabled`, but drops `onClick`.
   */
  isDisabled?: boolean
  /** For a choice: the one that holds has a tick. */
  isChecked?: boolean
}

interface MenuRowProps
  extends MenuRowContent, StyledProps, Omit<HTMLAttributes<HTMLDivElement>, 'className' | 'style'> {
  /**
   * `destructive` colours label and icon as an error; on a disabled row the disabled colours win
   * for both.
   */
  variant?: 'default' | 'destructive'
  ref?: Ref<HTMLDivElement>
}

const styles = stylex.create({
  base: {
    display: 'flex',
    alignItems: 'center',
    gap: spacing[2],
    boxSizing: 'border-box',
    paddingBlock: spacing[1],
    paddingInline: spacing[2],
    borderRadius: radius.element,
    color: color.textPrimary,
    fontSize: text.bodySize,
    lineHeight: text.bodyLeading,
    cursor: 'default',
    userSelect: 'none',
  },
  // The pointer moves focus, so whatever is highlighted has it; the ring is for the keyboard alone.
  enabled: {
    backgroundColor: { default: 'transparent', ':focus': color.overlayHover },
    backgroundImage: { default: 'none', ':active': overlay.pressed },
    outlineOffset: `calc(${focus.width} * -1)`,
  },
  open: { backgroundColor: color.overlayHover },
  destructive: { color: color.textError },
  label: { flexGrow: 1, minWidth: 0, overflowWrap: 'anywhere' },
  disabled: { color: color.textDisabled },
  description: {
    display: 'block',
    color: color.textSecondary,
    fontSize: text.supportingSize,
    lineHeight: text.supportingLeading,
  },
})

/**
 * Minimum heights, so a row with a description or a wrapped label can grow past its size.
 */
const heights = stylex.create({
  sm: { minHeight: size.elementSm },
  md: { minHeight: size.elementMd },
  lg: { minHeight: size.elementLg },
})

/** An entry takes focus from the pointer, so that pointer and keyboard share one highlight. */
function focusOnHover({ currentTarget, pointerType }: PointerEvent<HTMLElement>) {
  // A finger does not hover, so touch is left out; the second test skips repeated calls while the
  // pointer moves inside a row that already has focus.
  if (pointerType !== 'touch' && document.activeElement !== currentTarget) {
    // Without `preventScroll` a row cut off at the edge would scroll in under the pointer, which
    // could then lie over another row.
    currentTarget.focus({ preventScroll: true })
  }
}

/** One entry of a menu, whatever its role. */
export function MenuRow({
  icon,
  label,
  description,
  endContent,
  isDisabled = false,
  isChecked,
  variant = 'default',
  onClick,
  onPointerMove,
  xstyle,
  className,
  style,
  ...attributes
}: MenuRowProps) {
  const { menuSize, menuId } = useDropdownMenu()
  const isDestructive = variant === 'destructive'
  // Attributes are spread after the defaults, so a caller may replace `data-menu`, `tabIndex` or
  // the aria values, but not the two handlers that follow.
  return (
    <div
      data-menu={menuId}
      tabIndex={isDisabled ? undefined : -1}
      aria-disabled={isDisabled || undefined}
      aria-checked={isChecked}
      {...attributes}
      onClick={isDisabled ? undefined : onClick}
      onPointerMove={(event) => {
        // The caller's handler is called on disabled rows too; only the move of focus depends on
        // the state.
        onPointerMove?.(event)
        if (!isDisabled) focusOnHover(event)
      }}
      {...mergeProps(
        themeProps('dropdown-menu-item', {
          size: menuSize,
          variant: isDestructive ? variant : null,
          disabled: isDisabled ? 'disabled' : null,
        }),
        stylex.props(
          styles.base,
          heights[menuSize],
          !isDisabled && styles.enabled,
          attributes['aria-expanded'] === true && styles.open,
          isDestructive && styles.destructive,
          xstyle,
        ),
        className,
        style,
      )}
    >
      {renderIconSlot(icon, {
        size: 'sm',
        color: isDisabled ? 'disabled' : isDestructive ? 'error' : 'secondary',
      })}
      <span {...stylex.props(styles.label, isDisabled && styles.disabled)}>
        {isDisabled && isShown(description) ? <LabelWithReason label={label} reason={description} /> : label}
        {!isDisabled && isShown(description) && (
          <span {...stylex.props(styles.description)}>{description}</span>
        )}
      </span>
      <ItemEnd>
        {isChecked ? (
          <>
            {endContent}
            <CheckIndicator state="checked" size={menuSize} isDisabled={isDisabled} />
          </>
        ) : (
          endContent
        )}
      </ItemEnd>
    </div>
  )
}
