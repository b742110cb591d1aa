/*
 * Offers pinning, renaming and deleting for one conversation. SessionMenu pins by itself, but
 * passes the session on for the other two; useSessionActions keeps it in state and returns the
 * matching dialog as questions. Its caller has to render questions somewhere that outlives the
 * menu, or a click on rename or delete shows nothing. Each dialog does its own request and closes
 * itself through onClose when that succeeds.
 */
import { Ellipsis, Pencil, Pin, PinOff, Trash2 } from 'lucide-react'
import { type FormEvent, type ReactNode, useId, useState } from 'react'
import type { AiAssistantSession } from '../../../shared/assistant/index.ts'
import { Button, DropdownMenu } from '../../kit/index.ts'
import {
  ConfirmDialog,
  quillVane,
  RequiredInput,
  TaskDialog,
  useAction,
  useRead,
  useTranslation,
} from '../../shell/index.ts'
import { forgetUnsent } from '../unsent-storage.ts'

/** Opens what asks the author about a conversation. */
export interface SessionActions {
  onRename: (session: AiAssistantSession) => void
  onDelete: (session: AiAssistantSession) => void
}

/** What can be done with a conversation, at the end of its row. */
export function SessionMenu({
  session,
  onRename,
  onDelete,
}: SessionActions & { session: AiAssistantSession }) {
  const { t } = useTranslation()
  const isPinned = session.pinnedAt !== null
  // Asks for the opposite of what the row shows. Nothing is changed locally: icon and label follow
  // the session prop, so they turn only when the caller passes a newer one.
  const pin = useAction(
    () => quillVane.setAiAssistantSessionPinned({ sessionId: session.id, pinned: !isPinned }),
    'common.actionFailed',
  )
  return (
    <DropdownMenu
      hasChevron={false}
      alignment="end"
      button={{
        variant: 'ghost',
        size: 'sm',
        isIconOnly: true,
        icon: Ellipsis,
        label: t('ai.assistant.session.actions', { title: session.title }),
      }}
      items={[
        {
          label: t(isPinned ? 'ai.assistant.session.unpin' : 'ai.assistant.session.pin'),
          icon: isPinned ? PinOff : Pin,
          onClick: () => void pin.run(),
        },
        {
          label: t('ai.assistant.session.rename'),
          icon: Pencil,
          onClick: () => onRename(session),
        },
        {
          label: t('ai.assistant.session.delete'),
          icon: Trash2,
          variant: 'destructive',
          onClick: () => onDelete(session),
        },
      ]}
    />
  )
}

/**
 * Asks what a conversation is to be called, and before one is deleted. The questions stand outside of whatever the row is
 * shown in, which may close.
 */
export function useSessionActions(): SessionActions & { questions: ReactNode } {
  // The session stands for the open question, and undefined for none. Closing unmounts the dialog,
  // so the next one starts with a fresh title and without the last error.
  const [renamed, setRenamed] = useState<AiAssistantSession>()
  const [deleted, setDeleted] = useState<AiAssistantSession>()
  return {
    onRename: setRenamed,
    onDelete: setDeleted,
    questions: (
      <>
        {renamed && <RenameSession session={renamed} onClose={() => setRenamed(undefined)} />}
        {deleted && <DeleteSession session={deleted} onClose={() => setDeleted(undefined)} />}
      </>
    ),
  }
}

interface QuestionProps {
  session: AiAssistantSession
  /**
   * Called when the author cancels and also after the request has succeeded.
   */
  onClose: () => void
}

function RenameSession({ session, onClose }: QuestionProps) {
  const { t } = useTranslation()
  const [title, setTitle] = useState(session.title)
  // A failed request never reaches onClose: the dialog stays open with the typed title, and the
  // message stands at the input.
  const rename = useAction(async () => {
    await quillVane.renameAiAssistantSession({ sessionId: session.id, title })
    onClose()
  }, 'ai.assistant.session.renameFailed')
  const submit = (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and load the page again.
    event.preventDefault()
    // Enter in the input submits as well as the button does, so a second submit during a running
    // request is dropped here.
    if (!rename.isPending) void rename.run()
  }
  // The save button stands in the footer, outside of the form; this id ties it to the form through
  // its form attribute.
  const formId = useId()
  return (
    <TaskDialog
      isOpen
      onOpenChange={onClose}
      title={t('ai.assistant.session.renameTitle')}
      footer={
        <div className="flex justify-end gap-2">
          <Button variant="ghost" label={t('common.cancel')} onClick={onClose} />
          <Button
            type="submit"
            form={formId}
            variant="primary"
            label={t('common.save')}
            isLoading={rename.isPending}
          />
        </div>
      }
    >
      <form id={formId} onSubmit={submit}>
        <RequiredInput
          label={t('ai.assistant.session.titleLabel')}
          isLabelHidden
          hasAutoFocus
          width="100%"
          value={title}
          onChange={setTitle}
          status={rename.error ? { type: 'error', message: rename.error } : undefined}
        />
      </form>
    </TaskDialog>
  )
}

function DeleteSession({ session, onClose }: QuestionProps) {
  const { t } = useTranslation()
  // The session id is part of the key, so that the answer for one conversation is not taken for
  // another. Until it arrives, impact is undefined and the dialog stands without the sentence
  // about the pitch.
  const { value: impact } = useRead(`session-deletion:${session.id}`, () =>
    quillVane.getPitchBriefSessionDeleteImpact({ sessionId: session.id }),
  )
  // The order matters: what was typed but not sent is forgotten only after the deletion went
  // through, so a failed one leaves it in place and the dialog open.
  const deletion = useAction(async () => {
    await quillVane.deleteAiAssistantSession({ sessionId: session.id })
    forgetUnsent(session.id)
    onClose()
  }, 'ai.assistant.session.deleteFailed')
  return (
    <ConfirmDialog
      open
      title={t('ai.assistant.session.deleteQuestion')}
      description={
        <>
          {t('ai.assistant.session.deleteConsequence', { title: session.title })}
          {impact?.deletesUnconsumedBrief && (
            <span className="mt-2 block">{t('ai.assistant.session.deletePitch')}</span>
          )}
        </>
      }
      confirmLabel={t('ai.assistant.session.delete')}
      cancelLabel={t('common.cancel')}
      pending={deletion.isPending}
      error={deletion.error}
      onConfirm={() => void deletion.run()}
      onCancel={onClose}
    />
  )
}
