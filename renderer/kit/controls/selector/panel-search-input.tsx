/*
 * Draws a search input with an icon and, while it shows text, a button that clears it. The owner
 * holds the value: typing goes through the composed-text hook, which supplies the text on show,
 * and then to onValueChange. Whether focus came by key is kept as state and put on the row as an
 * attribute, from which the styles draw the focus ring.
 */
import * as stylex from '@stylexjs/stylex'
import {
  useState,
  type CSSProperties,
  type InputHTMLAttributes,
  type KeyboardEvent,
  type MouseEvent,
  type Ref,
  useRef,
} from 'react'
import { mergeProps, type KitStyles } from '../../hooks/merge-props.ts'
import { useMergedRefs } from '../../hooks/merge-refs.ts'
import { Icon } from '../../icon/icon.tsx'
import { bareControl } from '../../input/bare-control.ts'
import { getInteractionModality } from '../../interaction/modality.ts'
import { color, focus, radius, spacing, text } from '../../tokens.stylex.ts'
import { InputClearButton } from '../field/input-clear-button.tsx'
import { useComposedText } from '../text-input/use-composed-text.ts'

interface PanelSearchInputProps extends Omit<
  InputHTMLAttributes<HTMLInputElement>,
  'value' | 'onChange' | 'type' | 'className' | 'style'
> {
  /** The accessible name. */
  label: string
  clearLabel: string
  value: string
  onValueChange: (text: string) => void
  /** Hears the keys of the clear button as well. */
  onContainerKeyDown?: (event: KeyboardEvent<HTMLDivElement>) => void
  xstyle?: KitStyles
  className?: string
  style?: CSSProperties
  ref?: Ref<HTMLInputElement>
}

/**
 * Browsers match :focus-visible on a text field even after a press, so the ring depends on an
 * attribute that is set only when focus came by key.
 */
const RING = ':is([data-keyboard-focus]):focus-within'

const styles = stylex.create({
  box: { flexShrink: 0, padding: spacing[1] },
  row: {
    display: 'flex',
    alignItems: 'center',
    gap: spacing[2],
    paddingBlock: spacing['1_5'],
    paddingInline: spacing[2],
    borderRadius: radius.element,
    outlineColor: focus.color,
    outlineOffset: `calc(${focus.width} * -1)`,
    outlineStyle: { default: 'none', [RING]: 'solid' },
    outlineWidth: focus.width,
  },
  input: {
    flexGrow: 1,
    color: color.textPrimary,
    fontSize: { default: text.labelSize, '@media (pointer: coarse)': `max(1rem, ${text.labelSize})` },
    lineHeight: text.labelLeading,
  },
})

/** The field that searches the list below it. */
export function PanelSearchInput({
  label,
  clearLabel,
  value,
  onValueChange,
  onFocus,
  onBlur,
  onCompositionEnd,
  onContainerKeyDown,
  xstyle,
  className,
  style,
  ref,
  ...attributes
}: PanelSearchInputProps) {
  const inputRef = useRef<HTMLInputElement>(null)
  // The owner's ref and the local one get the same element; clear needs the local one even if the
  // owner passes none.
  const mergedRef = useMergedRefs(ref, inputRef)
  const [isReachedByKey, setIsReachedByKey] = useState(false)
  const { shown, follow, release } = useComposedText(value)

  // Empties the text and brings focus back to the input, because the button goes away together
  // with the text and would take focus with it.
  function clear(event: MouseEvent<HTMLElement>) {
    // Comes before the report, as the field could otherwise go on showing text held from a
    // composition after the value is empty.
    release()
    onValueChange('')
    // A click made by key has a detail of 0, and focus can move at once. A pointer's click counts
    // from 1 and takes the other branch, one frame later.
    if (event.detail === 0) inputRef.current?.focus()
    // The press of a pointer is not over yet, and would take focus away again.
    else requestAnimationFrame(() => inputRef.current?.focus({ preventScroll: true }))
  }

  return (
    // Hears the keys of the controls inside.
    <div
      onKeyDown={onContainerKeyDown}
      {...mergeProps({}, stylex.props(styles.box, xstyle), className, style)}
    >
      <div data-keyboard-focus={isReachedByKey || undefined} {...stylex.props(styles.row)}>
        <Icon icon="search" size="sm" color="secondary" />
        <input
          {...attributes}
          ref={mergedRef}
          type="text"
          autoComplete="off"
          spellCheck={false}
          aria-label={label}
          value={shown}
          onChange={(event) => {
            // The hook takes in the event before the owner hears of the text, so both start from
            // the same change.
            follow(event)
            onValueChange(event.target.value)
          }}
          onCompositionEnd={(event) => {
            // Ends the hold on composed text before the owner's own handler runs.
            release()
            onCompositionEnd?.(event)
          }}
          onFocus={(event) => {
            // Asked only as focus arrives, so typing in a field that was reached by a press does
            // not bring up the ring later.
            setIsReachedByKey(getInteractionModality() === 'keyboard')
            onFocus?.(event)
          }}
          onBlur={(event) => {
            setIsReachedByKey(false)
            onBlur?.(event)
          }}
          {...stylex.props(bareControl.base, styles.input)}
        />
        {shown !== '' && <InputClearButton label={clearLabel} onClick={clear} />}
      </div>
    </div>
  )
}
