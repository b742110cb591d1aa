/*
 * Turns the activity that `deriveAssistantActivity` has found into one translated line. Two kinds
 * get a more exact text when their numbers are known: a retry its attempt, and the wait for
 * subagents their count.
 */
import type { RetryWait } from '../../../../shared/assistant/turn/index.ts'
import { type MessageKey, useTranslation } from '../../../shell/index.ts'
import { toolLabelKey } from '../../cards/index.ts'
import type { ActivityKind, AssistantActivity } from './activity.ts'

/**
 * A full record: a new kind of activity without a text does not compile.
 */
const TEXTS: Record<ActivityKind, MessageKey> = {
  ask: 'ai.assistant.activity.waitingAnswer',
  approval: 'ai.assistant.activity.waitingApproval',
  network: 'ai.assistant.work.network',
  retry: 'ai.assistant.activity.retrying',
  thinking: 'ai.assistant.activity.thinking',
  generating: 'ai.assistant.activity.generating',
  tool_input: 'ai.assistant.activity.preparingTool',
  tool_waiting: 'ai.assistant.activity.queuedTool',
  tool: 'ai.assistant.activity.callingTool',
  subagents: 'ai.assistant.activity.waitingSubagents',
  processing: 'ai.assistant.activity.processing',
  compacting: 'ai.assistant.compact.inProgress',
}

interface AssistantActivityLabelProps {
  activity: AssistantActivity
  retryWait?: RetryWait | null
  /** Subagents at work. */
  runningCount?: number
}

/** Says what the assistant does now, also to who can't see it. */
export function AssistantActivityLabel({
  activity: { kind, toolName },
  retryWait,
  runningCount = 0,
}: AssistantActivityLabelProps) {
  const { t } = useTranslation()
  const tool = toolName ? t(toolLabelKey(toolName)) : ''
  // A retry without `retryWait` and a wait with a count of 0 fall back to the general text. `tool`
  // is passed for every kind and is empty where no tool is named.
  const text =
    kind === 'retry' && retryWait
      ? t('ai.assistant.retryingNow', { attempt: retryWait.attempt, max: retryWait.maxAttempts })
      : kind === 'subagents' && runningCount > 0
        ? t('ai.assistant.activity.waitingChildren', { count: runningCount })
        : t(TEXTS[kind], { tool })
  // `aria-atomic` has the whole line read out again, not just the word that changed.
  return (
    <span aria-live="polite" aria-atomic="true">
      {text}
    </span>
  )
}
