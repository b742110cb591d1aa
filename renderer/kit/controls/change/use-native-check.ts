import {
  useId,
  useLayoutEffect,
  useRef,
  type ChangeEvent,
  type FocusEventHandler,
  type ReactNode,
  type Ref,
} from 'react'
import { useMergedRefs } from '../../hooks/merge-refs.ts'
import { useIndicatorFocusRing } from '../../input/indicator-focus-ring.ts'
import { useResolvedRequired } from '../../input/resolved-required.ts'
import type { InputStatus } from '../../input/use-input-status-icon.tsx'
import { fieldIds, joinIds } from '../field/field-ids.ts'
import { disabledControlProps, useDisabledMessage } from '../field/use-disabled-message.tsx'
import { useChangeAction, type ChangeActions, type StartWork } from './use-change-action.ts'
import { useRestoredCheck } from './use-restored-check.ts'

/** What checkboxes and switches take in common. */
export interface NativeCheckProps extends ChangeActions<boolean, ChangeEvent<HTMLInputElement>> {
  description?: ReactNode
  /** Busy on the owner's account. */
  isLoading?: boolean
  isDisabled?: boolean
  /** Why it is disabled. The control then stays reachable and tells. */
  disabledMessage?: ReactNode
  htmlName?: string
  isOptional?: boolean
  isRequired?: boolean
  status?: InputStatus
  onFocus?: FocusEventHandler<HTMLInputElement>
  onBlur?: FocusEventHandler<HTMLInputElement>
  ref?: Ref<HTMLInputElement>
}

interface NativeCheckOptions extends NativeCheckProps {
  id?: string
  value: boolean | 'indeterminate'
  isReadOnly?: boolean
  /** Keeps it in reach while it is disabled, for a reason that is not its own but its list's. */
  isReachable?: boolean
  /** Who hears of an action that fails depends on who starts it. */
  start?: StartWork
}

/**
 * A native checkbox that lies, invisible, over what is drawn of it. It keeps the control in forms, in reach of
 * the keyboard and known to assistive technology; `boxRef` holds the drawing, which wears its focus ring.
 */
export function useNativeCheck({
  id,
  value,
  onChange,
  changeAction,
  start,
  description,
  isLoading = false,
  isDisabled = false,
  disabledMessage,
  isReadOnly = false,
  isReachable = false,
  htmlName,
  isOptional = false,
  isRequired,
  status,
  onFocus,
  onBlur,
  ref,
}: NativeCheckOptions) {
  const generatedID = useId()
  const inputID = id ?? generatedID
  const { descriptionID, statusID } = fieldIds(inputID, { description, status })
  const isEffectivelyRequired = useResolvedRequired({ isRequired, isOptional })
  const reason = useDisabledMessage({ isDisabled, disabledMessage })
  const { shown, isPending, change } = useChangeAction<typeof value, ChangeEvent<HTMLInputElement>>(
    value,
    {
      onChange: (next, event) => onChange?.(next === true, event),
      changeAction: changeAction && ((next, event) => changeAction(next === true, event)),
    },
    start,
  )
  const isBusy = isLoading || isPending
  const isIndeterminate = shown === 'indeterminate'

  const boxRef = useRef<HTMLSpanElement>(null)
  const inputRef = useRef<HTMLInputElement>(null)
  const mergedRef = useMergedRefs<HTMLInputElement>(ref, inputRef, reason.positionRef)
  const restoreCheck = useRestoredCheck(inputRef, shown === true)
  const { focusProps } = useIndicatorFocusRing(boxRef, isDisabled)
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

  return {
    inputID,
    descriptionID,
    statusID,
    shown,
    isBusy,
    boxRef,
    reason,
    inputProps: {
      ref: mergedRef,
      id: inputID,
      type: 'checkbox',
      name: isDisabled ? undefined : htmlName,
      checked: shown === true,
      required: isRequired,
      'aria-required': isEffectivelyRequired || undefined,
      'aria-describedby': joinIds(descriptionID, statusID, reason.describedBy),
      'aria-invalid': status?.type === 'error' || undefined,
      'aria-busy': isBusy || undefined,
      ...disabledControlProps(isDisabled, isReachable || reason.hasMessage),
      onChange: handleChange,
      onFocus: (event: Parameters<FocusEventHandler<HTMLInputElement>>[0]) => {
        focusProps.onFocus(event)
        onFocus?.(event)
      },
      onBlur: (event: Parameters<FocusEventHandler<HTMLInputElement>>[0]) => {
        focusProps.onBlur()
        onBlur?.(event)
      },
    },
  }
}
