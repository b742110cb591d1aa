import * as stylex from '@stylexjs/stylex'
import { memo, type ReactNode } from 'react'
import { mergeProps, type KitStyles } from '../../hooks/merge-props.ts'
import type { ControlSize } from '../../hooks/size.ts'
import { themeProps, type ThemeProperties } from '../../theme/theme-props.ts'
import { color, font, layout, radius, spacing, text } from '../../tokens.stylex.ts'
import { isOptionDisabled, type SelectableOption } from './options.ts'

export interface OptionRowProps {
  id: string
  option: SelectableOption
  index: number
  /** The row's place among the lines of the list. */
  line: number
  isSelected: boolean
  isHighlighted: boolean
  size: ControlSize
  /** The name and the states by which a theme finds the row. */
  component: string
  states?: ThemeProperties
  /** How many options the list has, when not all of them are in the page. */
  setSize?: number
  'aria-label'?: string
  /** Keeps its identity, as the row is drawn anew without it. */
  xstyle?: KitStyles
  children: (option: SelectableOption, isSelected: boolean) => ReactNode
}

const styles = stylex.create({
  row: {
    display: 'flex',
    alignItems: 'center',
    gap: spacing[2],
    boxSizing: 'border-box',
    width: '100%',
    borderRadius: radius.element,
    color: color.textPrimary,
    fontSize: text.labelSize,
    lineHeight: text.labelLeading,
    cursor: 'default',
    userSelect: 'none',
  },
  // High contrast takes the fill away, and shows the line.
  highlighted: {
    backgroundColor: color.overlayHover,
    outlineColor: 'transparent',
    outlineOffset: `calc(${layout.borderWidth} * -1)`,
    outlineStyle: 'solid',
    outlineWidth: layout.borderWidth,
  },
  selected: { fontWeight: font.weightMedium },
  // Not by opacity: the reason, in a colour of its own, is there to be read.
  disabled: { color: color.textDisabled },
})

const sizes = stylex.create({
  sm: { paddingBlock: spacing[1], paddingInline: spacing[2], fontSize: font.sizeSm },
  md: { paddingBlock: spacing['1_5'], paddingInline: spacing[2] },
  lg: { padding: spacing[2] },
})

/** One option of an open list. The list hears its clicks and the pointer over it. */
export const OptionRow = memo(function OptionRow({
  id,
  option,
  index,
  line,
  isSelected,
  isHighlighted,
  size,
  component,
  states,
  setSize,
  'aria-label': ariaLabel,
  xstyle,
  children,
}: OptionRowProps) {
  const isDisabled = isOptionDisabled(option)
  return (
    <div
      id={id}
      role="option"
      aria-selected={isSelected}
      aria-disabled={isDisabled || undefined}
      aria-label={ariaLabel}
      aria-setsize={setSize}
      aria-posinset={setSize === undefined ? undefined : index + 1}
      data-list-row={line}
      data-option={index}
      {...mergeProps(
        themeProps(component, {
          size,
          selected: isSelected ? 'selected' : null,
          disabled: isDisabled ? 'disabled' : null,
          ...states,
        }),
        stylex.props(
          styles.row,
          sizes[size],
          isHighlighted && styles.highlighted,
          isSelected && styles.selected,
          isDisabled && styles.disabled,
          xstyle,
        ),
      )}
    >
      {children(option, isSelected)}
    </div>
  )
})
