import type { AssistantRunSummary } from '../../../shared/assistant/records.ts'
import { VisuallyHidden } from '../../kit/index.ts'
import { cn, type MessageKey, quillVane, useRead, useTranslation } from '../../shell/index.ts'
import { mostUrgentAttention, RUN_STATE_CHANGES, type RunAttention } from './run-attention.ts'

const COLORS: Record<RunAttention, string> = {
  waiting_user: 'bg-(--color-warning)',
  error: 'bg-(--color-error)',
  network_waiting: 'bg-(--color-icon-secondary)',
  running: 'bg-(--color-accent) motion-safe:animate-pulse',
  completed: 'bg-(--color-success)',
}

/** In words. */
export const attentionKeys: Record<RunAttention, MessageKey> = {
  waiting_user: 'nav.attention.waiting',
  error: 'nav.attention.error',
  network_waiting: 'nav.attention.network',
  running: 'nav.attention.running',
  completed: 'nav.attention.completed',
}

export const useRunSummaries = (): readonly AssistantRunSummary[] =>
  useRead('run-summaries', () => quillVane.listAiAssistantRunSummaries(), { refetchOn: RUN_STATE_CHANGES })
    .value ?? []

/** How the assistant's runs stand, in all conversations. */
export const useRunAttention = (): RunAttention | undefined => mostUrgentAttention(useRunSummaries())

/** On the sign of a button that leads to the assistant; the button's name has to say the same. */
export function AttentionDot({ attention, className }: { attention: RunAttention; className?: string }) {
  return (
    <span
      aria-hidden="true"
      data-ai-assistant-task-badge={attention}
      className={cn('size-1.5 rounded-full forced-colors:bg-[CanvasText]', COLORS[attention], className)}
    />
  )
}

/** Behind the title of a conversation in a list. */
export function SessionAttention({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation()
  const attention = mostUrgentAttention(useRunSummaries().filter((run) => run.sessionId === sessionId))
  if (!attention) return null
  return (
    <>
      <AttentionDot attention={attention} className="shrink-0" />
      <VisuallyHidden>{t(attentionKeys[attention])}</VisuallyHidden>
    </>
  )
}
