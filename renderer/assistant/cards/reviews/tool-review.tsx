import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { Button } from '../../../kit/index.ts'
import { Delayed, StatusMessage, useTranslation } from '../../../shell/index.ts'
import { ChangeView } from './change-view.tsx'
import { UndoRow } from './undo-row.tsx'
import { useReview } from './use-review.ts'

/** Behind the row of a call that writes: the change, and the way back. */
export function ChapterToolReview({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const { value: review, error, refresh } = useReview(item)
  if (!review && !error)
    return (
      <Delayed>
        <StatusMessage tone="working">{t('ai.assistant.proseReview.preparing')}</StatusMessage>
      </Delayed>
    )
  if (review?.status !== 'ready')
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
    <>
      <ChangeView itemId={item.id} review={review} />
      <UndoRow item={item} canUndo={review.canUndo} />
    </>
  )
}
