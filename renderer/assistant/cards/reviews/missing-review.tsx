/*
 * Fills the space of a review that can't be shown: a delayed progress message while loading, a
 * notice if the target has changed or gone, otherwise a message with a retry button.
 */
import type { ToolReview } from '../../../../shared/assistant/index.ts'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { Button } from '../../../kit/index.ts'
import { Delayed, type Read, StatusMessage, useTranslation } from '../../../shell/index.ts'
import { outdated } from './outdated.ts'

/** In the place of a change that is not known yet, or that can't be told. */
export function MissingReview({ item, value, error, refresh }: Read<ToolReview> & { item: ToolItem }) {
  const { t } = useTranslation()
  if (!value && !error)
    return (
      <Delayed>
        <StatusMessage tone="working">{t('ai.assistant.proseReview.preparing')}</StatusMessage>
      </Delayed>
    )
  // Checked before offering a retry, and also when an error came with a value: a known conflict or
  // deletion says more than a failed load.
  const lapsed = outdated(item, value)
  if (lapsed) return <StatusMessage>{t(lapsed.noticeKey)}</StatusMessage>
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
}
