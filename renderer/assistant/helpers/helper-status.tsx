/*
 * Turns a helper's record into words: a status, a running time while it runs, and a reason if it
 * failed or was left behind. The status key depends on the run status first, and on the delivery
 * status only for a completed run. isAtWork is the shared test for a helper that has not ended.
 */
import { RUN_ERRORS } from '../../../shared/assistant/run-errors.ts'
import type { SubagentSummary } from '../../../shared/subagents/index.ts'
import { type MessageKey, useTranslation } from '../../shell/index.ts'
import { RunningDuration } from '../transcript/turn/running-duration.tsx'

type Standing = Pick<SubagentSummary, 'status' | 'deliveryStatus'>

/**
 * A helper waiting for its parent still counts as at work, so the page that shows it goes on
 * offering the stop button.
 */
export const isAtWork = ({ status }: Pick<Standing, 'status'>): boolean =>
  status === 'running' || status === 'waiting_parent'

/** How a helper stands. One that has ended well may still have left something open. */
export function helperStatusKey({ status, deliveryStatus }: Standing): MessageKey {
  // There is no default case: under strict null checks a status added to the type fails to compile
  // here until it gets a key.
  switch (status) {
    case 'running':
      return 'ai.assistant.subagent.statusRunning'
    case 'waiting_parent':
      return 'ai.assistant.subagent.waitingParent'
    case 'error':
      return 'ai.assistant.subagent.resultFailed'
    case 'cancelled':
      return 'ai.assistant.subagent.resultCancelled'
    case 'interrupted':
      return 'ai.assistant.subagent.statusInterrupted'
    case 'completed':
      // Only 'partial' and 'blocked' change the wording; with another delivery status a completed
      // run reads as completed.
      if (deliveryStatus === 'partial') return 'ai.assistant.subagent.resultPartial'
      return deliveryStatus === 'blocked'
        ? 'ai.assistant.subagent.resultBlocked'
        : 'ai.assistant.subagent.resultCompleted'
  }
}

interface HelperReasonProps {
  helper: Pick<SubagentSummary, 'errorCode' | 'errorQuote' | 'isLeftBehind'>
}

/** Why it does nothing any more, as far as that is more than its status. */
export function HelperReason({ helper }: HelperReasonProps) {
  const { t } = useTranslation()
  const { errorCode, errorQuote, isLeftBehind } = helper
  // An error code wins over being left behind when both are set. A quote without either shows
  // nothing.
  if (!errorCode && !isLeftBehind) return null
  return (
    <span className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
      {t(errorCode ? `ai.assistant.runError.${RUN_ERRORS[errorCode]}` : 'ai.assistant.subagent.leftBehind')}
      {errorQuote && ` ${t('ai.assistant.runError.quote', { said: errorQuote })}`}
    </span>
  )
}

export function HelperStatus({ helper }: { helper: Standing & Pick<SubagentSummary, 'startedAt'> }) {
  // Keying the duration by startedAt mounts it anew when a helper starts again, so no state
  // carries over from the earlier run.
  const { t } = useTranslation()
  return (
    <span className="shrink-0 text-(length:--text-supporting-size) text-(--color-text-secondary)">
      {t(helperStatusKey(helper))}{' '}
      {helper.status === 'running' && <RunningDuration key={helper.startedAt} startedAt={helper.startedAt} />}
    </span>
  )
}
