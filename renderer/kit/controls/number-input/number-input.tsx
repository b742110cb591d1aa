/*
 * Draws a text field for a number, which keeps what is typed as a draft and reports a number only
 * when the edit ends. Leaving the field or pressing Enter reads the draft; arrow keys, wheel and
 * stepper buttons step from it, or from the value when it holds no number. These ways and the
 * clear button meet in one function that drops the draft and tells the parent if the number
 * changed. Without a draft the field shows the parent's value, so the parent has to store what it
 * is told.
 */
import * as stylex from '@stylexjs/stylex'
import { ChevronDown, ChevronUp } from 'lucide-react'
import {
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  type InputHTMLAttributes,
  type KeyboardEvent,
  type Ref,
  type SyntheticEvent,
} from 'react'
import { useLatest } from '../../hooks/latest.ts'
import { useMergedRefs } from '../../hooks/merge-refs.ts'
import { Icon } from '../../icon/icon.tsx'
import { bareControl } from '../../input/bare-control.ts'
import { isImeKeyEvent } from '../../layers/stack.ts'
import { useLocale, useTranslator } from '../../messages/provider.tsx'
import { color, radius, spacing } from '../../tokens.stylex.ts'
import { useAnnounce } from '../../tooltip/use-announce.ts'
import { InputClearButton } from '../field/input-clear-button.tsx'
import { textInputStyles } from '../text-input/text-input.tsx'
import { useInputField, type InputFieldProps } from '../text-input/use-input-field.tsx'
import { parseNumericInput, resolveNumberInputCommit } from './commit.ts'
import { getNumberFormat } from './locale-number.ts'
import { getSteppedValue } from './step.ts'

/**
 * The names left out are declared anew with other types, such as a number for the value, or are
 * set by the field itself, as the input type is.
 */
type NativeProps = Omit<
  InputHTMLAttributes<HTMLInputElement>,
  keyof InputFieldProps | 'value' | 'defaultValue' | 'onChange' | 'type' | 'disabled' | 'required'
>

export interface NumberInputProps extends InputFieldProps, NativeProps {
  /** Null while nothing is filled in. */
  value: number | null
  /** Called when an edit ends, not for each key. */
  onChange?: (value: number | null) => void
  /**
   * Also the start of the grid for steps, unless only whole numbers count and this is a fraction.
   */
  min?: number
  max?: number
  /**
   * Serves stepping only: a typed number may lie off the grid. Missing, zero, negative or infinite
   * counts as 1, and with whole numbers only it is rounded to at least 1.
   */
  step?: number
  isIntegerOnly?: boolean
  /** What is counted; stands behind the number. */
  unit?: string
  /** Whether the author may leave it empty. */
  hasClear?: boolean
  /** Whether the wheel steps the number while the input has focus. */
  isWheelEnabled?: boolean
  ref?: Ref<HTMLInputElement>
}

/**
 * Prefix of the custom properties that set the padding. A lookup goes from one side to the inline
 * axis, where there is one, then to the whole, and last to the default.
 */
const themed = '--velmor-number-input-padding'

const styles = stylex.create({
  box: {
    paddingInlineStart: spacing[0],
    paddingInlineEnd: `var(${themed}-inline-end, var(${themed}-inline, var(${themed}, ${spacing[1]})))`,
    paddingBlockStart: `var(${themed}-block-start, var(${themed}, ${spacing[0]}))`,
    paddingBlockEnd: `var(${themed}-block-end, var(${themed}, ${spacing[0]}))`,
  },
  input: {
    marginInlineStart: spacing[0],
    paddingInlineStart: `var(${themed}-inline-start, var(${themed}-inline, var(${themed}, var(--_input-inset))))`,
    paddingInlineEnd: spacing[0],
    fontVariantNumeric: 'tabular-nums',
  },
  steppers: { display: 'flex', flexDirection: 'column', flexShrink: 0 },
  stepper: {
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'center',
    width: spacing[5],
    height: spacing[3],
    padding: spacing[0],
    borderStyle: 'none',
    borderRadius: radius.inner,
    backgroundColor: {
      default: 'transparent',
      ':hover': color.overlayHover,
      ':active': color.overlayPressed,
    },
    color: { default: color.iconSecondary, ':disabled': color.iconDisabled },
    cursor: 'default',
  },
})

const ARROWS: Readonly<Record<string, 1 | -1>> = { ArrowUp: 1, ArrowDown: -1 }

/** A number in the notation of the author's language. What is typed counts when the author has finished. */
export function NumberInput({
  value,
  onChange,
  min,
  max,
  step,
  isIntegerOnly = false,
  unit,
  hasClear = false,
  isWheelEnabled = true,
  onKeyDown,
  onFocus,
  onBlur,
  ref,
  ...props
}: NumberInputProps) {
  const translate = useTranslator()
  const announce = useAnnounce()
  const locale = useLocale()
  const { label, isDisabled = false, isReadOnly = false } = props
  const { inputRef, inputProps, statusIcon, getBoxProps, renderField } = useInputField<
    HTMLInputElement,
    typeof props
  >(props)
  const mergedRef = useMergedRefs(ref, inputRef)
  // Undefined while no edit is under way. An emptied field is '' instead, which must still be
  // committed, so test for undefined and not for falsiness.
  const [draft, setDraft] = useState<string>()
  const [hasFocus, setHasFocus] = useState(false)
  // Written on focus and read by the layout effect after the render that focus causes.
  const isWholeSelected = useRef(false)
  // Runs before the browser paints and only when focus changes, so typing does not select the text
  // again.
  useLayoutEffect(() => {
    // The Tab key selects the number, and the text without groups has lost that.
    if (hasFocus && isWholeSelected.current) inputRef.current?.select()
  }, [hasFocus, inputRef])
  // A read-only field can have focus too, and keeps its groups then: 1,234.5 in English, where an
  // editable one turns to 1234.5.
  const isEditable = !isDisabled && !isReadOnly
  // Groups are easier to read, but in the way of an edit.
  const committed = value === null ? '' : formatNumber(value, locale, !(hasFocus && isEditable))

  // The draft goes even when the number is the same, which brings back the formatted value without
  // a call to the parent.
  function report(next: number | null) {
    setDraft(undefined)
    if (next !== value) onChange?.(next)
  }

  /** Answers whether the text counted as it was typed. */
  function commit(): boolean {
    // After Enter the draft is gone, so the blur that follows reports nothing a second time.
    if (draft === undefined) return true
    const outcome = resolveNumberInputCommit(draft, { hasClear, locale, isIntegerOnly, min, max })
    if (outcome.type === 'clear') {
      report(null)
      return true
    }
    // Reverting reports the present value, which only drops the draft.
    report(outcome.type === 'commit' ? outcome.value : value)
    if (outcome.type === 'commit' && !outcome.didClamp) return true
    // Uses the outcome's number, since the new value has not been rendered yet. With a maximum of
    // 10, a typed 12 reports 10, announces it and answers false.
    announce(outcome.type === 'commit' ? formatNumber(outcome.value, locale, true) : committed)
    // Holds back Enter once. The draft is gone by now, so the next Enter goes through.
    return false
  }

  function stepBy(direction: 1 | -1) {
    // Typing 7 and pressing the up arrow, with no limits or step set, reports 8 alone, not 7
    // first.
    const typed = draft === undefined ? undefined : parseNumericInput(draft, { locale, isIntegerOnly })
    const currentValue = typed ?? value
    report(getSteppedValue({ currentValue, direction, min, max, step, isIntegerOnly }))
  }

  function handleKeyDown(event: KeyboardEvent<HTMLInputElement>) {
    // The caller's handler comes first and can stop everything below by preventing the default.
    onKeyDown?.(event)
    // The input method chooses among its candidates with the same keys.
    if (event.defaultPrevented || isImeKeyEvent(event) || !isEditable) return
    // A form must not go off with another number than the one that was typed.
    if (event.key === 'Enter' && !commit()) event.preventDefault()
    const direction = ARROWS[event.key]
    if (direction === undefined || event.altKey || event.ctrlKey || event.metaKey) return
    // Otherwise the browser would also move the caret to an end of the text.
    event.preventDefault()
    stepBy(direction)
  }

  // The wheel listener outlives many renders; through this it reaches the current draft and value
  // without being attached anew each time.
  const latestStepBy = useLatest(stepBy)
  useEffect(() => {
    const input = inputRef.current
    if (!input || !isWheelEnabled || !isEditable) return undefined
    const turn = (event: WheelEvent) => {
      // Without focus, or when turned sideways, the wheel scrolls as usual.
      if (document.activeElement !== input || event.deltaY === 0) return
      event.preventDefault()
      latestStepBy.current(event.deltaY < 0 ? 1 : -1)
    }
    // A passive listener could not prevent the page from scrolling along, and React registers its
    // own wheel listeners as passive.
    input.addEventListener('wheel', turn, { passive: false })
    return () => input.removeEventListener('wheel', turn)
  }, [inputRef, isWheelEnabled, isEditable, latestStepBy])

  // A button is disabled once the value reaches its limit. An empty field leaves both enabled,
  // because a step from nothing yields a first number.
  const stepper = (direction: 1 | -1) => (
    <button
      type="button"
      // The arrow keys do the same from the input.
      tabIndex={-1}
      disabled={
        value !== null && (direction === 1 ? value >= (max ?? Infinity) : value <= (min ?? -Infinity))
      }
      aria-label={translate(`@velmor.numberInput.${direction === 1 ? 'increment' : 'decrement'}Label`, {
        label,
      })}
      onPointerDown={keepFocus}
      onMouseDown={keepFocus}
      onClick={() => {
        stepBy(direction)
        inputRef.current?.focus()
      }}
      {...stylex.props(styles.stepper)}
    >
      <Icon icon={direction === 1 ? ChevronUp : ChevronDown} size="xsm" />
    </button>
  )

  return renderField(
    <div {...getBoxProps('number-input', styles.box)}>
      <input
        {...inputProps}
        ref={mergedRef}
        type="text"
        role="spinbutton"
        inputMode={isIntegerOnly ? 'numeric' : 'decimal'}
        autoComplete="off"
        aria-valuenow={value ?? undefined}
        aria-valuemin={min}
        aria-valuemax={max}
        aria-valuetext={committed || undefined}
        value={draft ?? committed}
        onChange={(event) => setDraft(event.target.value)}
        onKeyDown={handleKeyDown}
        onFocus={(event) => {
          // Read before the state changes, while the text still has its groups and the selection
          // still fits it.
          const { selectionStart, selectionEnd, value: text } = event.currentTarget
          isWholeSelected.current = selectionStart === 0 && selectionEnd === text.length
          setHasFocus(true)
          onFocus?.(event)
        }}
        onBlur={(event) => {
          setHasFocus(false)
          // Comes before the caller's handler, so that onChange is heard ahead of onBlur.
          commit()
          onBlur?.(event)
        }}
        {...stylex.props(bareControl.base, textInputStyles.input, styles.input)}
      />
      {isReadOnly && (
        <span {...stylex.props(textInputStyles.note)}>{translate('@velmor.input.readOnly')}</span>
      )}
      {unit !== undefined && (
        <span aria-hidden="true" {...stylex.props(textInputStyles.note)}>
          {unit}
        </span>
      )}
      {hasClear && isEditable && (draft ?? committed) !== '' && (
        <InputClearButton
          label={translate('@velmor.numberInput.clearLabel', { label })}
          onClick={() => {
            report(null)
            // The button disappears once the field is empty, and focus must not go with it.
            inputRef.current?.focus()
          }}
        />
      )}
      {statusIcon}
      {isEditable && (
        <span {...stylex.props(styles.steppers)}>
          {stepper(1)}
          {stepper(-1)}
        </span>
      )}
    </div>,
  )
}

/**
 * Pressing a stepper must not blur the input: that would commit the draft first, and one click
 * could report two numbers.
 */
const keepFocus = (event: SyntheticEvent) => event.preventDefault()

/**
 * By default Intl keeps three decimals, so 0.12345 would show as 0.123 and an edit would start
 * from the shortened number.
 */
function formatNumber(value: number, locale: string, useGrouping: boolean): string {
  return getNumberFormat(locale, { useGrouping, maximumFractionDigits: 20 }).format(value)
}
