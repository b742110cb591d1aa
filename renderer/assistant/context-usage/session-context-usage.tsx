/*
 * Gathers what the usage indicator needs from the provider list, the stored session and the turns
 * of the run registry, and turns it into plain props. The registry gives the used tokens, the
 * provider the window, and the session tells whether the count belongs to the chosen model.
 */
import type { ModelChoice } from '../../../shared/assistant/index.ts'
import { contextWindowOf } from '../../../shared/models/window.ts'
import { type ChangeSignal, quillVane, useAppPreferencesStore, useRead } from '../../shell/index.ts'
import { useAgentRunSelector } from '../runs/index.ts'
import { findSession, useSessionGroups } from '../sessions/index.ts'
import { ContextUsageIndicator } from './context-usage-indicator.tsx'

const CHANGES: readonly ChangeSignal[] = [(listener) => quillVane.onModelProvidersChanged(listener)]

interface SessionContextUsageProps {
  sessionId: string
  /** To which the next message goes. */
  model: ModelChoice | undefined
}

/** How full a conversation is for the model that it goes on with, where the author wants to see it. */
export function SessionContextUsage(props: SessionContextUsageProps) {
  const isWanted = useAppPreferencesStore(({ preferences }) => preferences.showContextUsage)
  // The reads sit in a component of their own, so none of them starts while the author has the
  // display switched off.
  return isWanted && <Usage {...props} />
}

function Usage({ sessionId, model }: SessionContextUsageProps) {
  const { value: providers } = useRead('model-providers', () => quillVane.listModelProviders(), {
    refetchOn: CHANGES,
  })
  const { value: groups } = useSessionGroups()
  const session = groups && findSession(groups, sessionId)
  const isAnswering = useAgentRunSelector(sessionId, ({ isLoading }) => isLoading)
  // Takes the latest turn that has counts; a newer one without any leaves the earlier numbers
  // standing.
  const usage = useAgentRunSelector(
    sessionId,
    ({ turns }) => [...turns.values()].findLast(({ lastUsage }) => lastUsage)?.lastUsage,
  )
  const hasAnswers = useAgentRunSelector(sessionId, ({ turns }) =>
    [...turns.values()].some(({ end }) => end?.status === 'completed'),
  )
  // A request's input and output together are the length so far: 8,000 + 5 = 8,005. Without
  // counts, a completed answer means the length is unknown (null); with no completed answer it is
  // 0.
  const usedTokens = usage
    ? (usage.requestInputTokens ?? 0) + (usage.requestOutputTokens ?? 0)
    : hasAnswers
      ? null
      : 0
  const provider = providers?.find(({ id }) => id === model?.providerId)
  // Null while the provider or model is unknown, and passed on as 0. Only a known window that
  // differs from the provider's own setting counts as learned.
  const window = provider && model ? contextWindowOf(provider, model.modelId) : null
  return (
    <ContextUsageIndicator
      usedTokens={usedTokens}
      maxTokens={window ?? 0}
      measured={session?.modelProviderId === model?.providerId && session?.modelId === model?.modelId}
      pending={session?.contextUsagePending ?? false}
      cumulativeRunTokens={isAnswering && usage ? usage.inputTokens + usage.outputTokens : null}
      isLearned={window !== null && window !== provider?.contextWindowTokens}
    />
  )
}
