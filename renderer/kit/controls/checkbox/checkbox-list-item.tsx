/*
 * Shows a list row whose leading content is a checkbox, and works out from the surrounding list,
 * if there is one, whether the box is ticked, busy, disabled or read-only. With an array of values
 * in the list, the array decides and a toggle reports a new array to the list; otherwise the
 * item's own isChecked and onCheck serve. The row and the checkbox share a ref, through which
 * ListItem can reach the input.
 */
import { useContext, useId, useRef, type MouseEvent, type ReactNode } from 'react'
import { isShown } from '../../hooks/is-shown.ts'
import { ListContext } from '../../list/list-context.ts'
import { ListItem, type ListItemProps } from '../../list/list-item.tsx'
import { useTranslator } from '../../messages/provider.tsx'
import { indicatorScope } from '../indicator/indicator-scope.stylex.ts'
import { CheckboxInput } from './checkbox-input.tsx'
import { CheckboxListContext } from './checkbox-list-context.ts'

interface CheckboxListItemProps extends Omit<
  ListItemProps,
  'startContent' | 'isSelected' | 'interactiveRef' | 'href' | 'target' | 'rel' | 'onClick'
> {
  label: ReactNode
  /** Names the item in the list's array of values. */
  value?: string
  isLoading?: boolean
  /** For an item outside such a list. */
  isChecked?: boolean
  onCheck?: (isChecked: boolean) => void
  /**
   * Goes to the checkbox input and not to the row element.
   */
  onClick?: (event: MouseEvent<HTMLElement>) => void
}

/** A row with a box to tick. A click anywhere on it ticks the box. */
export function CheckboxListItem({
  label,
  'aria-label': ariaLabel,
  value,
  description,
  isDisabled: isItemDisabled = false,
  isLoading = false,
  isChecked = false,
  onCheck,
  onClick,
  xstyle,
  ...attributes
}: CheckboxListItemProps) {
  const translate = useTranslator()
  const list = useContext(CheckboxListContext)
  const { density } = useContext(ListContext)
  const checkboxRef = useRef<HTMLInputElement>(null)
  const labelID = useId()
  const descriptionID = useId()
  // Without a name the item could neither be found in the array nor be added to it, so it fails at
  // render and not at the first click.
  if (list?.value && value === undefined) {
    throw new Error(
      'CheckboxListItem requires a `value` prop when used inside CheckboxList with a value array.',
    )
  }

  const isDisabled = isItemDisabled || list?.isDisabled === true
  const isReadOnly = list?.isReadOnly === true
  // The test for undefined matters: an item without a value, in a list where nothing is loading,
  // would otherwise compare undefined with undefined and look busy for good.
  const isBusy = isLoading || (value !== undefined && list?.loadingValue === value)
  const checked = list?.value ? list.value.includes(value ?? '') : isChecked
  // Inside a list the row counts as interactive even without onCheck; alone, it needs onCheck to
  // be so.
  const isInteractive = !isReadOnly && (list !== undefined || onCheck !== undefined)
  // An aria-label replaces the visible text as the name of the box. Without one, the box points at
  // the span around the row's label, which also works for a label that is not a string.
  const isNamedByRow = ariaLabel === undefined
  const hasDescription = isShown(description)

  function toggle() {
    // Holds back a second toggle while the first is under way, as well as those on a disabled or
    // read-only row.
    if (isDisabled || isReadOnly || isBusy) return
    if (list?.value && value !== undefined) {
      // Builds a new array and leaves the list's own untouched. With ['b'] ticked, toggling 'a'
      // reports ['b', 'a'], and toggling 'b' reports []. The filter also drops duplicates of this
      // value.
      const others = list.value.filter((other) => other !== value)
      list.onChange?.(checked ? others : [...others, value], value)
    } else {
      onCheck?.(!checked)
    }
  }

  return (
    <ListItem
      {...attributes}
      label={isNamedByRow ? <span id={labelID}>{label}</span> : label}
      description={hasDescription ? <span id={descriptionID}>{description}</span> : undefined}
      isDisabled={isDisabled}
      isSelected={checked && !isDisabled && !isReadOnly}
      aria-busy={isBusy || undefined}
      xstyle={[isInteractive && !isDisabled && indicatorScope, xstyle]}
      interactiveRef={isInteractive || onClick ? checkboxRef : undefined}
      startContent={
        <CheckboxInput
          ref={checkboxRef}
          label={
            ariaLabel ?? (typeof label === 'string' ? label : translate('@velmor.checkboxList.item.checkbox'))
          }
          isLabelHidden
          aria-labelledby={isNamedByRow ? labelID : undefined}
          aria-describedby={hasDescription ? descriptionID : undefined}
          value={checked}
          onChange={toggle}
          onClick={onClick}
          isLoading={isBusy}
          isDisabled={isDisabled}
          isReadOnly={isReadOnly}
          size={density === 'compact' ? 'sm' : 'md'}
        />
      }
    />
  )
}
