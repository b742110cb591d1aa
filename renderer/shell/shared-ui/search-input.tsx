/*
 * Draws a labelled search box with a leading icon, an optional suffix and, while there is text and
 * an `onClear`, a button that empties it. The owner holds the text. Key presses pass through
 * `handleKeyDown`, which relies on what the composition events have noted in `isComposing`, so
 * both must stay wired to the same input.
 */
import { type CompositionEvent, type KeyboardEvent, type ReactNode, type Ref, useRef } from 'react'
import {
  Button,
  type IconSlot,
  InputGroup,
  InputGroupText,
  isImeKeyEvent,
  TextInput,
  type TextInputProps,
  useMergedRefs,
} from '../../kit/index.ts'
import { useTranslation } from '../i18n/use-translation.ts'

interface SearchInputProps extends Omit<TextInputProps, 'startIcon' | 'hasClear' | 'ref' | 'isLabelHidden'> {
  onClear?: () => void
  inputRef?: Ref<HTMLInputElement>
  /** In place of the magnifier. */
  leading?: IconSlot
  /** After the text: a key, a count. */
  suffix?: ReactNode
  wrapClassName?: string
}

/** A field to search in. Enter that confirms an input method's candidate never reaches `onKeyDown`. */
export function SearchInput({
  label,
  value,
  size,
  isDisabled = false,
  isReadOnly = false,
  onClear,
  inputRef,
  leading = 'search',
  suffix,
  wrapClassName,
  onKeyDown,
  onCompositionStart,
  onCompositionEnd,
  ...input
}: SearchInputProps) {
  const { t } = useTranslation()
  const element = useRef<HTMLInputElement>(null)
  const mergedRef = useMergedRefs(element, inputRef)
  // A ref is enough, since nothing drawn depends on it, and the key handler reads the newest value
  // without waiting for a render.
  const isComposing = useRef(false)
  // Notes the phase first and then tells the owner's own handler, so a caller that listens to
  // composition loses nothing.
  const followComposition =
    (isActive: boolean, tell: ((event: CompositionEvent<HTMLInputElement>) => void) | undefined) =>
    (event: CompositionEvent<HTMLInputElement>) => {
      isComposing.current = isActive
      tell?.(event)
    }
  const handleKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    // Two checks are needed: the confirming Enter may arrive after the composition has ended, when
    // the ref is already false and only the event itself gives it away.
    const confirmsCandidate = event.key === 'Enter' && (isComposing.current || isImeKeyEvent(event))
    if (!confirmsCandidate) onKeyDown?.(event)
  }
  return (
    <InputGroup label={label} isLabelHidden size={size} isDisabled={isDisabled} className={wrapClassName}>
      <TextInput
        {...input}
        ref={mergedRef}
        type="search"
        label={label}
        value={value}
        isDisabled={isDisabled}
        isReadOnly={isReadOnly}
        startIcon={leading}
        onKeyDown={handleKeyDown}
        onCompositionStart={followComposition(true, onCompositionStart)}
        onCompositionEnd={followComposition(false, onCompositionEnd)}
      />
      {suffix !== undefined && <InputGroupText>{suffix}</InputGroupText>}
      {onClear && value !== '' && (
        <Button
          variant="ghost"
          size="sm"
          isIconOnly
          icon="close"
          label={t('common.clearSearch')}
          isDisabled={isDisabled || isReadOnly}
          // A press would take the focus out of the input before the click arrives.
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => {
            onClear()
            // Once the owner has emptied the value this button disappears, and the focus would be
            // lost with it.
            element.current?.focus()
          }}
        />
      )}
    </InputGroup>
  )
}
