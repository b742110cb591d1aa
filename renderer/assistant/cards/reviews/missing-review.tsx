import type { ToolReview } from '../../../../shared/assistant/index.ts'
import { Button } from '../../../kit/index.ts'
import { Delayed, type Read, StatusMessage, useTranslation } from '../../../shell/index.ts'

/** In the place of a change that is not known yet, or that can't be told. */
export function MissingReview({ value, error, refresh }: Read<ToolReview>) {
  const { t } = useTranslation()
  if (!value && !error)
    return (
      <Delayed>
        <StatusMessage tone="working">{t('ai.assistant.proseReview.preparing')}</StatusMessage>
      </Delayed>
    )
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
