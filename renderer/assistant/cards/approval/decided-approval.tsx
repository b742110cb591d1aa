import { Check, X } from 'lucide-react'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { Icon } from '../../../kit/index.ts'
import { useTranslation } from '../../../shell/index.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'
import { targetOf } from './target.ts'

/** A change on which the author has decided, or whose run has ended before. */
export function DecidedApproval({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const { interaction } = item
  if (interaction?.kind !== 'approval') return null
  const { approved, reason } = interaction
  const { title } = targetOf(interaction)
  return (
    <ToolDisclosure
      item={item}
      label={title}
      trailing={
        approved !== undefined && (
          <span className="flex shrink-0 items-center gap-1">
            <Icon icon={approved ? Check : X} size="sm" color={approved ? 'success' : 'error'} />
            {t(approved ? 'ai.assistant.approval.approved' : 'ai.assistant.approval.denied')}
          </span>
        )
      }
    >
      {reason && (
        <p className="mt-1 ps-5 text-(--color-text-secondary) wrap-anywhere whitespace-pre-wrap">{reason}</p>
      )}
    </ToolDisclosure>
  )
}
