import { type ChangeSignal, cn, type MessageKey, quillVane, useRead } from '../../shell/index.ts'
import { mostUrgentAttention, type RunAttention } from './run-attention.ts'

const CHANGES: readonly ChangeSignal[] = [(listener) => quillVane.onAiAssistantRunSummariesChanged(listener)]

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

/** How the assistant's runs stand, in all conversations. */
export function useRunAttention(): RunAttention | undefined {
  const { value = [] } = useRead('run-summaries', () => quillVane.listAiAssistantRunSummaries(), {
    refetchOn: CHANGES,
  })
  return mostUrgentAttention(value)
}

/** On the sign of a button that leads to the assistant; the button's name has to say the same. */
export function AttentionDot({ attention }: { attention: RunAttention }) {
  return (
    <span
      aria-hidden="true"
      data-ai-assistant-task-badge={attention}
      className={cn(
        'absolute end-1 top-1 size-1.5 rounded-full forced-colors:bg-[CanvasText]',
        COLORS[attention],
      )}
    />
  )
}
