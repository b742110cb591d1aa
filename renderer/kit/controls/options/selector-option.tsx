import * as stylex from '@stylexjs/stylex'
import { createContext, useContext, type ReactNode } from 'react'
import { isShown } from '../../hooks/is-shown.ts'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import { renderIconSlot, type IconSlot } from '../../icon/icon.tsx'
import { ItemContent } from '../../list/item-content.tsx'
import { themeProps } from '../../theme/theme-props.ts'
import { spacing } from '../../tokens.stylex.ts'
import { LabelWithReason } from './label-with-reason.tsx'
import { isOptionDisabled, type OptionData } from './options.ts'

type RowLayout = 'stacked' | 'inline'

/** A surface with little height makes every option below it one line, whatever the option asks for. */
export const SelectorRowLayoutContext = createContext<RowLayout>('stacked')

interface SelectorOptionProps extends StyledProps {
  icon?: IconSlot
  label: ReactNode
  description?: ReactNode
  layout?: RowLayout
  endContent?: ReactNode
}

const styles = stylex.create({
  content: { display: 'flex', alignItems: 'center', gap: spacing[2], minWidth: 0, width: '100%' },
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
  const { icon, value, label = value, description } = option
  if (isOptionDisabled(option) && isShown(description)) {
    return <SelectorOption icon={icon} label={<LabelWithReason label={label} reason={description} />} />
  }
  return <SelectorOption icon={icon} label={label} description={description} />
}
