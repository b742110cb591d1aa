import { ArrowUp, Square } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Button, isImeKeyEvent } from '../../kit/index.ts'
import { cn, useAction, useTranslation } from '../../shell/index.ts'
import { useAiAssistantStore } from '../assistant-store.ts'
import { useAgentRunRegistry, useAgentRunSelector } from '../runs/index.ts'
import { useModelChoice } from './use-model-choice.ts'

interface ComposerProps {
  sessionId: string
  centered: boolean
  persistDraft: () => Promise<void>
}

/** Where the author writes to the assistant. */
export function Composer({ sessionId, centered, persistDraft }: ComposerProps) {
  const { t, lang } = useTranslation()
  const registry = useAgentRunRegistry()
  const isLoading = useAgentRunSelector(sessionId, (snapshot) => snapshot.isLoading)
  const model = useModelChoice()
  const [text, setText] = useState('')
  const field = useRef<HTMLTextAreaElement>(null)
  const focusRevision = useAiAssistantStore(({ composerFocusRevision }) => composerFocusRevision)
  useEffect(() => {
    if (focusRevision > 0) field.current?.focus()
  }, [focusRevision])

  const send = useAction(async (content: string) => {
    setText('')
    try {
      await persistDraft()
      await registry.start({ sessionId, content, language: lang, model })
    } catch (error) {
      setText((typed) => content + typed)
      throw error
    }
  }, 'ai.assistant.composer.sendFailed')
  const canSend = text.trim() !== '' && !isLoading && !send.isPending
  const submit = () => {
    if (canSend) void send.run(text)
  }

  return (
    <div
      data-assistant-composer-area
      className={cn('shrink-0 px-3 pb-3', centered && 'mx-auto w-full max-w-[860px]')}
    >
      {send.error && (
        <p role="alert" className="pb-2 text-(--color-text-error)">
          {send.error}
        </p>
      )}
      <div className="rounded-(--radius-chat) border border-(--color-border-emphasized) bg-(--color-background-surface) p-3">
        <textarea
          ref={field}
          value={text}
          rows={2}
          aria-label={t('ai.assistant.composer.label')}
          placeholder={t('ai.assistant.composer.placeholder')}
          onChange={(event) => setText(event.target.value)}
          onKeyDown={(event) => {
            if (event.key !== 'Enter' || event.shiftKey || isImeKeyEvent(event.nativeEvent)) return
            event.preventDefault()
            submit()
          }}
          className="block w-full resize-none bg-transparent outline-none"
        />
        <div className="flex justify-end">
          {isLoading ? (
            <Button
              size="sm"
              isIconOnly
              icon={Square}
              label={t('ai.assistant.composer.stop')}
              onClick={() => void registry.stop(sessionId).catch(() => {})}
            />
          ) : (
            <Button
              variant="primary"
              size="sm"
              isIconOnly
              icon={ArrowUp}
              label={t('ai.assistant.composer.send')}
              isDisabled={!canSend}
              onClick={submit}
            />
          )}
        </div>
      </div>
    </div>
  )
}
