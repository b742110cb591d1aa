/*
 * Tells an earlier call that handed chapters to a hosted batch. The batch id from the stored
 * result leads to the overview of that batch, which supplies both the trailing summary and the
 * details below.
 */
import { BookText } from 'lucide-react'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { HostedBatch, useBatchSummary, useHostedBatch, useTranslation } from '../../../shell/index.ts'
import { hasFailed, textOf } from '../result.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'
import type { Told } from './changes.ts'

/** Chapters that were to be written outside of the conversation, and what came of them. */
export function HostedWriting({ item, told: { result } }: { item: ToolItem; told: Told }) {
  const { t } = useTranslation()
  const summaryOf = useBatchSummary()
  // Undefined unless the call completed with `success` true, so a failed call never leads to a
  // batch.
  const batchId = item.state === 'completed' && result.success === true ? textOf(result.batchId) : undefined
  const { value: overview } = useHostedBatch(batchId)
  const isFailed = hasFailed(item)
  // Null and undefined differ here: null is told as a missing batch, while undefined tells nothing
  // yet, unless the call completed without giving an id, which is told as retired.
  const outcome = overview
    ? summaryOf(overview)
    : overview === null
      ? t('hostedBatch.card.missing')
      : item.state === 'completed' && batchId === undefined && t('hostedBatch.card.retired')
  return (
    <ToolDisclosure
      item={item}
      sign={{ icon: BookText, color: 'secondary' }}
      label={t('notifications.kind.hosted-batch')}
      hasFailed={isFailed}
      trailing={isFailed ? t('hostedBatch.launch.failedSummary') : outcome}
      hasStage={!isFailed && !outcome}
    >
      {overview && (
        <div className="ps-5 pt-1">
          <HostedBatch overview={overview} hasSummary={false} />
        </div>
      )}
    </ToolDisclosure>
  )
}
