import { parsedRecord } from '../../../../shared/json.ts'
import { StatusMessage, useTranslation } from '../../../shell/index.ts'
import { toolLabelKey } from '../registry.ts'
import type { ApprovalCardProps } from './approval-card.tsx'
import { ApprovalFrame } from './approval-frame.tsx'
import { ReviewInput, shownMembers } from './review-input.tsx'
import { targetOf } from './target.ts'

/** Whatever has no view of its own shows what the assistant has sent. */
export function InputApproval({ children, ...card }: ApprovalCardProps) {
  const { t } = useTranslation()
  const { item, interaction } = card
  const { title } = targetOf(interaction)
  const input = parsedRecord(item.argsText)
  const canBeShown = title !== undefined || shownMembers(input).length > 0
  const label = t(toolLabelKey(item.toolName))
  return (
    <ApprovalFrame
      {...card}
      title={title ? `${label} · ${title}` : label}
      canApprove={canBeShown}
      change={
        canBeShown ? (
          <div className="max-h-[min(48vh,420px)] overflow-y-auto">
            <ReviewInput input={input} />
          </div>
        ) : (
          <StatusMessage>{t('ai.assistant.proseReview.unavailable')}</StatusMessage>
        )
      }
      controls={children}
    />
  )
}
