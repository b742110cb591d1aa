import * as stylex from '@stylexjs/stylex'
import {
  useContext,
  useId,
  useLayoutEffect,
  useRef,
  type ChangeEvent,
  type InputHTMLAttributes,
  type ReactNode,
  type Ref,
} from 'react'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import { useMergedRefs } from '../../hooks/merge-refs.ts'
import type { ControlSize } from '../../hooks/size.ts'
import type { IconSlot } from '../../icon/icon.tsx'
import { Spinner } from '../../icon/spinner.tsx'
import { useIndicatorFocusRing } from '../../input/indicator-focus-ring.ts'
import { useResolvedRequired } from '../../input/resolved-required.ts'
import type { InputStatus } from '../../input/use-input-status-icon.tsx'
import { getBoxSizeStyles, type Length } from '../../layout/spacing.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { fieldIds, joinIds } from '../field/field-ids.ts'
import { FieldLabel } from '../field/field-label.tsx'
import { FieldStatus } from '../field/field-status.tsx'
import { useChangeAction, type ChangeActions } from '../change/use-change-action.ts'
import { disabledControlProps, useDisabledMessage } from '../field/use-disabled-message.tsx'
import { CheckboxIndicator } from '../indicator/checkbox-indicator.tsx'
import { useRestoredCheck } from '../change/use-restored-check.ts'
import { indicatorScope } from '../indicator/indicator-scope.stylex.ts'
import { CheckboxListContext } from './checkbox-list-context.ts'
import { choiceStyles, indicatorBoxSizes, spinnerStyles } from './choice-styles.ts'

type NativeProps = Omit<
  InputHTMLAttributes<HTMLInputElement>,
  | 'className'
  | 'style'
  | 'size'
  | 'width'
  | 'value'
  | 'checked'
  | 'onChange'
  | 'type'
  | 'name'
  | 'disabled'
  | 'readOnly'
  | 'required'
>

export interface CheckboxInputProps
  extends StyledProps, NativeProps, ChangeActions<boolean, ChangeEvent<HTMLInputElement>> {
  label: ReactNode
  isLabelHidden?: boolean
  description?: ReactNode
  value: boolean | 'indeterminate'
  /** Busy on the owner's account. */
  isLoading?: boolean
  isDisabled?: boolean
  /** Why it is disabled. The checkbox then stays reachable and tells. */
  disabledMessage?: ReactNode
  isReadOnly?: boolean
  isOptional?: boolean
  isRequired?: boolean
  htmlName?: string
  size?: ControlSize
  labelIcon?: IconSlot
  status?: InputStatus
  width?: Length
  ref?: Ref<HTMLInputElement>
}

/** A box to tick, alone with its label. */
export function CheckboxInput({
  label,
  isLabelHidden = false,
  description,
  value,
  onChange,
  changeAction,
  isLoading = false,
  isDisabled = false,
  disabledMessage,
  isReadOnly = false,
  isOptional = false,
  isRequired,
  htmlName,
  size = 'md',
  labelIcon,
  status,
  width,
  onFocus,
  onBlur,
  xstyle,
  className,
  style,
  ref,
  id: ownId,
  'aria-describedby': describedBy,
  ...attributes
}: CheckboxInputProps) {
  const list = useContext(CheckboxListContext)
  const generatedId = useId()
  const inputID = ownId ?? generatedId
  const { descriptionID, statusID } = fieldIds(inputID, { description, status })
  const isEffectivelyRequired = useResolvedRequired({ isRequired, isOptional })
  const reason = useDisabledMessage({ isDisabled, disabledMessage })
  const isReachable = reason.hasMessage || list?.hasDisabledMessage === true
  const { shown, isPending, change } = useChangeAction<
    CheckboxInputProps['value'],
    ChangeEvent<HTMLInputElement>
  >(value, {
    onChange: (next, event) => onChange?.(next === true, event),
    changeAction: changeAction && ((next, event) => changeAction(next === true, event)),
  })
  const isBusy = isLoading || isPending
  const isIndeterminate = shown === 'indeterminate'
  const state = isIndeterminate ? 'indeterminate' : shown ? 'checked' : 'unchecked'

  const inputRef = useRef<HTMLInputElement>(null)
  const boxRef = useRef<HTMLSpanElement>(null)
  const mergedRef = useMergedRefs<HTMLInputElement>(ref, inputRef, reason.positionRef)
  const { focusProps } = useIndicatorFocusRing(boxRef, isDisabled)

  const restoreCheck = useRestoredCheck(inputRef, shown === true)

  useLayoutEffect(() => {
    if (inputRef.current) inputRef.current.indeterminate = isIndeterminate
  }, [isIndeterminate])

  function handleChange(event: ChangeEvent<HTMLInputElement>) {
    const { target } = event
    const { checked } = target
    // The browser has cleared the third state already; only the owner may.
    target.indeterminate = isIndeterminate
    // The owner's click handler has held the press back.
    if (event.nativeEvent.defaultPrevented) return
    if (!isDisabled && !isBusy && !isReadOnly) change(checked, event)
    if (event.defaultPrevented) restoreCheck()
  }

  return (
    <div
      {...mergeProps(
        themeProps('checkbox-input', { size }),
        stylex.props(choiceStyles.column, getBoxSizeStyles({ width }), xstyle),
        className,
        style,
      )}
    >
      <div
        ref={reason.interactionRef}
        {...stylex.props(choiceStyles.row, !isDisabled && !isReadOnly && indicatorScope)}
      >
        <span ref={boxRef} {...stylex.props(choiceStyles.indicatorBox, indicatorBoxSizes[size])}>
          <CheckboxIndicator state={state} size={size} isDisabled={isDisabled}>
            {isBusy ? (
              <Spinner
                size="sm"
                shade="inherit"
                xstyle={[spinnerStyles.small, state === 'unchecked' && spinnerStyles.onPaper]}
              />
            ) : undefined}
          </CheckboxIndicator>
          <input
            {...attributes}
            ref={mergedRef}
            id={inputID}
            type="checkbox"
            name={isDisabled ? undefined : htmlName}
            checked={shown === true}
            readOnly={isReadOnly}
            required={isRequired}
            aria-required={isEffectivelyRequired || undefined}
            aria-readonly={isReadOnly || undefined}
            aria-describedby={joinIds(describedBy, descriptionID, statusID, reason.describedBy)}
            aria-invalid={status?.type === 'error' || undefined}
            aria-busy={isBusy || undefined}
            {...disabledControlProps(isDisabled, isReachable)}
            onChange={handleChange}
            onFocus={(event) => {
              focusProps.onFocus(event)
              onFocus?.(event)
            }}
            onBlur={(event) => {
              focusProps.onBlur()
              onBlur?.(event)
            }}
            {...stylex.props(choiceStyles.input)}
          />
        </span>
        <FieldLabel
          label={label}
          inputID={inputID}
          isLabelHidden={isLabelHidden}
          isDisabled={isDisabled}
          isOptional={isOptional}
          isRequired={isRequired}
          labelIcon={labelIcon}
          description={description}
          descriptionID={descriptionID}
          className={themeProps('checkbox-label').className}
          xstyle={[choiceStyles.label, size === 'sm' && choiceStyles.smallLabel]}
        />
      </div>
      {status && statusID !== undefined && (
        <FieldStatus id={statusID} type={status.type} message={status.message} variant="detached" />
      )}
      {reason.messageElement}
    </div>
  )
}
