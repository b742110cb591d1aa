import * as stylex from '@stylexjs/stylex'
import { useId, useMemo, type FocusEvent, type ReactNode, type Ref } from 'react'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import type { ControlSize } from '../../hooks/size.ts'
import { useResolvedRequired } from '../../input/resolved-required.ts'
import type { InputStatus } from '../../input/use-input-status-icon.tsx'
import { getInteractionModality, useInteractionModalityTracking } from '../../interaction/modality.ts'
import type { Length } from '../../layout/spacing.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { spacing } from '../../tokens.stylex.ts'
import { fieldIds, joinIds } from '../field/field-ids.ts'
import { Field } from '../field/field.tsx'
import { useDisabledMessage } from '../field/use-disabled-message.tsx'
import { RadioListContext } from './radio-list-context.ts'

export interface RadioListProps extends StyledProps {
  label: ReactNode
  isLabelHidden?: boolean
  labelTooltip?: ReactNode
  description?: ReactNode
  /** The chosen item; the empty text while there is none. */
  value: string
  onChange: (value: string) => void
  orientation?: 'vertical' | 'horizontal'
  isDisabled?: boolean
  disabledMessage?: ReactNode
  isRequired?: boolean
  isOptional?: boolean
  size?: ControlSize
  status?: InputStatus
  width?: Length
  htmlName?: string
  'data-testid'?: string
  children?: ReactNode
  ref?: Ref<HTMLDivElement>
}

const styles = stylex.create({
  vertical: { display: 'flex', flexDirection: 'column', gap: spacing[2] },
  horizontal: { display: 'flex', flexWrap: 'wrap', columnGap: spacing[5], rowGap: spacing[2] },
})

/** One choice among a few, all of them in view. */
export function RadioList({
  ref,
  label,
  isLabelHidden,
  labelTooltip,
  description,
  value,
  onChange,
  orientation = 'vertical',
  isDisabled = false,
  disabledMessage,
  isRequired,
  isOptional = false,
  size = 'md',
  status,
  width,
  htmlName,
  xstyle,
  className,
  style,
  'data-testid': testId,
  children,
}: RadioListProps) {
  useInteractionModalityTracking()
  const generatedName = useId()
  const inputID = useId()
  const labelID = useId()
  const name = htmlName ?? generatedName
  const { descriptionID, statusID } = fieldIds(inputID, { description, status })
  const isEffectivelyRequired = useResolvedRequired({ isRequired, isOptional })
  const { hasMessage: hasDisabledMessage, ...reason } = useDisabledMessage({ isDisabled, disabledMessage })
  const settings = useMemo(
    () => ({
      name,
      value,
      onChange,
      isDisabled,
      hasDisabledMessage,
      isRequired: isRequired === true,
      size,
      status,
    }),
    [name, value, onChange, isDisabled, hasDisabledMessage, isRequired, size, status],
  )
  return (
    <Field
      ref={ref}
      label={label}
      isLabelHidden={isLabelHidden}
      labelTooltip={labelTooltip}
      description={description}
      inputID={inputID}
      labelID={labelID}
      isGroupLabel
      isDisabled={isDisabled}
      isRequired={isRequired}
      isOptional={isOptional}
      status={status}
      statusVariant="detached"
      width={width}
      xstyle={xstyle}
      className={className}
      style={style}
      data-testid={testId}
    >
      <div
        ref={reason.ref}
        role="radiogroup"
        aria-labelledby={labelID}
        aria-describedby={joinIds(descriptionID, statusID, reason.describedBy)}
        aria-invalid={status?.type === 'error' || undefined}
        aria-required={isEffectivelyRequired || undefined}
        aria-disabled={isDisabled || undefined}
        onFocus={value === '' ? enterAtTheRightEnd : undefined}
        {...mergeProps(themeProps('radio-list', { orientation, size }), stylex.props(styles[orientation]))}
      >
        <RadioListContext value={settings}>{children}</RadioListContext>
      </div>
      {reason.messageElement}
    </Field>
  )
}

/**
 * While nothing is chosen, the keyboard enters at the first item, and backwards at the last. A press goes
 * where it was aimed.
 */
function enterAtTheRightEnd(event: FocusEvent<HTMLElement>) {
  const { currentTarget: group, target, relatedTarget } = event
  if (getInteractionModality() !== 'keyboard') return
  if (relatedTarget instanceof Node && group.contains(relatedTarget)) return
  const radios = [...group.querySelectorAll<HTMLInputElement>('input[type="radio"]:enabled')]
  const focused = radios.find((radio) => radio === target)
  if (focused && focused !== radios.at(-1)) radios[0]?.focus()
}
