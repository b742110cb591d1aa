import type { AssistantRunSummary } from '../../../shared/assistant/records.ts'
import { type ChangeSignal, quillVane } from '../../shell/index.ts'

/** Told whenever a run, or a helper, stands otherwise than before. */
export const RUN_STATE_CHANGES: readonly ChangeSignal[] = [
  (listener) => quillVane.onAiAssistantRunSummariesChanged(listener),
]

/** What an author should know of runs that they don't see, the most urgent first. */
const ATTENTION = ['waiting_user', 'error', 'network_waiting', 'running', 'completed'] as const
export type RunAttention = (typeof ATTENTION)[number]

export function attentionForRun({
  status,
  networkWaiting,
  unseen,
  helpers,
}: Pick<AssistantRunSummary, 'status' | 'networkWaiting' | 'unseen' | 'helpers'>): RunAttention | undefined {
  if (status === 'waiting_user') return status
  if (status === 'running') return networkWaiting ? 'network_waiting' : status
  // One that has asked something gets its answer with the author's next message.
  if (helpers) return helpers === 'asking' ? 'waiting_user' : 'running'
  // Nobody needs to hear of what they have stopped themselves.
  if (!unseen || status === 'cancelled') return undefined
  return status === 'completed' ? status : 'error'
}

/** The most urgent of all conversations. */
export const mostUrgentAttention = (summaries: readonly AssistantRunSummary[]): RunAttention | undefined => {
  const present = new Set(summaries.map(attentionForRun))
  return ATTENTION.find((attention) => present.has(attention))
}
