import type { AssistantRunSummary } from '../../../shared/assistant/records.ts'

/** What an author should know of runs that they don't see, the most urgent first. */
const ATTENTION = ['waiting_user', 'error', 'network_waiting', 'running', 'completed'] as const
export type RunAttention = (typeof ATTENTION)[number]

export function attentionForRun({
  status,
  networkWaiting,
  unseen,
}: Pick<AssistantRunSummary, 'status' | 'networkWaiting' | 'unseen'>): RunAttention | undefined {
  if (status === 'waiting_user') return status
  if (status === 'running') return networkWaiting ? 'network_waiting' : status
  // Nobody needs to hear of what they have stopped themselves.
  if (!unseen || status === 'cancelled') return undefined
  return status === 'completed' ? status : 'error'
}

/** The most urgent of all conversations. */
export const mostUrgentAttention = (summaries: readonly AssistantRunSummary[]): RunAttention | undefined => {
  const present = new Set(summaries.map(attentionForRun))
  return ATTENTION.find((attention) => present.has(attention))
}
