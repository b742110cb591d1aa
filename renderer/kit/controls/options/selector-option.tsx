import * as stylex from '@stylexjs/stylex'
import { createContext, useContext, type ReactNode } from 'react'
import { isShown } from '../../hooks/is-shown.ts'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import { renderIconSlot, type IconSlot } from '../../icon/icon.tsx'
import { ItemContent } from '../../list/item-content.tsx'
import { themeProps } from '../../theme/theme-props.ts'
import { color, spacing, text } from '../../tokens.stylex.ts'
import { isOptionDisabled, type OptionData } from './options.ts'

type RowLayout = 'stacked' | 'inline'

/** A surface with little height makes every option below it one line, whatever the option asks for. */
export const SelectorRowLayoutContext = createContext<RowLayout>('stacked')

export interface SelectorOptionProps extends StyledProps {
  icon?: IconSlot
  label: ReactNode
  description?: ReactNode
  layout?: RowLayout
  endContent?: ReactNode
}

const styles = stylex.create({
  content: { display: 'flex', alignItems: 'center', gap: spacing[2], minWidth: 0, width: '100%' },
  reason: {
    color: color.textSecondary,
    fontSize: text.supportingSize,
    fontWeight: text.supportingWeight,
    lineHeight: text.supportingLeading,
  },
})

/** What stands in a row of a selector. Pages use it for rows of their own. */
export function SelectorOption({
  icon,
  label,
  description,
  layout = 'stacked',
  endContent,
  xstyle,
  className,
  style,
}: SelectorOptionProps) {
  const rowLayout = useContext(SelectorRowLayoutContext)
  return (
    <span
      {...mergeProps(themeProps('selector-option'), stylex.props(styles.content, xstyle), className, style)}
    >
      <ItemContent
        startContent={renderIconSlot(icon, { size: 'sm', color: 'secondary' })}
        label={label}
        description={description}
        endContent={endContent}
        layout={rowLayout === 'inline' ? 'inline' : layout}
      />
    </span>
  )
}

/** A row as the kit draws it. The description of a disabled option is the reason, and stays readable. */
export function DefaultOption({ option }: { option: OptionData }) {
  const { icon, label, value, description } = option
  const hasReason = isOptionDisabled(option) && isShown(description)
  return (
    <SelectorOption
      icon={icon}
      label={label ?? value}
      description={hasReason ? undefined : description}
      endContent={hasReason && <span {...stylex.props(styles.reason)}>{description}</span>}
    />
  )
}
