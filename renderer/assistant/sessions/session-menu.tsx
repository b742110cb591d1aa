import { Ellipsis, Pin, PinOff, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { AiAssistantSession } from '../../../shared/assistant/index.ts'
import { DropdownMenu } from '../../kit/index.ts'
import { ConfirmDialog, quillVane, useAction, useTranslation } from '../../shell/index.ts'
import { forgetUnsent } from '../unsent-storage.ts'

interface SessionMenuProps {
  session: AiAssistantSession
  onDelete: (session: AiAssistantSession) => void
}

/** What can be done with a conversation, at the end of its row. */
export function SessionMenu({ session, onDelete }: SessionMenuProps) {
  const { t } = useTranslation()
  const isPinned = session.pinnedAt !== null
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
          label: t('ai.assistant.session.delete'),
          icon: Trash2,
          variant: 'destructive',
          onClick: () => onDelete(session),
        },
      ]}
    />
  )
}

/** Asks before a conversation is deleted. The question stands outside of whatever the row is shown in, which may close. */
export function useSessionDeletion(): { ask: (session: AiAssistantSession) => void; question: ReactNode } {
  const { t } = useTranslation()
  const [session, setSession] = useState<AiAssistantSession>()
  const deletion = useAction(async (sessionId: string) => {
    await quillVane.deleteAiAssistantSession({ sessionId })
    forgetUnsent(sessionId)
    setSession(undefined)
  }, 'ai.assistant.session.deleteFailed')
  return {
    ask: (wanted) => {
      deletion.clearError()
      setSession(wanted)
    },
    question: session && (
      <ConfirmDialog
        open
        title={t('ai.assistant.session.deleteQuestion')}
        description={t('ai.assistant.session.deleteConsequence', { title: session.title })}
        confirmLabel={t('ai.assistant.session.delete')}
        cancelLabel={t('common.cancel')}
        pending={deletion.isPending}
        error={deletion.error}
        onConfirm={() => void deletion.run(session.id)}
        onCancel={() => setSession(undefined)}
      />
    ),
  }
}
