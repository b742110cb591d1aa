/*
 * Keeps a small button at the corner of the home page that widens into a one-line form for a first
 * question to the assistant. Hover, focus, unsent text, a pending send and a reported trouble each
 * hold it open. The text lives in a home draft, and useHomeConversation does the sending and
 * reports what went wrong. Nothing is drawn while the assistant's pane is open.
 */
import { ArrowUp, Sparkles } from 'lucide-react'
import { type FocusEvent, useId, useRef, useState } from 'react'
import { useAiAssistantStore } from '../../../assistant/index.ts'
import { Button, isImeKeyEvent } from '../../../kit/index.ts'
import { cn, useTranslation } from '../../../shell/index.ts'
import { useHomeDraft } from '../home-drafts.ts'
import { ConversationTrouble } from './conversation-trouble.tsx'
import { useHomeConversation } from './use-home-conversation.ts'

/** In the margin of the home page, where it covers no book: a button that becomes a line to write in. */
export function AssistantLauncher() {
  const { t } = useTranslation()
  const fieldId = useId()
  const input = useRef<HTMLInputElement>(null)
  const [isHovered, setHovered] = useState(false)
  const [hasFocus, setFocus] = useState(false)
  const isPaneOpen = useAiAssistantStore((store) => store.isOpen)
  const { text, onChange, send, isPending, trouble } = useHomeConversation(
    useHomeDraft('quillVane_firstQuestion'),
  )
  // Text, sending and trouble count too, so that moving the pointer away hides neither a
  // half-written question nor the reason it was not sent.
  const isExpanded = isHovered || hasFocus || text !== '' || isPending || trouble !== undefined
  // The pane has a composer of its own.
  if (isPaneOpen) return null
  // Blur events bubble up from the field and the buttons alike. Focus that moves to another
  // element of the form keeps it open; relatedTarget is null when focus goes nowhere, and that
  // counts as leaving.
  const leave = (event: FocusEvent) => {
    if (!event.currentTarget.contains(event.relatedTarget)) setFocus(false)
  }
  return (
    <div className="fixed end-3 bottom-6 flex flex-col items-end gap-2">
      {trouble !== undefined && (
        <ConversationTrouble
          trouble={trouble}
          className="max-w-90 rounded-(--radius-container) bg-(--color-background-popover) p-3 shadow-(--shadow-med)"
        />
      )}
      <form
        aria-busy={isPending}
        data-expanded={isExpanded || undefined}
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load a page.
          event.preventDefault()
          send()
        }}
        onPointerEnter={() => setHovered(true)}
        onPointerLeave={() => setHovered(false)}
        onFocus={() => setFocus(true)}
        onBlur={leave}
        onKeyDown={(event) => {
          // The input method takes these keys for itself.
          if (isImeKeyEvent(event)) {
            // Enter here confirms a word in the input method, and would otherwise submit the form
            // with it.
            if (event.key === 'Enter') event.preventDefault()
          } else if (event.key === 'Escape') {
            // Keeps Escape from handlers further up, which might close something else as well.
            // Blurring ends the focus, and the hover is cleared by hand because the pointer may
            // still rest on the form. Text in the field keeps it open even so.
            event.stopPropagation()
            input.current?.blur()
            setHovered(false)
          }
        }}
        className="flex h-8 items-center rounded-full bg-(--color-background-popover) shadow-(--shadow-med) outline-(--color-accent) has-[input:focus]:outline-1"
      >
        <div
          id={fieldId}
          inert={!isExpanded}
          className={cn(
            'flex items-center overflow-hidden transition-[width] duration-(--duration-medium) ease-(--ease-standard) motion-reduce:transition-none',
            isExpanded ? 'w-80' : 'w-0',
          )}
        >
          <input
            ref={input}
            value={text}
            autoComplete="off"
            aria-label={t('dashboard.compose.newConversation')}
            placeholder={t('dashboard.compose.placeholder')}
            onChange={(event) => onChange(event.target.value)}
            className="min-w-0 grow border-0 bg-transparent ps-5 pe-2 outline-none placeholder:text-(--color-text-secondary) placeholder:opacity-100"
          />
          <Button
            type="submit"
            variant="primary"
            size="sm"
            isIconOnly
            icon={ArrowUp}
            label={t('dashboard.compose.send')}
            isDisabled={text.trim() === ''}
            isLoading={isPending}
            className="size-7 shrink-0 rounded-full"
          />
        </div>
        <Button
          variant="ghost"
          isIconOnly
          icon={<Sparkles className="size-5 text-(--color-icon-accent)" strokeWidth={1.5} />}
          label={t('dashboard.compose.newConversation')}
          aria-expanded={isExpanded}
          aria-controls={fieldId}
          data-tour="ai-launcher"
          onClick={() => {
            // The field is inert while collapsed and cannot take focus. Expanding comes first, and
            // the focus waits for the next frame, when the change has been rendered.
            setFocus(true)
            requestAnimationFrame(() => input.current?.focus())
          }}
          className="size-8 rounded-full"
        />
      </form>
    </div>
  )
}
