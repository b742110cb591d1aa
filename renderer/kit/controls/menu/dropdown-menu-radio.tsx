/*
 * Lets a menu hold one value out of several. The group publishes its value, change handler and
 * closing rule through a context; an item compares its own value with the group's to show its
 * tick, and reports a click back the same way. The group stores nothing itself: the tick moves
 * only when the owner passes a new `value`.
 */
import * as stylex from '@stylexjs/stylex'
import { createContext, useContext, useMemo, type HTMLAttributes, type ReactNode, type Ref } from 'react'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import { useDropdownMenu } from './menu-context.ts'
import { MenuRow, type MenuRowContent } from './menu-row.tsx'

interface RadioGroupSettings {
  /**
   * With `undefined` no item has the tick, since an item's value is a string.
   */
  value: string | undefined
  onChange?: (value: string) => void
  hasCloseOnSelect: boolean
}

export const DropdownMenuRadioGroupContext = createContext<RadioGroupSettings | undefined>(undefined)

interface DropdownMenuRadioGroupProps
  extends StyledProps, Omit<HTMLAttributes<HTMLDivElement>, 'className' | 'style' | 'onChange'> {
  value?: string
  onChange?: (value: string) => void
  /** The group's accessible name. */
  label: string
  hasCloseOnSelect?: boolean
  children?: ReactNode
  ref?: Ref<HTMLDivElement>
}

/** A single choice inside a menu. */
export function DropdownMenuRadioGroup({
  value,
  onChange,
  label,
  hasCloseOnSelect = true,
  xstyle,
  className,
  style,
  ...attributes
}: DropdownMenuRadioGroupProps) {
  // Without the memo a new object at each render would make every item under the context render
  // again.
  const settings = useMemo(() => ({ value, onChange, hasCloseOnSelect }), [value, onChange, hasCloseOnSelect])
  return (
    <DropdownMenuRadioGroupContext value={settings}>
      <div
        role="group"
        aria-label={label}
        {...attributes}
        {...mergeProps({}, stylex.props(xstyle), className, style)}
      />
    </DropdownMenuRadioGroupContext>
  )
}

interface DropdownMenuRadioItemProps
  extends
    MenuRowContent,
    StyledProps,
    Omit<HTMLAttributes<HTMLDivElement>, 'className' | 'style' | 'onClick'> {
  value: string
  ref?: Ref<HTMLDivElement>
}

export function DropdownMenuRadioItem({ value, ...row }: DropdownMenuRadioItemProps) {
  const { closeMenu } = useDropdownMenu()
  const group = useContext(DropdownMenuRadioGroupContext)
  if (!group) throw new Error('DropdownMenuRadioItem must be used within a DropdownMenuRadioGroup')
  return (
    <MenuRow
      role="menuitemradio"
      {...row}
      isChecked={group.value === value}
      onClick={() => {
        // Picking the item that already holds calls `onChange` again with the same value.
        group.onChange?.(value)
        if (group.hasCloseOnSelect) closeMenu?.()
      }}
    />
  )
}
