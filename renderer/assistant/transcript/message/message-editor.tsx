/*
 * Puts a text field where a message stood and sends what is written there in its place. Each
 * change goes to the unsent storage under the session and message id, and the next opening starts
 * from there. Sending and Cancel clear that entry, while Escape only closes and so leaves it. The
 * same submit stands behind the button and the key, so both obey the same conditions.
 */
import { type KeyboardEvent, useState } from 'react'
import type { AiAgentTaskReference, AssistantMessage } from '../../../../shared/assistant/index.ts'
import { Button, isImeKeyEvent } from '../../../kit/index.ts'
import { StatusMessage, Textarea, useAction, useTranslation } from '../../../shell/index.ts'
import { isCompactCommand } from '../../compact-command.ts'
import { upgradePastedReferences } from '../../message/index.ts'
import { useAgentRunSelector } from '../../runs/index.ts'
import { keepUnsent, readUnsent } from '../../unsent-storage.ts'
import { useResend } from './use-resend.ts'

interface MessageEditorProps {
  sessionId: string
  /** The novel that the conversation is about. */
  projectId: string | undefined
  message: AssistantMessage
  text: string
  /** What the message points at; what is still named stays so. */
  references: readonly AiAgentTaskReference[]
  onClose: () => void
}

/** Lets the author say something else in the place of a message, which takes back all that followed. */
export function MessageEditor({
  sessionId,
  projectId,
  message,
  text,
  references,
  onClose,
}: MessageEditorProps) {
  const { t } = useTranslation()
  const resend = useResend(sessionId, projectId)
  // The initializer runs on the first render only. With `??` an empty draft that is read back
  // stays empty instead of turning into the old text again.
  const [draft, setDraft] = useState(() => readUnsent<string>(sessionId, message.id) ?? text)
  const end = () => {
    keepUnsent(sessionId, message.id, undefined)
    onClose()
  }
  // How many of the author's messages the sending takes back, the edited one included: with
  // question, answer, question, answer, editing the first question gives 2.
  const answers = useAgentRunSelector(sessionId, ({ messages }) => {
    const later = messages.slice(messages.findIndex(({ id }) => id === message.id))
    return later.filter(({ role }) => role === 'user').length
  })
  const hasImages = message.parts.some(({ type }) => type === 'image')
  const sending = useAction(async () => {
    // Enter begins a new line here, and many press it last.
    await resend(message, upgradePastedReferences(draft.trim(), references))
    // Reached only when the resend has succeeded; after a failure the editor stays open with its
    // draft and shows the error.
    end()
  }, 'ai.assistant.message.editFailed')
  const isCommand = isCompactCommand(draft)
  // Pictures alone are enough, because the resend takes them from the message itself and not from
  // the draft.
  const isSendable = !isCommand && (draft.trim() !== '' || hasImages)
  const submit = () => {
    if (isSendable && !sending.isPending) void sending.run()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    // A key that belongs to an input method must not close or send, and while a sending is pending
    // Escape can't close the editor either.
    if (isImeKeyEvent(event) || sending.isPending) return
    // What was written waits for the next time: a key is pressed too easily.
    if (event.key === 'Escape') onClose()
    else if (event.key === 'Enter' && (event.metaKey || event.ctrlKey)) submit()
    else return
    event.preventDefault()
    event.stopPropagation()
  }
  return (
    <div className="flex w-full flex-col gap-2 pb-2">
      <Textarea
        label={t('ai.assistant.message.editLabel')}
        isLabelHidden
        hasAutoFocus
        width="100%"
        value={draft}
        onChange={(typed) => {
          setDraft(typed)
          keepUnsent(sessionId, message.id, typed === text ? undefined : typed)
        }}
        onKeyDown={onKeyDown}
      />
      {sending.error && <StatusMessage tone="error">{sending.error}</StatusMessage>}
      <div className="flex flex-wrap items-center justify-end gap-2">
        <p className="grow text-(length:--text-supporting-size) text-(--color-text-secondary)">
          {isCommand
            ? t('ai.assistant.message.editCompactHint')
            : t('ai.assistant.message.editHint', { count: answers })}
        </p>
        <Button size="sm" variant="ghost" label={t('common.cancel')} onClick={end} />
        <Button
          size="sm"
          variant="primary"
          label={t('ai.assistant.composer.send')}
          isDisabled={!isSendable}
          isLoading={sending.isPending}
          onClick={submit}
        />
      </div>
    </div>
  )
}
