/*
 * Draws one checkbox: a native input laid invisibly over a drawn indicator, with its label beside
 * it and a status and the reason for a disabled box below. The value and everything that bears on
 * a change go into useNativeCheck, which answers the value to show, the ids, the busy flag and the
 * props for the input. The indicator is drawn from that shown value and not from the `value` prop,
 * so both follow what the hook reports while a change is under way.
 */
import * as stylex from '@stylexjs/stylex'
import { useContext, type InputHTMLAttributes, type ReactNode } from 'react'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import type { ControlSize } from '../../hooks/size.ts'
import type { IconSlot } from '../../icon/icon.tsx'
import { Spinner } from '../../icon/spinner.tsx'
import { getBoxSizeStyles, type Length } from '../../layout/spacing.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { useNativeCheck, type NativeCheckProps } from '../change/use-native-check.ts'
import { joinIds } from '../field/field-ids.ts'
import { FieldLabel } from '../field/field-label.tsx'
import { FieldStatus } from '../field/field-status.tsx'
import { CheckboxIndicator } from '../indicator/checkbox-indicator.tsx'
import { indicatorScope } from '../indicator/indicator-scope.stylex.ts'
import { CheckboxListContext } from './checkbox-list-context.ts'
import { choiceStyles, indicatorBoxSizes, spinnerStyles } from './choice-styles.ts'

/**
 * Leaves out the native names that the component sets itself or takes in another form, such as
 * `disabled` for isDisabled and `name` for htmlName. A caller therefore cannot pass a `checked`
 * that contradicts `value`.
 */
type NativeProps = Omit<
  InputHTMLAttributes<HTMLInputElement>,
  | keyof NativeCheckProps
  | 'className'
  | 'style'
  | 'size'
  | 'width'
  | 'value'
  | 'checked'
  | 'type'
  | 'name'
  | 'disabled'
  | 'readOnly'
  | 'required'
>

export interface CheckboxInputProps extends StyledProps, NativeProps, NativeCheckProps {
  label: ReactNode
  isLabelHidden?: boolean
  /**
   * The third state is a string, and so truthy: code that reads this as a plain boolean would take
   * a half-ticked box for a ticked one.
   */
  value: boolean | 'indeterminate'
  isReadOnly?: boolean
  size?: ControlSize
  labelIcon?: IconSlot
  width?: Length
}

/** A box to tick, alone with its label. */
export function CheckboxInput({
  id,
  label,
  isLabelHidden = false,
  description,
  value,
  onChange,
  changeAction,
  isLoading,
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
  'aria-describedby': describedBy,
  ...attributes
}: CheckboxInputProps) {
  const list = useContext(CheckboxListContext)
  // Inside a list the reason for being disabled may belong to the list, and the item passes no
  // message of its own. isReachable tells the hook so, which keeps such a box focusable, with
  // aria-disabled in place of `disabled`. Outside a list it is undefined.
  const { inputID, descriptionID, statusID, shown, isBusy, boxRef, reason, inputProps } = useNativeCheck({
    id,
    value,
    onChange,
    changeAction,
    description,
    isLoading,
    isDisabled,
    disabledMessage,
    isReadOnly,
    isReachable: list?.hasDisabledMessage,
    isOptional,
    isRequired,
    htmlName,
    status,
    onFocus,
    onBlur,
    ref,
  })
  // The string has to be tested before truthiness: 'indeterminate' stays as it is, true gives
  // 'checked' and false gives 'unchecked'.
  const state = shown === 'indeterminate' ? shown : shown ? 'checked' : 'unchecked'

  // On the input, the hook's props are spread after the caller's and win over them. That would
  // drop a caller's aria-describedby, so it is taken out of the attributes above and joined with
  // the hook's ids. HTML gives `readOnly` no effect on a checkbox, hence the aria-readonly beside
  // it.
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
            {...inputProps}
            readOnly={isReadOnly}
            aria-readonly={isReadOnly || undefined}
            aria-describedby={joinIds(describedBy, inputProps['aria-describedby'])}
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
