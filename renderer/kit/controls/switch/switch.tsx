import * as stylex from '@stylexjs/stylex'
import {
  useId,
  useRef,
  useTransition,
  type ChangeEvent,
  type FocusEventHandler,
  type HTMLAttributes,
  type ReactNode,
  type Ref,
} from 'react'
import { mergeProps, type StyledProps } from '../../hooks/merge-props.ts'
import { useMergedRefs } from '../../hooks/merge-refs.ts'
import type { IconSlot } from '../../icon/icon.tsx'
import { Spinner } from '../../icon/spinner.tsx'
import { useIndicatorFocusRing } from '../../input/indicator-focus-ring.ts'
import { useResolvedRequired } from '../../input/resolved-required.ts'
import type { InputStatus } from '../../input/use-input-status-icon.tsx'
import { getBoxSizeStyles, type Length } from '../../layout/spacing.ts'
import { useTranslator } from '../../messages/provider.tsx'
import { VisuallyHidden } from '../../text/visually-hidden.tsx'
import { themeProps } from '../../theme/theme-props.ts'
import { fieldIds, joinIds } from '../field/field-ids.ts'
import { FieldLabel } from '../field/field-label.tsx'
import { FieldStatus } from '../field/field-status.tsx'
import { useChangeAction, type ChangeActions } from '../change/use-change-action.ts'
import { useDisabledMessage } from '../field/use-disabled-message.tsx'
import { useRestoredCheck } from '../change/use-restored-check.ts'
import { switchScope } from './switch-scope.stylex.ts'
import { labelRowSizes, switchStyles as styles, thumbSizes, trackSizes } from './switch-styles.ts'

export interface SwitchProps
  extends
    StyledProps,
    ChangeActions<boolean, ChangeEvent<HTMLInputElement>>,
    Omit<HTMLAttributes<HTMLDivElement>, 'className' | 'style' | 'onChange' | 'onFocus' | 'onBlur'> {
  label: ReactNode
  isLabelHidden?: boolean
  labelIcon?: IconSlot
  labelTooltip?: ReactNode
  /** Before or after the switch, and beside it or at the other end of the row. */
  labelPosition?: 'start' | 'end'
  labelSpacing?: 'hug' | 'spread'
  description?: ReactNode
  /** On only when it is true. */
  value?: boolean
  /** Busy on the owner's account. */
  isLoading?: boolean
  isDisabled?: boolean
  /** Why it is disabled. The switch then stays reachable and tells. */
  disabledMessage?: ReactNode
  htmlName?: string
  isOptional?: boolean
  isRequired?: boolean
  status?: InputStatus
  size?: 'sm' | 'md'
  width?: Length
  onFocus?: FocusEventHandler<HTMLInputElement>
  onBlur?: FocusEventHandler<HTMLInputElement>
  ref?: Ref<HTMLInputElement>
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
  isLoading = false,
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
  const inputID = useId()
  const { descriptionID, statusID } = fieldIds(inputID, { description, status })
  const isEffectivelyRequired = useResolvedRequired({ isRequired, isOptional })
  const reason = useDisabledMessage({ isDisabled, disabledMessage })
  const [, startTransition] = useTransition()
  const { shown, isPending, change } = useChangeAction(
    value === true,
    { onChange, changeAction },
    startTransition,
  )
  const isBusy = isLoading || isPending
  const checked = shown ? 'checked' : null

  const boxRef = useRef<HTMLSpanElement>(null)
  const inputRef = useRef<HTMLInputElement>(null)
  const mergedRef = useMergedRefs<HTMLInputElement>(ref, inputRef, reason.positionRef)
  const restoreCheck = useRestoredCheck(inputRef, shown)
  const { focusProps } = useIndicatorFocusRing(boxRef, isDisabled)

  const control = (
    <span ref={boxRef} {...stylex.props(styles.box, trackSizes[size])}>
      <span
        aria-hidden="true"
        {...mergeProps(
          themeProps('switch', { checked, disabled: isDisabled ? 'disabled' : null, size }),
          stylex.props(styles.track, shown && styles.trackOn, isDisabled && styles.disabled),
        )}
      >
        <span
          {...mergeProps(
            themeProps('switch-thumb', { checked, size }),
            stylex.props(styles.thumb, thumbSizes[size], shown && styles.thumbOn),
          )}
        >
          {isBusy && <Spinner size="sm" shade="inherit" xstyle={styles.spinner} />}
        </span>
      </span>
      <input
        ref={mergedRef}
        id={inputID}
        type="checkbox"
        role="switch"
        name={isDisabled ? undefined : htmlName}
        checked={shown}
        required={isRequired}
        aria-required={isEffectivelyRequired || undefined}
        aria-describedby={joinIds(descriptionID, statusID, reason.describedBy)}
        aria-invalid={status?.type === 'error' || undefined}
        aria-busy={isBusy || undefined}
        {...reason.disabledProps}
        onChange={(event) => {
          if (!isDisabled && !isBusy) change(event.target.checked, event)
          if (event.defaultPrevented) restoreCheck()
        }}
        onFocus={(event) => {
          focusProps.onFocus(event)
          onFocus?.(event)
        }}
        onBlur={(event) => {
          focusProps.onBlur()
          onBlur?.(event)
        }}
        {...stylex.props(styles.input, isBusy && styles.busy)}
      />
      {isBusy && <VisuallyHidden role="status">{translate('@velmor.switch.loading')}</VisuallyHidden>}
    </span>
  )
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
