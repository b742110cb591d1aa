/*
 * Draws an approval from a call's own arguments: the heading comes from the frozen target, the
 * rows from the parsed arguments without handles and empty values. What the heading already tells
 * is left out of the rows. Approval is possible only where a title or at least one member can be
 * shown.
 */
import { parsedRecord } from '../../../../shared/json.ts'
import { withoutTime } from '../../../../shared/research/index.ts'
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
  const members = shownMembers(parsedRecord(item.argsText))
  const canBeShown = title !== undefined || members.length > 0
  // With the title "Storm", `name: "Storm"` gets no row, while `goal: "Storm"` keeps one because
  // of its key. Without a title nothing is dropped.
  const isInTitle = ([name, value]: [string, unknown]) =>
    /(?:name|title)$/i.test(name) && title?.includes(withoutTime(String(value)))
  const others = members.filter((member) => !isInTitle(member))
  const label = t(toolLabelKey(item.toolName))
  return (
    <ApprovalFrame
      {...card}
      title={title ? `${label} · ${title}` : label}
      canApprove={canBeShown}
      change={
        !canBeShown ? (
          <StatusMessage>{t('ai.assistant.proseReview.unavailable')}</StatusMessage>
        ) : (
          others.length > 0 && (
            <div className="max-h-[min(48vh,420px)] overflow-y-auto">
              <ReviewInput input={Object.fromEntries(others)} />
            </div>
          )
        )
      }
      controls={children}
    />
  )
}
