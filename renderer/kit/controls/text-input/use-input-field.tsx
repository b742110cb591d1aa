/*
 * Turns the props of a typed control into the pieces it is drawn with. `inputProps` are for the
 * input, which also needs `inputRef`, since the props do not carry it; `getBoxProps` is for the
 * element around the input, and `renderField` takes that finished element. One id ties the input
 * to its field, and one check for a group decides whether a `Field` is drawn, which descriptions
 * the input names and where the caller's styles land.
 */
import * as stylex from '@stylexjs/stylex'
import { useId, useRef, type ReactNode } from 'react'
import { mergeProps, type KitStyles, type StyledProps } from '../../hooks/merge-props.ts'
import { useMergedRefs } from '../../hooks/merge-refs.ts'
import { useSize, type ControlSize } from '../../hooks/size.ts'
import type { IconSlot } from '../../icon/icon.tsx'
import { useInputContainer } from '../../input/input-container.ts'
import { useResolvedRequired } from '../../input/resolved-required.ts'
import { useInputStatusIcon, type InputStatus } from '../../input/use-input-status-icon.tsx'
import type { Length } from '../../layout/spacing.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { fieldIds, joinIds, type FieldStatusVariant } from '../field/field-ids.ts'
import { Field } from '../field/field.tsx'
import { inputBox } from '../field/input-box.ts'
import { useInputGroup } from '../field/input-group-context.ts'
import { useDisabledMessage } from '../field/use-disabled-message.tsx'

/** What every control that the author types into takes. */
export interface InputFieldProps extends StyledProps {
  label: string
  isLabelHidden?: boolean
  labelIcon?: IconSlot
  labelTooltip?: ReactNode
  description?: ReactNode
  isOptional?: boolean
  isRequired?: boolean
  isDisabled?: boolean
  /** Why it is disabled. The input then stays reachable and tells. */
  disabledMessage?: ReactNode
  isReadOnly?: boolean
  size?: ControlSize
  status?: InputStatus
  statusVariant?: FieldStatusVariant
  width?: Length
  id?: string
  'aria-describedby'?: string
}

/**
 * The field and the box around a typed control, and the attributes by which the control belongs to them.
 * Inside an input group both are the group's, and the caller's styles go to the input's own part of it.
 */
export function useInputField<Element extends HTMLElement, Props extends InputFieldProps>(props: Props) {
  // Whatever is not named here stays in `rest` and reaches the input. `isRequired` has no default,
  // so that unset and false remain different values for `useResolvedRequired`.
  const {
    label,
    isLabelHidden = false,
    labelIcon,
    labelTooltip,
    description,
    isOptional = false,
    isRequired,
    isDisabled = false,
    disabledMessage,
    isReadOnly = false,
    size: ownSize,
    status,
    statusVariant = 'detached',
    width,
    id: ownId,
    'aria-describedby': describedBy,
    xstyle,
    className,
    style,
    ...rest
  } = props as InputFieldProps
  // Hooks must run on every render, so an id is generated even when the caller brings one.
  const generatedId = useId()
  const id = ownId ?? generatedId
  const size = useSize(ownSize, 'md')
  const { isInGroup, describedByIDs } = useInputGroup()
  const isEffectivelyRequired = useResolvedRequired({ isRequired, isOptional })
  const reason = useDisabledMessage({ isDisabled, disabledMessage })
  const { descriptionID, statusID } = fieldIds(id, { description, status, statusVariant })
  const { statusIcon, describedBy: statusTooltipID } = useInputStatusIcon({
    status,
    // Without words under the input its colour would stand alone.
    statusVariant: statusVariant === 'detached' && statusID === undefined ? 'attached' : statusVariant,
    isInGroup,
    size: 'sm',
  })

  const inputRef = useRef<Element>(null)
  const containerRef = useRef<HTMLDivElement>(null)
  // The container's click handling and the disabled message both need the box element, but an
  // element takes a single ref.
  const boxRef = useMergedRefs<HTMLDivElement>(containerRef, reason.ref)
  const container = useInputContainer({ containerRef, inputRef, disabled: isDisabled })

  // `rest` comes first so that the attributes worked out below win over it. Flags that do not hold
  // become undefined, which leaves the ARIA attribute out instead of writing "false". Inside a
  // group no `Field` is drawn here, so the input carries its label as `aria-label` and names the
  // group's descriptions in place of its own. A disabled message makes the input read-only, as it
  // stays reachable.
  const inputProps = {
    ...(rest as Omit<Props, keyof InputFieldProps>),
    id,
    ...reason.disabledProps,
    readOnly: isReadOnly || reason.hasMessage,
    required: isRequired && !isOptional,
    'aria-required': isEffectivelyRequired || undefined,
    'aria-invalid': status?.type === 'error' || undefined,
    'aria-describedby': joinIds(
      describedBy,
      ...(isInGroup ? [describedByIDs] : [descriptionID, statusID]),
      statusTooltipID,
      reason.describedBy,
    ),
    ...(isInGroup && { 'aria-label': label }),
  }

  // `ref` follows the spread of `container`, so the merged ref is the one that holds. The caller's
  // `xstyle`, `className` and `style` are applied here only inside a group; otherwise
  // `renderField` gives them to the `Field`, and applying them in both places would style two
  // elements.
  const getBoxProps = (component: string, ...own: KitStyles[]) => ({
    ...container,
    ref: boxRef,
    ...mergeProps(
      themeProps(component, {
        size,
        status: status?.type,
        disabled: isDisabled ? 'disabled' : null,
        readOnly: isReadOnly ? 'read-only' : null,
      }),
      stylex.props(
        inputBox({ size, status: status?.type, isDisabled, isReadOnly, isInGroup }),
        ...own,
        isInGroup && xstyle,
      ),
      isInGroup ? className : undefined,
      isInGroup ? style : undefined,
    ),
  })

  // Both branches put the disabled message beside the box, so a control need not draw it itself.
  const renderField = (box: ReactNode) =>
    isInGroup ? (
      <>
        {box}
        {reason.messageElement}
      </>
    ) : (
      <Field
        label={label}
        isLabelHidden={isLabelHidden}
        labelIcon={labelIcon}
        labelTooltip={labelTooltip}
        description={description}
        inputID={id}
        isOptional={isOptional}
        isRequired={isRequired}
        isDisabled={isDisabled}
        status={status}
        statusVariant={statusVariant}
        width={width}
        xstyle={xstyle}
        className={className}
        style={style}
      >
        {box}
        {reason.messageElement}
      </Field>
    )

  return { size, inputRef, inputProps, statusIcon, getBoxProps, renderField }
}
