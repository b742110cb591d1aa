import { useId, type ReactNode, type Ref } from 'react'
import type { StyledProps } from '../../hooks/merge-props.ts'
import type { IconSlot } from '../../icon/icon.tsx'
import type { InputStatus } from '../../input/use-input-status-icon.tsx'
import type { Length } from '../../layout/spacing.ts'
import { fieldIds, joinIds } from './field-ids.ts'
import { Field } from './field.tsx'
import { useDisabledMessage } from './use-disabled-message.tsx'

/** What every control takes that is a group of smaller ones under one label. */
export interface GroupFieldProps extends StyledProps {
  label: ReactNode
  isLabelHidden?: boolean
  labelIcon?: IconSlot
  labelTooltip?: ReactNode
  description?: ReactNode
  isOptional?: boolean
  isRequired?: boolean
  isDisabled?: boolean
  /** Why it is disabled. What is in the group then stays reachable and tells. */
  disabledMessage?: ReactNode
  status?: InputStatus
  width?: Length
  'data-testid'?: string
  ref?: Ref<HTMLDivElement>
}

/** The field around such a group, and what the group's element needs to belong to it. */
export function useGroupField({ disabledMessage, ...field }: GroupFieldProps) {
  const inputID = useId()
  const labelID = useId()
  const { description, status, isDisabled = false } = field
  const { descriptionID, statusID } = fieldIds(inputID, { description, status })
  const reason = useDisabledMessage({ isDisabled, disabledMessage })
  return {
    inputID,
    labelID,
    describedBy: joinIds(descriptionID, statusID, reason.describedBy),
    hasDisabledMessage: reason.hasMessage,
    /** For the element whose hover, and the focus inside it, shows the reason. */
    groupRef: reason.ref,
    renderField: (group: ReactNode) => (
      <Field {...field} inputID={inputID} labelID={labelID} isGroupLabel statusVariant="detached">
        {group}
        {reason.messageElement}
      </Field>
    ),
  }
}
