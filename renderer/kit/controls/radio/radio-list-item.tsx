/*
 * Pairs a native radio input with a drawn indicator and sets both at the start of an `Item` row.
 * The row holds no choice of its own: name, chosen value, size and disabled state come down
 * through `RadioListContext`, and a change goes back up through the list's `onChange`. Input and
 * indicator both follow `isSelected`, so they move only once the list hands down a new value.
 */
import * as stylex from '@stylexjs/stylex'
import { useContext, useId, useRef, type MouseEvent, type ReactNode, type Ref } from 'react'
import { isShown } from '../../hooks/is-shown.ts'
import { mergeProps } from '../../hooks/merge-props.ts'
import { useMergedRefs } from '../../hooks/merge-refs.ts'
import { useIndicatorFocusRing } from '../../input/indicator-focus-ring.ts'
import { Item, type ItemProps } from '../../list/item.tsx'
import { themeProps } from '../../theme/theme-props.ts'
import { radius, spacing } from '../../tokens.stylex.ts'
import { choiceStyles, indicatorBoxSizes } from '../checkbox/choice-styles.ts'
import { disabledControlProps } from '../field/use-disabled-message.tsx'
import { indicatorScope } from '../indicator/indicator-scope.stylex.ts'
import { RadioIndicator } from '../indicator/radio-indicator.tsx'
import { RadioListContext } from './radio-list-context.ts'

interface RadioListItemProps extends Omit<
  ItemProps,
  | 'interactiveRef'
  | 'isSelected'
  | 'href'
  | 'target'
  | 'rel'
  | 'as'
  | 'marker'
  | 'density'
  | 'onClick'
  | 'ref'
> {
  label: ReactNode
  /**
   * Compared with the list's value. The empty text there means no choice, so an item whose value
   * is empty would show as chosen exactly then.
   */
  value: string
  /** Called when the item is pressed, chosen already or not. */
  onClick?: (event: MouseEvent<HTMLElement>) => void
  /** The native radio button. */
  ref?: Ref<HTMLInputElement>
}

const styles = stylex.create({
  row: {
    alignItems: 'flex-start',
    paddingBlock: spacing[0],
    paddingInline: spacing[0],
    borderRadius: radius.none,
    backgroundImage: 'none',
    backgroundColor: 'transparent',
  },
})

/** One choice of a `RadioList`. A click anywhere on its row chooses it. */
export function RadioListItem({
  ref,
  label,
  'aria-label': ariaLabel,
  value,
  description,
  isDisabled: isItemDisabled = false,
  startContent,
  onClick,
  xstyle,
  className,
  style,
  ...attributes
}: RadioListItemProps) {
  const list = useContext(RadioListContext)
  if (!list) throw new Error('RadioListItem must be used within an RadioList')
  const labelID = useId()
  const descriptionID = useId()
  const radioRef = useRef<HTMLInputElement>(null)
  // The caller's ref and `radioRef` both get the input; `Item` needs the second one as its
  // `interactiveRef`.
  const mergedRef = useMergedRefs(ref, radioRef)
  const boxRef = useRef<HTMLSpanElement>(null)
  const isDisabled = list.isDisabled || isItemDisabled
  const { focusProps } = useIndicatorFocusRing(boxRef, isDisabled)
  const isSelected = list.value === value
  // Decides both whether the description is drawn and whether the input refers to its id, so
  // `aria-describedby` has no missing target.
  const hasDescription = isShown(description)
  const { size } = list

  // The second argument of `disabledControlProps` is true only for an item that is not disabled by
  // itself in a list with a disabled message, since that message explains the list and not the
  // single item.
  const radio = (
    <span ref={boxRef} {...stylex.props(choiceStyles.indicatorBox, indicatorBoxSizes[size])}>
      <RadioIndicator state={isSelected ? 'checked' : 'unchecked'} size={size} isDisabled={isDisabled} />
      <input
        ref={mergedRef}
        type="radio"
        name={list.name}
        value={value}
        checked={isSelected}
        required={list.isRequired}
        aria-label={ariaLabel}
        aria-labelledby={ariaLabel === undefined ? labelID : undefined}
        aria-describedby={hasDescription ? descriptionID : undefined}
        {...disabledControlProps(isDisabled, list.hasDisabledMessage && !isItemDisabled)}
        onChange={({ nativeEvent }) => {
          // React derives a radio's change from its click, so `nativeEvent` is that click: an
          // `onClick` that calls `preventDefault` also keeps the choice from the list.
          if (!isDisabled && !nativeEvent.defaultPrevented) list.onChange(value)
        }}
        onClick={onClick}
        {...focusProps}
        {...stylex.props(choiceStyles.input)}
      />
    </span>
  )
  // `attributes` comes first, so the props set here win over it.
  return (
    <Item
      {...attributes}
      isDisabled={isDisabled}
      interactiveRef={radioRef}
      startContent={
        <>
          {radio}
          {startContent}
        </>
      }
      label={<span id={labelID}>{label}</span>}
      description={hasDescription ? <span id={descriptionID}>{description}</span> : undefined}
      {...mergeProps(
        themeProps('radio-list-item', {
          size,
          selected: isSelected ? 'selected' : null,
          disabled: isDisabled ? 'disabled' : null,
        }),
        undefined,
        className,
        style,
      )}
      xstyle={[styles.row, size === 'sm' && choiceStyles.smallLabel, !isDisabled && indicatorScope, xstyle]}
    />
  )
}
