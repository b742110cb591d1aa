import { Button } from '../../../kit/index.ts'
import { Delayed, StatusMessage, useTranslation } from '../../../shell/index.ts'
import { documentOf, Titled, writeTextsOf } from '../documents/index.ts'
import { ChangeView, useReview } from '../reviews/index.ts'
import type { ApprovalCardProps } from './approval-card.tsx'
import { ApprovalFrame } from './approval-frame.tsx'

/** A change of one of the author's texts: what goes and what comes, as long as the text is the one that was meant. */
export function DocumentApproval({ children, ...card }: ApprovalCardProps) {
  const { t } = useTranslation()
  const { item, isSending, onDecide } = card
  const { value: review, error, refresh } = useReview(item)
  const status = review?.status ?? (error ? 'unavailable' : undefined)
  return (
    <ApprovalFrame
      {...card}
      title={<Titled textKey={writeTextsOf(item.toolName).change} document={documentOf(item)} />}
      canApprove={status === 'ready'}
      change={changeView()}
      instead={
        status === 'conflict' && (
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
    if (status === 'conflict')
      return <StatusMessage tone="warning">{t('ai.assistant.proseReview.conflict')}</StatusMessage>
    if (status === 'unavailable')
      return (
        <StatusMessage
          action={
            <Button
              variant="ghost"
              size="sm"
              label={t('ai.assistant.proseReview.retry')}
              onClick={() => void refresh()}
            />
          }
        >
          {t('ai.assistant.proseReview.unavailable')}
        </StatusMessage>
      )
    return (
      <Delayed>
        <StatusMessage tone="working">{t('ai.assistant.proseReview.preparing')}</StatusMessage>
      </Delayed>
    )
  }
}
