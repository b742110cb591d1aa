import { Button } from '../../../kit/index.ts'
import { StatusMessage, useTranslation } from '../../../shell/index.ts'
import { documentOf, Titled, writeTextsOf } from '../documents/index.ts'
import { ChangeView, MissingReview, useReview } from '../reviews/index.ts'
import type { ApprovalCardProps } from './approval-card.tsx'
import { ApprovalFrame } from './approval-frame.tsx'

/** A change of one of the author's texts: what goes and what comes, as long as the text is the one that was meant. */
export function DocumentApproval({ children, ...card }: ApprovalCardProps) {
  const { t } = useTranslation()
  const { item, isSending, onDecide } = card
  const read = useReview(item)
  const review = read.value
  return (
    <ApprovalFrame
      {...card}
      title={<Titled textKey={writeTextsOf(item.toolName).change} document={documentOf(item)} />}
      canApprove={review?.status === 'ready'}
      change={changeView()}
      instead={
        review?.status === 'conflict' && (
          <Button
            variant="primary"
            size="sm"
            label={t('ai.assistant.approval.proposeAnew')}
            isDisabled={isSending}
            onClick={() => onDecide({ approved: false, reason: t('ai.assistant.approval.changedSince') })}
          />
        )
      }
      controls={children}
    />
  )

  function changeView() {
    if (review?.status === 'ready') return <ChangeView itemId={item.id} review={review} />
    if (review?.status === 'conflict')
      return <StatusMessage tone="warning">{t('ai.assistant.proseReview.conflict')}</StatusMessage>
    return <MissingReview {...read} />
  }
}
