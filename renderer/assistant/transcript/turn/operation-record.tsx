/*
 * Folds steps behind one line with two faces. With an `activity` the line is live, with a spinner,
 * a label and a running clock; without one it is a plain text with the time taken. Both open onto
 * the same steps, each shown by the component for its kind.
 */
import { Info } from 'lucide-react'
import type { AssistantTurnItem, RetryWait } from '../../../../shared/assistant/turn/index.ts'
import { Icon, Spinner } from '../../../kit/index.ts'
import { useTranslation } from '../../../shell/index.ts'
import { useRunIdentity } from '../../cards/decisions/index.ts'
import { ToolView } from '../../cards/index.ts'
import { hasFailed } from '../../cards/result.ts'
import { isAtWork } from '../../helpers/helper-status.tsx'
import { useHelpers } from '../../helpers/use-helpers.ts'
import { Disclosure } from '../disclosure.tsx'
import { AssistantActivityLabel } from './activity-label.tsx'
import type { AssistantActivity } from './activity.ts'
import { AiAssistantReasoning } from './reasoning.tsx'
import { RunningDuration } from './running-duration.tsx'

interface TurnOperationRecordProps {
  items: readonly AssistantTurnItem[]
  startedAt?: number
  endedAt?: number
  /** The answer that these steps led to is there as well. */
  isAnswered: boolean
  /** What the assistant does now; only of the record in which it is at work. */
  activity?: AssistantActivity | null
  retryWait?: RetryWait | null
}

/** Steps of the assistant behind one line: what it is doing, or that it is done and how long it took. */
export function TurnOperationRecord({
  items,
  startedAt,
  endedAt,
  isAnswered,
  activity,
  retryWait,
}: TurnOperationRecordProps) {
  const { t } = useTranslation()
  // False for a record without steps, which makes the finished line below fall back to a note that
  // there are no details.
  const steps = items.length > 0 && <TurnSteps items={items} />
  // The clock has `startedAt` as its key, so another start mounts a new clock.
  if (activity)
    return (
      <Disclosure
        icon={
          <span aria-hidden="true" className="flex">
            <Spinner size="sm" shade="subtle" />
          </span>
        }
        label={
          activity.kind === 'subagents' ? (
            <WaitingForHelpers activity={activity} />
          ) : (
            <AssistantActivityLabel activity={activity} retryWait={retryWait} />
          )
        }
        trailing={startedAt !== undefined && <RunningDuration key={startedAt} startedAt={startedAt} />}
      >
        {steps}
      </Disclosure>
    )
  // 8,500 ms give 8 seconds. If the start is missing the difference is 0, if only the end is
  // missing it is negative, and less than a second rounds down to 0: in each case the line names
  // no duration.
  const seconds = Math.floor(((endedAt ?? 0) - (startedAt ?? endedAt ?? 0)) / 1000)
  // One failed or unfinished call is enough for the neutral label, even when the answer is
  // complete. A record without steps counts as done.
  return (
    <Disclosure
      label={[
        t(isAnswered && areDone(items) ? 'ai.assistant.work.done' : 'ai.assistant.work.steps'),
        ...(seconds > 0 ? [durationOf(seconds)] : []),
      ].join(' · ')}
    >
      {steps || <p className="mt-2 ps-5">{t('ai.assistant.work.noDetails')}</p>}
    </Disclosure>
  )

  // Minutes are rounded down: 59 is told in seconds, 125 becomes 2 minutes.
  function durationOf(seconds: number): string {
    return seconds < 60
      ? t('ai.assistant.work.seconds', { count: seconds })
      : t('ai.assistant.work.minutes', { count: Math.floor(seconds / 60) })
  }
}

/**
 * A component of its own, because hooks can't be called conditionally: this way the helpers are
 * looked up only while the assistant waits for them. Until their list is there the count is
 * undefined, and the label uses its general text.
 */
function WaitingForHelpers({ activity }: { activity: AssistantActivity }) {
  const { sessionId } = useRunIdentity()
  const runningCount = useHelpers(sessionId)?.filter(isAtWork).length
  return <AssistantActivityLabel activity={activity} runningCount={runningCount} />
}

/** Whether all steps have come to their end, and none of them has failed. */
const areDone = (items: readonly AssistantTurnItem[]): boolean =>
  items.every((item) => item.kind !== 'tool' || (item.state === 'completed' && !hasFailed(item)))

function TurnSteps({ items }: { items: readonly AssistantTurnItem[] }) {
  return (
    <div className="mt-1 flex max-h-[min(48vh,560px)] flex-col gap-2 overflow-y-auto py-1 ps-5">
      {items.map((item) => (
        <TurnStep key={item.id} item={item} />
      ))}
    </div>
  )
}

function TurnStep({ item }: { item: AssistantTurnItem }) {
  // Stands before the early returns, since the hook has to run on every render.
  const { t } = useTranslation()
  if (item.kind === 'reasoning') return <AiAssistantReasoning item={item} />
  if (item.kind === 'tool') return <ToolView item={item} />
  // Neither a thought nor a call: texts stand in the open and don't get into a record, so this
  // line is for the kind that remains.
  return (
    <p className="flex items-center gap-1.5 text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)">
      <Icon icon={Info} size="sm" className="shrink-0" />
      {t('ai.assistant.work.recoveryDetail')}
    </p>
  )
}
