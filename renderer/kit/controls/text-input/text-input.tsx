/*
 * Draws a one-line input inside the shared input field, with optional icon, end content and clear
 * button. `useInputField` supplies the label, status and box, and `useComposedText` decides what
 * is shown while an input method composes. Typing and clearing both report through the same
 * `onChange`, and the owner answers with a new `value`.
 */
import * as stylex from '@stylexjs/stylex'
import type { InputHTMLAttributes, ReactNode, Ref, SyntheticEvent } from 'react'
import { useMergedRefs } from '../../hooks/merge-refs.ts'
import { renderIconSlot, type IconSlot } from '../../icon/icon.tsx'
import { bareControl } from '../../input/bare-control.ts'
import { useTranslator } from '../../messages/provider.tsx'
import { color, spacing, text } from '../../tokens.stylex.ts'
import { InputClearButton } from '../field/input-clear-button.tsx'
import { useComposedText } from './use-composed-text.ts'
import { useInputField, type InputFieldProps } from './use-input-field.tsx'

/**
 * `type` and `spellCheck` are left out because the component offers its own, narrower versions of
 * them, and `defaultValue` because the input is always controlled.
 */
type NativeProps = Omit<
  InputHTMLAttributes<HTMLInputElement>,
  | keyof InputFieldProps
  | 'value'
  | 'defaultValue'
  | 'onChange'
  | 'type'
  | 'spellCheck'
  | 'disabled'
  | 'required'
>

export interface TextInputProps extends InputFieldProps, NativeProps {
  type?: 'text' | 'search' | 'email' | 'url' | 'tel' | 'password'
  value: string
  /** Also called while an input method composes: what it hands over then is not confirmed yet. */
  onChange?: (value: string, event: SyntheticEvent<HTMLElement>) => void
  startIcon?: IconSlot
  endContent?: ReactNode
  /** Offers a button that empties the input, while there is something in it. */
  hasClear?: boolean
  hasAutoFocus?: boolean
  hasSpellCheck?: boolean
  ref?: Ref<HTMLInputElement>
}

/**
 * The negative margin and the padding cancel out: with an inset of 8px the input grows by 8px
 * towards the border while its text stays where it was. This holds only at an end of the box where
 * no icon, note or button stands beside the input. The browser's own cancel button in a search
 * input is hidden, so that it does not stand next to the one from `hasClear`.
 */
export const textInputStyles = stylex.create({
  input: {
    flexGrow: 1,
    flexBasis: 0,
    width: '100%',
    textOverflow: 'ellipsis',
    // It reaches the border of its box, so that a drag from there selects.
    alignSelf: 'stretch',
    marginInlineStart: { default: spacing[0], ':first-child': 'calc(-1 * var(--_input-inset))' },
    paddingInlineStart: { default: spacing[0], ':first-child': 'var(--_input-inset)' },
    marginInlineEnd: { default: spacing[0], ':last-child': 'calc(-1 * var(--_input-inset))' },
    paddingInlineEnd: { default: spacing[0], ':last-child': 'var(--_input-inset)' },
    '::-webkit-search-cancel-button': { display: 'none' },
  },
  note: {
    flexShrink: 0,
    color: color.textSecondary,
    fontSize: text.supportingSize,
    lineHeight: text.supportingLeading,
  },
})

/** One line of text. */
export function TextInput({
  type = 'text',
  value,
  onChange,
  startIcon,
  endContent,
  hasClear = false,
  hasAutoFocus = false,
  hasSpellCheck,
  onCompositionEnd,
  ref,
  ...props
}: TextInputProps) {
  const translate = useTranslator()
  // Read without being taken out, as `useInputField` needs them too.
  const { label, isDisabled = false, isReadOnly = false } = props
  const { inputRef, inputProps, statusIcon, getBoxProps, renderField } = useInputField<
    HTMLInputElement,
    typeof props
  >(props)
  const mergedRef = useMergedRefs(ref, inputRef)
  // The clear button below goes by `shown` as well, so it matches what is seen and not what the
  // owner last confirmed.
  const { shown, follow, release } = useComposedText(value)

  // The order of the children is part of the layout: the input's margins depend on whether it is
  // the first or last child of this box.
  return renderField(
    <div {...getBoxProps('text-input')}>
      {renderIconSlot(startIcon, { size: 'md', color: 'secondary' })}
      <input
        {...inputProps}
        ref={mergedRef}
        type={type}
        value={shown}
        // The owner opens the input to be typed in.
        autoFocus={hasAutoFocus}
        data-autofocus={hasAutoFocus ? '' : undefined}
        spellCheck={hasSpellCheck}
        onChange={(event) => {
          // The hook sees the event before the owner does, as in `TextArea`.
          follow(event)
          onChange?.(event.target.value, event)
        }}
        onCompositionEnd={(event) => {
          release()
          onCompositionEnd?.(event)
        }}
        {...stylex.props(bareControl.base, textInputStyles.input)}
      />
      {isReadOnly && (
        <span {...stylex.props(textInputStyles.note)}>{translate('@velmor.input.readOnly')}</span>
      )}
      {endContent}
      {hasClear && shown !== '' && !isDisabled && !isReadOnly && (
        <InputClearButton
          label={translate('@velmor.textInput.clearLabel', { label })}
          onClick={(event) => {
            // The same call as at the end of a composition, so that the input goes by the owner's
            // value again.
            release()
            // The event is the click on the button, which is why `onChange` is typed with a
            // general event. Handlers have to take the text from the first argument, not from the
            // event's target.
            onChange?.('', event)
            // The button disappears once the input is empty, and the focus would be lost with it.
            inputRef.current?.focus()
          }}
        />
      )}
      {statusIcon}
    </div>,
  )
}
