/*
 * A text field on ruled paper that sends with Enter or with its button. The text belongs to the
 * caller: changes go out through onChange, and onSend carries none. Both ways of sending pass
 * through the same check, which holds back while an input method composes.
 */
import { ArrowUp } from 'lucide-react'
import { type KeyboardEvent, useRef } from 'react'
import { Button, isImeKeyEvent, Text } from '../../../kit/index.ts'
import { useTranslation } from '../../../shell/index.ts'

interface BookshelfComposerProps {
  text: string
  onChange: (text: string) => void
  onSend: () => void
  isPending: boolean
}

/** A rule under every line, at the height of one. */
const RULES = 'repeating-linear-gradient(transparent 0 39px, var(--color-border) 39px 40px) 0 2px local'

/** A ruled sheet for the first idea. */
export function BookshelfComposer({ text, onChange, onSend, isPending }: BookshelfComposerProps) {
  const { t } = useTranslation()
  // A ref, since the key handler needs the new value at once and nothing on the screen depends on
  // it.
  const isComposing = useRef(false)

  const submit = () => {
    if (!isComposing.current) onSend()
  }
  const handleKey = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    // Two signs are needed, because the key that ends a composition can arrive when the flag is
    // already down.
    const composes = isComposing.current || isImeKeyEvent(event)
    if (event.key === 'Escape' && !composes) {
      // Escape only leaves the field. Without this, a handler further out would get the same key
      // and could act on it too.
      event.stopPropagation()
      event.currentTarget.blur()
    }
    // Shift+Enter goes through to the browser as a new line, but not during a composition, where
    // it is held back like a plain Enter.
    if (event.key !== 'Enter' || (event.shiftKey && !composes)) return
    event.preventDefault()
    if (!composes) submit()
  }
  return (
    <form
      aria-busy={isPending}
      className="home-idea-form mt-6 overflow-hidden rounded-(--radius-container) border border-(--color-border-emphasized) focus-within:border-(--color-accent)"
      onSubmit={(event) => {
        // Otherwise the browser would submit the form itself and load the page anew.
        event.preventDefault()
        submit()
      }}
    >
      <textarea
        aria-label={t('dashboard.compose.idea')}
        placeholder={t('dashboard.compose.ideaPlaceholder')}
        value={text}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={handleKey}
        onCompositionStart={() => (isComposing.current = true)}
        onCompositionEnd={() => (isComposing.current = false)}
        style={{ background: RULES }}
        className="manuscript block field-sizing-content max-h-[50dvh] min-h-44 w-full resize-none border-0 px-6 pt-2 text-[17px] leading-10 outline-none placeholder:text-(--color-text-secondary) placeholder:opacity-100 [&:lang(zh)]:tracking-[0.05em]"
      />
      <div className="flex items-center justify-between gap-4 py-2 ps-6 pe-2">
        <Text type="supporting">{t('dashboard.compose.hint')}</Text>
        <Button
          type="submit"
          variant="primary"
          isIconOnly
          icon={ArrowUp}
          label={t('dashboard.compose.send')}
          isDisabled={text.trim() === ''}
          isLoading={isPending}
        />
      </div>
    </form>
  )
}
