/*
 * Renders the combobox in which a command palette is searched. Text, highlighted row and busy
 * state come from the palette's context, though an owner can supply the text and receive its
 * changes instead; without a palette the field still renders. Typed text passes through
 * useComposedText before it is shown, and keys reach the palette after the owner's handler has
 * seen them. DOM focus remains on the input, and the active row is named by its id.
 */
import * as stylex from '@stylexjs/stylex'
import {
  useEffect,
  useRef,
  type ChangeEvent,
  type CSSProperties,
  type InputHTMLAttributes,
  type ReactNode,
  type Ref,
} from 'react'
import { useDialogContext } from '../../dialog/dialog-context.ts'
import { isShown } from '../../hooks/is-shown.ts'
import { mergeProps, type KitStyles } from '../../hooks/merge-props.ts'
import { useMergedRefs } from '../../hooks/merge-refs.ts'
import { Icon } from '../../icon/icon.tsx'
import { Spinner } from '../../icon/spinner.tsx'
import { bareControl } from '../../input/bare-control.ts'
import { useCommandPaletteContext } from '../../keyboard/command-palette-context.ts'
import { useTranslator } from '../../messages/provider.tsx'
import { themeProps } from '../../theme/theme-props.ts'
import { color, duration, layout, spacing, text } from '../../tokens.stylex.ts'
import { useComposedText } from '../text-input/use-composed-text.ts'

export interface CommandPaletteInputProps extends Omit<
  InputHTMLAttributes<HTMLInputElement>,
  'value' | 'type' | 'className' | 'style'
> {
  /** Absent, the palette around the field holds the text. */
  value?: string
  /**
   * Replaces the palette's setSearch and is not called in addition to it. It is chosen apart from
   * `value`, so an owner who holds the text passes both.
   */
  onValueChange?: (text: string) => void
  /** The accessible name, where the placeholder does not serve as one. */
  label?: string
  hasAutoFocus?: boolean
  endContent?: ReactNode
  xstyle?: KitStyles
  className?: string
  style?: CSSProperties
  ref?: Ref<HTMLInputElement>
}

/**
 * Names no end, so the element fades to its own opacity. With the backwards fill below, the
 * opacity of 0 also holds during the 150ms of delay; without it the spinner would flash at once
 * and then vanish before fading in.
 */
const appear = stylex.keyframes({ from: { opacity: 0 } })

/**
 * On touch screens the text of the input never falls below 1rem, because some mobile browsers zoom
 * the page in when a field with smaller text takes focus.
 */
const styles = stylex.create({
  row: {
    display: 'flex',
    alignItems: 'center',
    gap: spacing[2],
    height: spacing[12],
    paddingInline: spacing[4],
    borderBlockEndWidth: layout.borderWidth,
    borderBlockEndStyle: 'solid',
    borderBlockEndColor: color.border,
  },
  icon: { color: color.textSecondary },
  input: {
    flexGrow: 1,
    height: '100%',
    color: color.textPrimary,
    fontSize: { default: text.bodySize, '@media (pointer: coarse)': `max(1rem, ${text.bodySize})` },
    fontWeight: text.bodyWeight,
    lineHeight: text.bodyLeading,
  },
  end: { display: 'flex', alignItems: 'center', gap: spacing[1], flexShrink: 0 },
  // A short search is over before it would show.
  busy: {
    display: 'inline-flex',
    animationName: appear,
    animationDelay: '150ms',
    animationDuration: duration.fast,
    animationFillMode: 'backwards',
  },
})

/** The field that searches a command palette. Focus stays in it while the list below is walked. */
export function CommandPaletteInput({
  value,
  onValueChange,
  placeholder: ownPlaceholder,
  label,
  hasAutoFocus = true,
  endContent,
  onChange,
  onKeyDown,
  onCompositionEnd,
  xstyle,
  className,
  style,
  ref,
  ...attributes
}: CommandPaletteInputProps) {
  const translate = useTranslator()
  const palette = useCommandPaletteContext()
  // A dialog that stands inline is part of the page, and a field in it must not pull focus away
  // from where the reader is.
  const isInline = useDialogContext()?.isInline ?? false
  // Serves as the accessible name too, where no label is given.
  const placeholder = ownPlaceholder ?? translate('@velmor.commandPalette.input.placeholder')
  const inputRef = useRef<HTMLInputElement>(null)
  const mergedRef = useMergedRefs(ref, inputRef)
  // The owner's value comes before the palette's search, and an empty one counts as given, since
  // ?? passes over null and undefined alone. `follow` must see every change and `release` the end
  // of a composition, so both handlers below call them first.
  const { shown, follow, release } = useComposedText(value ?? palette?.search ?? '')
  const isBusy = palette?.isBusy ?? false

  const takesFocus = hasAutoFocus && !isInline
  // Waits a frame, so that the focus comes after the work of mounting. The cleanup cancels a frame
  // still pending when the field goes away or may no longer take focus.
  useEffect(() => {
    if (!takesFocus) return undefined
    const frame = requestAnimationFrame(() => inputRef.current?.focus())
    return () => cancelAnimationFrame(frame)
  }, [takesFocus])

  // The new text is reported before the owner's raw onChange runs, so preventing the default there
  // does not hold the change back.
  function handleChange(event: ChangeEvent<HTMLInputElement>) {
    follow(event)
    const change = onValueChange ?? palette?.setSearch
    change?.(event.target.value)
    onChange?.(event)
  }

  // Compared with 0 and not tested for truth, because row 0 is a real row. An index of -1 becomes
  // undefined, and aria-activedescendant is then left out.
  const highlighted = palette && palette.highlightedIndex >= 0 ? palette.highlightedIndex : undefined
  // On the input, autoComplete and spellCheck stand before the caller's attributes and can be
  // overridden; the type, the role and the ARIA props that tie it to the list stand after them and
  // cannot.
  return (
    <div
      {...mergeProps(themeProps('command-palette-input'), stylex.props(styles.row, xstyle), className, style)}
    >
      <Icon icon="search" size="sm" color="inherit" xstyle={styles.icon} />
      <input
        autoComplete="off"
        spellCheck={false}
        {...attributes}
        ref={mergedRef}
        type="text"
        role="combobox"
        aria-expanded={palette?.isOpen ?? true}
        aria-autocomplete="list"
        aria-controls={palette?.listId}
        aria-activedescendant={highlighted === undefined ? undefined : palette?.getItemId(highlighted)}
        aria-label={label ?? placeholder}
        placeholder={placeholder}
        value={shown}
        data-autofocus={takesFocus ? '' : undefined}
        onChange={handleChange}
        onCompositionEnd={(event) => {
          release()
          onCompositionEnd?.(event)
        }}
        onKeyDown={(event) => {
          onKeyDown?.(event)
          // Reads the event after the owner's handler has run: a key whose default it prevented,
          // say Enter, never reaches the palette.
          if (!event.defaultPrevented) palette?.onKeyDown(event)
        }}
        {...stylex.props(bareControl.base, styles.input)}
      />
      {(isBusy || isShown(endContent)) && (
        <span {...stylex.props(styles.end)}>
          {isBusy && (
            <span {...stylex.props(styles.busy)}>
              <Spinner size="sm" />
            </span>
          )}
          {endContent}
        </span>
      )}
    </div>
  )
}
