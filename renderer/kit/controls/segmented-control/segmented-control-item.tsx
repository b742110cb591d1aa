/*
 * Draws one choice of a segmented control as a button with the role of a radio. Size, layout,
 * variant and the chosen value come from the control through context, and a click on another item
 * reports its value back through the control's `onChange`. The item keeps no state, so its look,
 * `aria-checked` and tab stop change only when the control's value does. A disabled item remains a
 * working button for the browser, which is why the click handler checks for itself.
 */
import * as stylex from '@stylexjs/stylex'
import { useContext, type ButtonHTMLAttributes, type Ref } from 'react'
import { overlayStyles } from '../../button/overlay.ts'
import { focusOutlineProps } from '../../focus/outline.ts'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import { renderIconSlot, type IconSlot } from '../../icon/icon.tsx'
import { showWholeWhenCutOff } from '../../text/cut-off.ts'
import { themeProps } from '../../theme/theme-props.ts'
import {
  color,
  duration,
  font,
  layout as layoutTokens,
  radius,
  shadow,
  size as sizes,
  spacing,
  text,
} from '../../tokens.stylex.ts'
import { SegmentedControlContext } from './segmented-control-context.ts'

/**
 * Native `disabled` is not accepted; `isDisabled` becomes `aria-disabled`, which leaves the button
 * able to take focus and clicks.
 */
interface SegmentedControlItemProps
  extends StyledProps, Omit<ButtonHTMLAttributes<HTMLButtonElement>, 'className' | 'style' | 'disabled'> {
  value: string
  /**
   * Plain text, because it also goes into the `aria-label` and `data-label` attributes.
   */
  label: string
  /**
   * Leaves only the icon in view; the label then becomes the accessible name and overrides an
   * `aria-label` from the caller.
   */
  isLabelHidden?: boolean
  icon?: IconSlot
  isDisabled?: boolean
  ref?: Ref<HTMLButtonElement>
}

/**
 * Each underlined item carries its line from the start, transparent, so choosing it changes a
 * colour and not the height. In "fill", a basis of 0 with equal growth shares the width evenly
 * whatever the labels' lengths, and `minWidth: 0` lets a long label shrink to an ellipsis.
 */
const styles = stylex.create({
  base: {
    display: 'inline-flex',
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing['1_5'],
    boxSizing: 'border-box',
    minWidth: 0,
    borderStyle: 'none',
    borderRadius: radius.element,
    backgroundColor: 'transparent',
    color: color.textSecondary,
    fontFamily: font.familyBody,
    fontWeight: font.weightNormal,
    lineHeight: text.bodyLeading,
    whiteSpace: 'nowrap',
    cursor: 'default',
    transitionProperty: 'background-color, color',
    transitionDuration: { default: duration.fast, '@media (prefers-reduced-motion: reduce)': '0s' },
    transitionTimingFunction: layoutTokens.easeStandard,
  },
  fill: { flexGrow: 1, flexBasis: 0 },
  selectedRaised: {
    backgroundColor: color.backgroundRaised,
    boxShadow: shadow.low,
    color: color.textPrimary,
    fontWeight: font.weightMedium,
  },
  underline: {
    borderRadius: radius.none,
    marginBlockEnd: `calc(${layoutTokens.borderWidth} * -1)`,
    borderBlockEndWidth: spacing['0_5'],
    borderBlockEndStyle: 'solid',
    borderBlockEndColor: 'transparent',
  },
  selectedUnderline: {
    borderBlockEndColor: color.accent,
    color: color.textPrimary,
    fontWeight: font.weightMedium,
  },
  disabled: { color: color.textDisabled },
  label: {
    display: 'inline-block',
    minWidth: 0,
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    // Holds the place of the bolder words, so that choosing an item moves none of the others.
    '::after': {
      content: 'attr(data-label)',
      display: 'block',
      height: 0,
      fontWeight: font.weightMedium,
      visibility: 'hidden',
    },
  },
})

// Together with the strip's padding these are the heights of the kit's other controls.
const itemSizes = stylex.create({
  sm: {
    height: `calc(${sizes.elementSm} - ${spacing[1]})`,
    paddingInline: spacing[2],
    fontSize: font.sizeSm,
  },
  md: {
    height: `calc(${sizes.elementMd} - ${spacing[1]})`,
    paddingInline: spacing[3],
    fontSize: text.bodySize,
  },
  lg: {
    height: `calc(${sizes.elementLg} - ${spacing[1]})`,
    paddingInline: spacing[4],
    fontSize: text.bodySize,
  },
})

/** One choice of a `SegmentedControl`. */
export function SegmentedControlItem({
  ref,
  value,
  label,
  isLabelHidden = false,
  icon,
  isDisabled: isItemDisabled = false,
  onClick,
  xstyle,
  className,
  style,
  ...attributes
}: SegmentedControlItemProps) {
  const control = useContext(SegmentedControlContext)
  if (!control) throw new Error('SegmentedControlItem must be used within a SegmentedControl')
  const { size, layout, variant } = control
  const isSelected = control.value === value
  const isDisabled = control.isDisabled || isItemDisabled
  // Only the chosen item can be reached with Tab; the others get −1 and take focus by a press or
  // from script. If the whole control is disabled, the chosen item stays a stop only when there is
  // a disabled message, so that the keyboard can still get to it. An item disabled by itself is no
  // stop, even when chosen.
  const isTabStop = isSelected && !isItemDisabled && (!control.isDisabled || control.hasDisabledMessage)
  const isUnderlined = variant === 'underline'
  // `attributes` is spread first, so a caller cannot replace the role, the tab index or the
  // checked state. Among the styles the later ones win: a chosen item that is disabled keeps its
  // raised fill or line but takes the disabled text colour, and `xstyle` has the last word.
  return (
    <button
      {...attributes}
      ref={ref}
      type="button"
      role="radio"
      aria-checked={isSelected}
      aria-disabled={isDisabled || undefined}
      aria-label={isLabelHidden ? label : attributes['aria-label']}
      data-value={value}
      tabIndex={isTabStop ? 0 : -1}
      onClick={(event) => {
        // The caller hears every click, even on a disabled or already chosen item, and before the
        // control does.
        onClick?.(event)
        // Pressing the chosen item again reports nothing, so `onChange` means a different value.
        // Calling `preventDefault` in the caller's `onClick` does not hold the change back.
        if (!isDisabled && !isSelected) control.onChange(value)
      }}
      {...mergeProps(
        themeProps('segmented-control-item', {
          size,
          selected: isSelected ? 'selected' : null,
          disabled: isDisabled ? 'disabled' : null,
        }),
        focusOutlineProps.focusVisible(
          styles.base,
          itemSizes[size],
          isUnderlined && styles.underline,
          layout === 'fill' && styles.fill,
          isSelected && (isUnderlined ? styles.selectedUnderline : styles.selectedRaised),
          !isSelected && !isDisabled && overlayStyles.onSurface,
          isDisabled && styles.disabled,
          xstyle,
        ),
        className,
        style,
      )}
    >
      {renderIconSlot(icon, { size: size === 'sm' ? 'sm' : 'md' })}
      {!isLabelHidden && (
        <span data-label={label} onPointerEnter={showWholeWhenCutOff} {...stylex.props(styles.label)}>
          {label}
        </span>
      )}
    </button>
  )
}
