/*
 * Puts together the list of styles for an input's box from its size, status and flags. There are
 * two outcomes: a full frame with border, background, height and focus outline, or, inside a
 * group, bare text styles that leave the frame to the group. StyleX lets the later style win for
 * each property, so the order of the returned list decides which state shows.
 */
import * as stylex from '@stylexjs/stylex'
import type { KitStyles } from '../../hooks/merge-props.ts'
import type { ControlSize } from '../../hooks/size.ts'
import type { InputStatusType } from '../../input/use-input-status-icon.tsx'
import { color, duration, font, layout, radius, size as sizes, spacing, text } from '../../tokens.stylex.ts'

/**
 * Inside a group just `isDisabled` and the size 'sm' make a difference; the status, `isReadOnly`
 * and `isActive` change nothing there.
 */
interface InputBoxOptions {
  size: ControlSize
  status?: InputStatusType
  isDisabled?: boolean
  isReadOnly?: boolean
  /** Shown as focused although focus is elsewhere: in the list that the input has opened. */
  isActive?: boolean
  /** Inside an input group, which draws the box around all its inputs. */
  isInGroup?: boolean
}

/**
 * The inset is a custom property and thus inherited. `inGroup` sets its own, or an input would
 * take over the inset of the group's frame around it.
 */
const styles = stylex.create({
  base: {
    display: 'flex',
    alignItems: 'center',
    gap: spacing[2],
    boxSizing: 'border-box',
    minWidth: 0,
    color: color.textPrimary,
    fontFamily: font.familyBody,
    fontSize: text.bodySize,
    lineHeight: text.bodyLeading,
    textAlign: 'start',
  },
  small: { fontSize: font.sizeSm },
  frame: {
    position: 'relative',
    zIndex: 1,
    width: '100%',
    paddingInline: 'var(--_input-inset)',
    borderWidth: layout.borderWidth,
    borderStyle: 'solid',
    borderRadius: radius.element,
    borderColor: {
      default: color.borderEmphasized,
      ':hover': color.textSecondary,
      ':focus-within': layout.inputFocus,
    },
    backgroundColor: color.backgroundSurface,
    outlineColor: layout.inputFocus,
    outlineOffset: spacing[0],
    outlineStyle: { default: 'none', ':focus-within': 'solid' },
    outlineWidth: layout.borderWidth,
    transitionProperty: 'border-color',
    transitionDuration: { default: duration.fast, '@media (prefers-reduced-motion: reduce)': '0s' },
  },
  active: { borderColor: layout.inputFocus, outlineStyle: 'solid' },
  readOnly: { backgroundColor: color.backgroundMuted },
  disabled: {
    borderColor: color.border,
    backgroundColor: color.backgroundMuted,
    cursor: 'default',
  },
  disabledText: { color: color.textDisabled },
  // The group gives the width; an input takes what its neighbours leave.
  inGroup: {
    '--_input-inset': spacing[0],
    flexGrow: 1,
    flexShrink: 1,
    flexBasis: `calc(${spacing[12]} * 2)`,
  },
})

/**
 * Each size sets the `--_input-inset` that `frame` reads for its inline padding, so a frame needs
 * one of these beside it.
 */
const heights = stylex.create({
  sm: { minHeight: sizes.elementSm, '--_input-inset': spacing[2] },
  md: { minHeight: sizes.elementMd, '--_input-inset': `calc(${spacing[2]} + ${spacing['0_5']})` },
  lg: { minHeight: sizes.elementLg, '--_input-inset': spacing[3] },
})

/**
 * A plain `borderColor` replaces the whole conditional one of `frame`, so the status colour also
 * stays on hover and focus.
 */
const statuses = stylex.create({
  error: { borderColor: color.error, outlineColor: color.error },
  warning: { borderColor: color.textWarning, outlineColor: color.textWarning },
  success: { borderColor: color.success, outlineColor: color.success },
})

/** The box that everything the author fills in is drawn in: text inputs, numbers, selectors, groups of them. */
export function inputBox({
  size,
  status,
  isDisabled = false,
  isReadOnly = false,
  isActive = false,
  isInGroup = false,
}: InputBoxOptions): KitStyles {
  if (isInGroup) {
    return [styles.base, size === 'sm' && styles.small, styles.inGroup, isDisabled && styles.disabledText]
  }
  // From weak to strong. An active box with an error has the solid outline of `active` in the
  // colour of the error; if it is disabled as well, `disabled` takes the border colour back to
  // `color.border`.
  return [
    styles.base,
    size === 'sm' && styles.small,
    styles.frame,
    heights[size],
    isReadOnly && styles.readOnly,
    isActive && styles.active,
    status && statuses[status],
    isDisabled && [styles.disabled, styles.disabledText],
  ]
}
