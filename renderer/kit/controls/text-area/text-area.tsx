/*
 * Draws a text area inside the shared input field, with room for icons, a spinner, a read-only
 * note and a counter. The owner's value passes through `useChangeAction` and then
 * `useComposedText`, and the result is what the area shows. Typing goes the other way: the
 * composed text follows the event, the counter is announced, and the change goes to the owner.
 * Label, status and box come from `useInputField`, whose `renderField` wraps the whole.
 */
import * as stylex from '@stylexjs/stylex'
import type { ChangeEvent, Ref, TextareaHTMLAttributes } from 'react'
import { mergeProps } from '../../hooks/merge-props.ts'
import { useMergedRefs } from '../../hooks/merge-refs.ts'
import { renderIconSlot, type IconSlot } from '../../icon/icon.tsx'
import { Spinner } from '../../icon/spinner.tsx'
import { bareControl } from '../../input/bare-control.ts'
import { useTranslator } from '../../messages/provider.tsx'
import { themeProps } from '../../theme/theme-props.ts'
import { color, font, spacing, text } from '../../tokens.stylex.ts'
import { useChangeAction, type ChangeActions } from '../change/use-change-action.ts'
import { useComposedText } from '../text-input/use-composed-text.ts'
import { useInputField, type InputFieldProps } from '../text-input/use-input-field.tsx'
import { useCounterAnnouncer, WARNING_SHARE } from './use-counter-announcer.ts'

/**
 * The keys left out are those the field defines in its own way. `defaultValue` goes because the
 * area is always controlled by `value`.
 */
type NativeProps = Omit<
  TextareaHTMLAttributes<HTMLTextAreaElement>,
  keyof InputFieldProps | 'value' | 'defaultValue' | 'onChange' | 'disabled' | 'required'
>

export interface TextAreaProps
  extends InputFieldProps, NativeProps, ChangeActions<string, ChangeEvent<HTMLTextAreaElement>> {
  /**
   * Not drawn directly: the area shows what the two hooks for pending changes and for composed
   * text make of it.
   */
  value: string
  /** Busy on the owner's account. */
  isLoading?: boolean
  startIcon?: IconSlot
  hasAutoFocus?: boolean
  hasSpellCheck?: boolean
  /** The native text area. */
  ref?: Ref<HTMLTextAreaElement>
}

/**
 * The box sets `--_textarea-inline-padding`, and the text as well as both icon places read it, so
 * they move together. The icons are absolute and take no room themselves; each `with…` style adds
 * the padding that keeps the text clear of them. A busy area reserves the wider end,
 * `spacing[12]`, whether or not a status icon stands beside the spinner.
 */
const styles = stylex.create({
  box: {
    '--_textarea-inline-padding': spacing[2],
    display: 'block',
    height: 'auto',
    minHeight: spacing[0],
    paddingInline: spacing[0],
  },
  control: {
    display: 'block',
    boxSizing: 'border-box',
    width: '100%',
    margin: spacing[0],
    paddingBlock: spacing[1],
    paddingInline: 'var(--_textarea-inline-padding)',
    fontFamily: font.familyBody,
    // Devices that zoom into smaller text when it is focused.
    fontSize: {
      default: text.bodySize,
      '@supports (-webkit-touch-callout: none)': `max(1rem, ${text.bodySize})`,
    },
    lineHeight: text.bodyLeading,
    resize: 'vertical',
  },
  large: { paddingBlock: spacing[2] },
  withStartIcon: { paddingInlineStart: `calc(var(--_textarea-inline-padding) + ${spacing[6]})` },
  withStatusIcon: { paddingInlineEnd: `calc(var(--_textarea-inline-padding) + ${spacing[6]})` },
  withBusyStatus: { paddingInlineEnd: `calc(var(--_textarea-inline-padding) + ${spacing[12]})` },
  withCounter: { paddingBlockEnd: spacing[7] },
  still: { cursor: 'default' },
  startIcon: {
    position: 'absolute',
    top: spacing['1_5'],
    insetInlineStart: 'var(--_textarea-inline-padding)',
    pointerEvents: 'none',
  },
  end: {
    position: 'absolute',
    top: spacing['1_5'],
    insetInlineEnd: 'var(--_textarea-inline-padding)',
    display: 'flex',
    alignItems: 'center',
    gap: spacing[1],
  },
  counter: {
    position: 'absolute',
    bottom: spacing[1],
    // Beside the corner by which the field is pulled longer.
    insetInlineEnd: spacing[4],
    color: color.textSecondary,
    fontSize: text.supportingSize,
    fontVariantNumeric: 'tabular-nums',
    lineHeight: text.supportingLeading,
    pointerEvents: 'none',
  },
  nearlyFull: { color: color.textWarning },
})

/** Several lines of text. */
export function TextArea({
  value,
  onChange,
  changeAction,
  isLoading = false,
  startIcon,
  hasAutoFocus = false,
  hasSpellCheck,
  maxLength,
  rows = 3,
  onCompositionEnd,
  ref,
  ...props
}: TextAreaProps) {
  const translate = useTranslator()
  // Called even without a limit, as hooks must be; the announcer then returns without starting a
  // timer.
  const announceCount = useCounterAnnouncer(maxLength)
  // Only read here, not taken out, because `useInputField` needs both as well.
  const { isDisabled = false, isReadOnly = false } = props
  const { size, inputRef, inputProps, statusIcon, getBoxProps, renderField } = useInputField<
    HTMLTextAreaElement,
    typeof props
  >(props)
  // The caller and the field hook each need the element, and an element takes only one ref.
  const mergedRef = useMergedRefs(ref, inputRef)
  // The order of the two hooks matters: the composed text builds on `current`, which already takes
  // a change in progress into account.
  const { shown: current, isPending, change } = useChangeAction(value, { onChange, changeAction })
  const { shown, follow, release } = useComposedText(current)
  // Busy for either reason looks the same: spinner, `aria-busy` and the wider padding.
  const isBusy = isLoading || isPending
  // As long as there is room, nobody wants to know how much.
  const isCounted = maxLength !== undefined && !isReadOnly && shown.length >= maxLength * WARNING_SHARE

  // With a `maxLength` of 100 the counter appears at 80 characters and reads 80/100. It shares its
  // corner with the read-only note, but the two never meet, since a read-only area is not counted.
  // The counter is hidden from assistive technology because `announceCount` speaks the number
  // after a pause.
  return renderField(
    <div {...getBoxProps('text-area', styles.box)}>
      {startIcon !== undefined && (
        <span {...stylex.props(styles.startIcon)}>
          {renderIconSlot(startIcon, { size: 'md', color: 'secondary' })}
        </span>
      )}
      <textarea
        {...inputProps}
        ref={mergedRef}
        rows={rows}
        value={shown}
        maxLength={maxLength}
        // The owner opens the field to be typed in.
        autoFocus={hasAutoFocus}
        data-autofocus={hasAutoFocus ? '' : undefined}
        spellCheck={hasSpellCheck}
        aria-busy={isBusy || undefined}
        onChange={(event) => {
          // In these states nothing is followed, announced or reported to the owner.
          if (isDisabled || isReadOnly) return
          follow(event)
          // Takes the text from the event, since `shown` still holds that of the last render. It
          // is called for short texts too: each call cancels the announcement that was waiting, so
          // deleting below the threshold silences it.
          if (maxLength !== undefined) announceCount(event.target.value)
          change(event.target.value, event)
        }}
        onCompositionEnd={(event) => {
          // Released before the caller's handler runs, so the composition is over for the hook by
          // then.
          release()
          onCompositionEnd?.(event)
        }}
        {...mergeProps(
          themeProps('text-area-control'),
          stylex.props(
            bareControl.base,
            styles.control,
            size === 'lg' && styles.large,
            startIcon !== undefined && styles.withStartIcon,
            isBusy ? styles.withBusyStatus : statusIcon !== undefined && styles.withStatusIcon,
            (isCounted || isReadOnly) && styles.withCounter,
            isDisabled && styles.still,
          ),
        )}
      />
      {(isBusy || statusIcon !== undefined) && (
        <span {...stylex.props(styles.end)}>
          {isBusy && <Spinner size="sm" shade="subtle" />}
          {statusIcon}
        </span>
      )}
      {isReadOnly && <span {...stylex.props(styles.counter)}>{translate('@velmor.input.readOnly')}</span>}
      {isCounted && (
        <span aria-hidden="true" {...stylex.props(styles.counter, styles.nearlyFull)}>
          {shown.length}/{maxLength}
        </span>
      )}
    </div>,
  )
}
