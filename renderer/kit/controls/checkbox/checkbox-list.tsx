import { useId, useMemo, type ReactNode, type Ref } from 'react'
import type { StyledProps } from '../../hooks/merge-props.ts'
import type { InputStatus } from '../../input/use-input-status-icon.tsx'
import type { Length } from '../../layout/spacing.ts'
import type { ListSettings } from '../../list/list-context.ts'
import { List } from '../../list/list.tsx'
import { fieldIds, joinIds } from '../field/field-ids.ts'
import { Field } from '../field/field.tsx'
import { useDisabledMessage } from '../field/use-disabled-message.tsx'
import { CheckboxListContext } from './checkbox-list-context.ts'

export interface CheckboxListProps
  extends StyledProps, Partial<Pick<ListSettings, 'density' | 'hasDividers'>> {
  label: ReactNode
  isLabelHidden?: boolean
  labelTooltip?: ReactNode
  description?: ReactNode
  /** The values of the ticked items. Without it each item says by itself whether it is ticked. */
  value?: readonly string[]
  onChange?: (nextValues: string[], toggledValue: string) => void
  isDisabled?: boolean
  disabledMessage?: ReactNode
  isReadOnly?: boolean
  /** The item whose change is under way. */
  loadingValue?: string
  status?: InputStatus
  width?: Length
  children?: ReactNode
  ref?: Ref<HTMLDivElement>
}

/** Several boxes to tick, under one label. */
export function CheckboxList({
  label,
  isLabelHidden,
  labelTooltip,
  description,
  value,
  onChange,
  isDisabled = false,
  disabledMessage,
  isReadOnly = false,
  loadingValue,
  density,
  hasDividers,
  status,
  width,
  children,
  ref,
  ...styled
}: CheckboxListProps) {
  const inputID = useId()
  const labelID = useId()
  const { descriptionID, statusID } = fieldIds(inputID, { description, status })
  const reason = useDisabledMessage({ isDisabled, disabledMessage })
  const { hasMessage: hasDisabledMessage } = reason
  const settings = useMemo(
    () => ({ value, onChange, isDisabled, isReadOnly, loadingValue, hasDisabledMessage }),
    [value, onChange, isDisabled, isReadOnly, loadingValue, hasDisabledMessage],
  )
  return (
    <Field
      {...styled}
      ref={ref}
      label={label}
      isLabelHidden={isLabelHidden}
      labelTooltip={labelTooltip}
      description={description}
      inputID={inputID}
      labelID={labelID}
      isGroupLabel
      isDisabled={isDisabled}
      status={status}
      statusVariant="detached"
      width={width}
    >
      <div
        ref={reason.ref}
        role="group"
        aria-labelledby={labelID}
        aria-describedby={joinIds(descriptionID, statusID, reason.describedBy)}
      >
        <List density={density} hasDividers={hasDividers}>
          <CheckboxListContext value={settings}>{children}</CheckboxListContext>
        </List>
      </div>
      {reason.messageElement}
    </Field>
  )
}
