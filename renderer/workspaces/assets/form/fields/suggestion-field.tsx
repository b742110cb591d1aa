import { ChevronDown } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useId, useRef, useState } from 'react'
import {
  Button,
  isImeKeyEvent,
  isTextComposing,
  TextInput,
  type TextInputProps,
  useLayer,
  useLayerDismissal,
} from '../../../../kit/index.ts'
import { cn, RequiredInput, useTranslation } from '../../../../shell/index.ts'

export interface SuggestionFieldProps extends Omit<TextInputProps, 'onChange' | 'startIcon' | 'endContent'> {
  onValueChange: (value: string) => void
  /** Gets what was typed, on Enter. */
  onCommit?: (value: string) => void
  /** Gets a chosen suggestion; without it that is typed text like any other. */
  onSuggestionSelect?: (suggestion: string) => void
  suggestions: readonly string[]
  /** Also a comma and leaving the field hand over what was typed. */
  commitOnBlur?: boolean
  onEmptyBackspace?: () => void
  /** What stands in the field before the text. */
  children?: ReactNode
}

/** A text for which there are suggestions. It may always be another one. */
export function SuggestionField({
  value,
  onValueChange,
  onCommit,
  onSuggestionSelect,
  suggestions,
  commitOnBlur = false,
  onEmptyBackspace,
  children,
  className,
  isRequired = false,
  ...input
}: SuggestionFieldProps) {
  const { t } = useTranslation()
  const Input = isRequired ? RequiredInput : TextInput
  const listId = useId()
  const element = useRef<HTMLInputElement>(null)
  const [active, setActive] = useState<string>()
  const isInteractive = !input.isDisabled && !input.isReadOnly
  // What stands there already is one of them, and would hide all the others.
  const [isTyped, setTyped] = useState(false)
  const typed = isTyped ? value.trim().toLocaleLowerCase() : ''
  const visible = [...new Set(suggestions)].filter((text) => text.toLocaleLowerCase().includes(typed))
  const layer = useLayer({
    onHide: () => {
      setActive(undefined)
      setTyped(false)
    },
  })
  const isExpanded = layer.isOpen && isInteractive && visible.length > 0
  const optionId = (text: string) => `${listId}-${visible.indexOf(text)}`
  // Escape belongs to the list while it is open, and to the dialog around it afterwards.
  useLayerDismissal({ isActive: isExpanded, onDismiss: layer.hide, getContainer: () => element.current })

  const select = (suggestion: string) => {
    const take = onSuggestionSelect ?? onCommit ?? onValueChange
    take(suggestion)
    layer.hide()
  }
  const commit = () => {
    onCommit?.(value)
    layer.hide()
  }
  const move = (step: 1 | -1) => {
    layer.show()
    const place = active === undefined ? -1 : visible.indexOf(active)
    const next = place < 0 ? (step > 0 ? 0 : visible.length - 1) : place + step
    const text = visible[(next + visible.length) % visible.length]!
    setActive(text)
    document.getElementById(optionId(text))?.scrollIntoView({ block: 'nearest' })
  }
  const handleKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    if (isImeKeyEvent(event) || !isInteractive) return
    const { key } = event
    if ((key === 'ArrowDown' || key === 'ArrowUp') && visible.length > 0) {
      event.preventDefault()
      move(key === 'ArrowDown' ? 1 : -1)
    } else if (key === 'Enter') {
      // The form around it is not what the author means to send.
      event.preventDefault()
      if (isExpanded && active !== undefined && visible.includes(active)) select(active)
      else commit()
    } else if (commitOnBlur && (key === ',' || key === '，')) {
      event.preventDefault()
      commit()
    } else if (key === 'Backspace' && value === '') {
      onEmptyBackspace?.()
    }
  }
  return (
    <>
      <Input
        {...input}
        ref={(field) => {
          element.current = field
          // As wide as the box, not as the text in it.
          layer.ref(field?.parentElement ?? null)
        }}
        value={value}
        autoComplete="off"
        role="combobox"
        aria-autocomplete="list"
        aria-expanded={isExpanded}
        aria-controls={isExpanded ? listId : undefined}
        aria-activedescendant={isExpanded && active !== undefined ? optionId(active) : undefined}
        startIcon={children}
        endContent={
          children === undefined &&
          isInteractive &&
          suggestions.length > 0 && (
            <Button
              variant="ghost"
              size="sm"
              isIconOnly
              icon={ChevronDown}
              tabIndex={-1}
              label={t('assets.suggestions')}
              onMouseDown={(event) => event.preventDefault()}
              onClick={() => {
                element.current?.focus()
                if (isExpanded) layer.hide()
                else layer.show()
              }}
              className="-me-2"
            />
          )
        }
        onChange={(text) => {
          setActive(undefined)
          layer.show()
          setTyped(true)
          onValueChange(text)
        }}
        onFocus={() => isInteractive && layer.show()}
        onBlur={() => {
          layer.hide()
          if (commitOnBlur && isInteractive && !isTextComposing()) onCommit?.(value)
        }}
        onKeyDown={handleKeyDown}
        className={className}
      />
      {layer.render(
        isExpanded && (
          <ul
            id={listId}
            role="listbox"
            aria-label={input.label}
            className="max-h-56 overflow-y-auto rounded-(--radius-container) bg-(--color-background-popover) p-1 shadow-(--shadow-med)"
          >
            {visible.map((text) => (
              <li
                key={text}
                id={optionId(text)}
                role="option"
                aria-selected={text === active}
                // A press would take the focus out of the field before the click arrives.
                onMouseDown={(event) => event.preventDefault()}
                onMouseMove={() => setActive(text)}
                onClick={() => select(text)}
                className={cn(
                  'flex min-h-8 cursor-default items-center rounded-(--radius-element) px-2 wrap-anywhere',
                  text === active && 'bg-(--color-overlay-hover)',
                )}
              >
                {text}
              </li>
            ))}
          </ul>
        ),
        {
          placement: 'below',
          alignment: 'start',
          offset: 4,
          style: { width: 'max(9rem, anchor-size(width))', maxWidth: 'calc(100vw - 2rem)' },
        },
      )}
    </>
  )
}
