/*
 * Wraps its children in a `radiogroup` and shares one settings object with them through context.
 * The chosen value belongs to the caller: items report through `onChange`, and a new `value` comes
 * back down the same way. Labels, messages and the frame around the group come from
 * `useGroupField`. While the value is empty, a focus handler also decides which radio the keyboard
 * enters at.
 */
import * as stylex from '@stylexjs/stylex'
import { useId, useMemo, type FocusEvent, type ReactNode } from 'react'
import { mergeProps } from '../../hooks/merge-props.ts'
import type { ControlSize } from '../../hooks/size.ts'
import { useResolvedRequired } from '../../input/resolved-required.ts'
import {
  getInteractionModality,
  isKeyboardGoingBack,
  useInteractionModalityTracking,
} from '../../interaction/modality.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { spacing } from '../../tokens.stylex.ts'
import { useGroupField, type GroupFieldProps } from '../field/use-group-field.tsx'
import { RadioListContext } from './radio-list-context.ts'

export interface RadioListProps extends GroupFieldProps {
  /** The chosen item; the empty text while there is none. */
  value: string
  onChange: (value: string) => void
  orientation?: 'vertical' | 'horizontal'
  size?: ControlSize
  htmlName?: string
  children?: ReactNode
}

const styles = stylex.create({
  vertical: { display: 'flex', flexDirection: 'column', gap: spacing[2] },
  horizontal: { display: 'flex', flexWrap: 'wrap', columnGap: spacing[5], rowGap: spacing[2] },
})

/** One choice among a few, all of them in view. */
export function RadioList({
  value,
  onChange,
  orientation = 'vertical',
  size = 'md',
  htmlName,
  children,
  ...field
}: RadioListProps) {
  useInteractionModalityTracking()
  // Radios with one name form one native group, so a generated name keeps two lists on a page
  // apart.
  const generatedName = useId()
  const name = htmlName ?? generatedName
  const { labelID, describedBy, hasDisabledMessage, groupRef, renderField } = useGroupField(field)
  const { isDisabled = false, isRequired = false, isOptional, status } = field
  // Feeds only `aria-required`; the inputs' own `required` follows the plain `isRequired` in the
  // settings.
  const isEffectivelyRequired = useResolvedRequired({ isRequired: field.isRequired, isOptional })
  // A new object would redraw every item that reads the context, which also happens when the
  // caller passes a new `onChange` on each render.
  const settings = useMemo(
    () => ({ name, value, onChange, isDisabled, hasDisabledMessage, isRequired, size, status }),
    [name, value, onChange, isDisabled, hasDisabledMessage, isRequired, size, status],
  )
  return renderField(
    <div
      ref={groupRef}
      role="radiogroup"
      aria-labelledby={labelID}
      aria-describedby={describedBy}
      aria-invalid={status?.type === 'error' || undefined}
      aria-required={isEffectivelyRequired || undefined}
      aria-disabled={isDisabled || undefined}
      onFocus={value === '' ? enterAtTheRightEnd : undefined}
      {...mergeProps(themeProps('radio-list', { orientation, size }), stylex.props(styles[orientation]))}
    >
      <RadioListContext value={settings}>{children}</RadioListContext>
    </div>,
  )
}

/**
 * While nothing is chosen, the keyboard enters at the first item, and backwards at the last; the browser alone
 * would go to where it was last time. A press goes where it was aimed.
 */
function enterAtTheRightEnd(event: FocusEvent<HTMLElement>) {
  const { currentTarget: group, target, relatedTarget } = event
  if (getInteractionModality() !== 'keyboard') return
  // Focus moving inside the group is left alone. This also ends the second focus event, which the
  // `focus()` call below sets off.
  if (relatedTarget instanceof Node && group.contains(relatedTarget)) return
  // With three radios of which the first is natively disabled, going forward lands on the second
  // and going back on the third. Focus on anything but an enabled radio stays where it is.
  const radios = [...group.querySelectorAll<HTMLInputElement>('input[type="radio"]:enabled')]
  if (radios.some((radio) => radio === target)) radios.at(isKeyboardGoingBack() ? -1 : 0)?.focus()
}
