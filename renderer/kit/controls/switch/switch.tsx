/*
 * Renders a switch from an input with the switch role, laid over a track and thumb that are only
 * painted. `useNativeCheck` receives the value, the callbacks and the field's state, and returns
 * what to show, whether a change is busy, and the props and ids that tie input, label, description
 * and status together. The component draws from that result and holds no state of the value
 * itself. The painted part is hidden from assistive technology, which therefore gets state and
 * name from the input.
 */
import * as stylex from '@stylexjs/stylex'
import { useTransition, type HTMLAttributes, type ReactNode } from 'react'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import type { IconSlot } from '../../icon/icon.tsx'
import { Spinner } from '../../icon/spinner.tsx'
import { getBoxSizeStyles, type Length } from '../../layout/spacing.ts'
import { useTranslator } from '../../messages/provider.tsx'
import { VisuallyHidden } from '../../text/visually-hidden.tsx'
import { themeProps } from '../../theme/theme-props.ts'
import { useNativeCheck, type NativeCheckProps } from '../change/use-native-check.ts'
import { FieldLabel } from '../field/field-label.tsx'
import { FieldStatus } from '../field/field-status.tsx'
import { switchScope } from './switch-scope.stylex.ts'
import { labelRowSizes, switchStyles as styles, thumbSizes, trackSizes } from './switch-styles.ts'

/**
 * Names that the check props define replace those of the div, whose types could differ. What the
 * component does not pick out goes to the outermost div.
 */
export interface SwitchProps
  extends
    StyledProps,
    NativeCheckProps,
    Omit<HTMLAttributes<HTMLDivElement>, keyof NativeCheckProps | 'className' | 'style'> {
  label: ReactNode
  isLabelHidden?: boolean
  labelIcon?: IconSlot
  labelTooltip?: ReactNode
  /** Before or after the switch, and beside it or at the other end of the row. */
  labelPosition?: 'start' | 'end'
  labelSpacing?: 'hug' | 'spread'
  /** On only when it is true. */
  value?: boolean
  size?: 'sm' | 'md'
  width?: Length
}

/** Turns something on or off, at once. A change action that fails reaches the page's error boundary. */
export function Switch({
  label,
  isLabelHidden = false,
  labelIcon,
  labelTooltip,
  labelPosition = 'end',
  labelSpacing = 'hug',
  description,
  value,
  onChange,
  changeAction,
  isLoading,
  isDisabled = false,
  disabledMessage,
  htmlName,
  isOptional = false,
  isRequired,
  status,
  size = 'md',
  width,
  onFocus,
  onBlur,
  xstyle,
  className,
  style,
  ref,
  ...attributes
}: SwitchProps) {
  const translate = useTranslator()
  // The pending flag is left out, as `isBusy` from the hook tells when to show the spinner.
  const [, start] = useTransition()
  // An absent value counts as off, because `undefined === true` is false. The focus handlers and
  // the ref go in here instead of to the outer div with the other attributes.
  const { inputID, descriptionID, statusID, shown, isBusy, boxRef, reason, inputProps } = useNativeCheck({
    value: value === true,
    onChange,
    changeAction,
    start,
    description,
    isLoading,
    isDisabled,
    disabledMessage,
    isOptional,
    isRequired,
    htmlName,
    status,
    onFocus,
    onBlur,
    ref,
  })
  // Drawn from what the hook shows, not from the `value` prop, so that both the track and the
  // thumb follow the hook.
  const isOn = shown === true
  const checked = isOn ? 'checked' : null

  // The spinner sits in the part hidden from assistive technology, so a visually hidden status
  // says the same in words. The role follows the spread input props and so wins over one among
  // them.
  const control = (
    <span ref={boxRef} {...stylex.props(styles.box, trackSizes[size])}>
      <span
        aria-hidden="true"
        {...mergeProps(
          themeProps('switch', { checked, disabled: isDisabled ? 'disabled' : null, size }),
          stylex.props(styles.track, isOn && styles.trackOn, isDisabled && styles.disabled),
        )}
      >
        <span
          {...mergeProps(
            themeProps('switch-thumb', { checked, size }),
            stylex.props(styles.thumb, thumbSizes[size], isOn && styles.thumbOn),
          )}
        >
          {isBusy && <Spinner size="sm" shade="inherit" xstyle={styles.spinner} />}
        </span>
      </span>
      <input {...inputProps} role="switch" {...stylex.props(styles.input, isBusy && styles.busy)} />
      {isBusy && <VisuallyHidden role="status">{translate('@velmor.switch.loading')}</VisuallyHidden>}
    </span>
  )
  // Built once and placed before or after the control, so that the order in the document matches
  // the one on screen.
  const labelElement = (
    <div {...stylex.props(styles.labelColumn, labelRowSizes[size])}>
      <FieldLabel
        label={label}
        inputID={inputID}
        isLabelHidden={isLabelHidden}
        isDisabled={isDisabled}
        isOptional={isOptional}
        isRequired={isRequired}
        labelIcon={labelIcon}
        labelTooltip={labelTooltip}
        description={description}
        descriptionID={descriptionID}
        className={themeProps('switch-label').className}
        xstyle={styles.label}
      />
    </div>
  )
  // The theme hears of the label's position and spacing only where they differ from the defaults.
  // The marker is left off a disabled row, which keeps its track from reacting to hover and press.
  // Without a visible label the gap goes too, as it would leave an empty strip beside the switch.
  return (
    <div
      {...attributes}
      {...mergeProps(
        themeProps('switch-field', {
          labelPosition: labelPosition === 'end' ? null : labelPosition,
          labelSpacing: labelSpacing === 'hug' ? null : labelSpacing,
        }),
        stylex.props(styles.field, getBoxSizeStyles({ width }), xstyle),
        className,
        style,
      )}
    >
      <div
        ref={reason.interactionRef}
        {...stylex.props(
          styles.row,
          !isLabelHidden && styles.gap,
          labelSpacing === 'spread' && styles.spread,
          !isDisabled && switchScope,
        )}
      >
        {labelPosition === 'start' && labelElement}
        {control}
        {labelPosition === 'end' && labelElement}
      </div>
      {status && statusID !== undefined && (
        <FieldStatus
          id={statusID}
          type={status.type}
          message={status.message}
          variant="detached"
          xstyle={styles.status}
        />
      )}
      {reason.messageElement}
    </div>
  )
}
