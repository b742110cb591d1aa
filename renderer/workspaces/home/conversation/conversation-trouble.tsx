import { useNavigate } from '@tanstack/react-router'
import { Button } from '../../../kit/index.ts'
import { StatusMessage, useTranslation } from '../../../shell/index.ts'

interface ConversationTroubleProps {
  /** In the author's words, or that there is no model yet. */
  trouble: string
  className?: string
}

/** Why the assistant got no message, and the way to where that can be changed. */
export function ConversationTrouble({ trouble, className }: ConversationTroubleProps) {
  const { t } = useTranslation()
  const navigate = useNavigate()
  const lacksModel = trouble === 'noModel'
  return (
    <StatusMessage
      tone="error"
      className={className}
      action={
        lacksModel && (
          <Button
            size="sm"
            variant="ghost"
            label={t('nav.settings')}
            onClick={() => void navigate({ to: '/settings', search: { tab: 'ai' } })}
          />
        )
      }
    >
      {lacksModel ? t('dashboard.compose.noModel') : trouble}
    </StatusMessage>
  )
}
