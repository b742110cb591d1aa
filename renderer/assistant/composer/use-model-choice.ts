import { useState } from 'react'
import type { AiAssistantSession, ModelChoice } from '../../../shared/assistant/index.ts'
import type { WorkloadProfileState } from '../../../shared/models/records.ts'
import { servingModel, useWorkloadModels } from '../../models/index.ts'
import { quillVane, useAction } from '../../shell/index.ts'
import { findSession, useSessionGroups } from '../sessions/index.ts'

/**
 * The model that the next message goes to. A conversation stays with its own, whatever is added, chosen elsewhere or entered
 * for the same server since. A new one begins with the author's choice.
 */
export function useModelChoice(sessionId: string) {
  const { value: profiles, refresh: readProfiles } = useWorkloadModels()
  const { value: groups, refresh: readGroups } = useSessionGroups()
  const session = groups && findSession(groups, sessionId)
  const options = profiles && optionsOf(profiles)
  /** Until it is stored. */
  const [picked, setPicked] = useState<ModelChoice>()
  const model = picked ?? (profiles && groups && modelOf(profiles, session))
  const choice = useAction(async (providerId: string) => {
    const chosen = options?.find((option) => option.providerId === providerId)
    if (!chosen) return
    setPicked(choiceOf(chosen))
    try {
      if (session) await quillVane.setAiAssistantSessionModel({ sessionId, model: choiceOf(chosen) })
      await quillVane.setWorkloadModelOverride({ profile: 'daily_driver', providerId })
      await Promise.all([readProfiles(), readGroups()])
    } finally {
      setPicked(undefined)
    }
  }, 'settings.models.saveFailed')
  return {
    model,
    /** For a message that is sent before the lists are there. */
    async whenKnown(): Promise<ModelChoice | undefined> {
      if (model) return model
      const [known, stored] = await Promise.all([
        quillVane.listWorkloadModelProfiles(),
        quillVane.listAiAssistantSessionGroups(),
      ])
      return modelOf(known, findSession(stored, sessionId))
    },
    /** No model of the author's can answer. */
    isMissing: options?.length === 0,
    /** Others can, but the one that this conversation was held with is no longer there. */
    isGone: Boolean(options?.length) && groups !== undefined && !model,
    recommendedId: profiles?.find(({ profile }) => profile === 'daily_driver')?.recommendedId,
    choose: (providerId: string) => void choice.run(providerId),
    error: choice.error,
  }
}

function modelOf(
  profiles: readonly WorkloadProfileState[],
  session: AiAssistantSession | undefined,
): ModelChoice | undefined {
  const option = session?.modelProviderId
    ? optionsOf(profiles).find(({ providerId }) => providerId === session.modelProviderId)
    : servingModel(profiles, 'daily_driver')
  // Of a model that its server didn't know, only the server is left.
  return option && { providerId: option.providerId, modelId: session?.modelId ?? option.modelId }
}

/** The same for every job. */
const optionsOf = (profiles: readonly WorkloadProfileState[]) => profiles[0]?.options ?? []

const choiceOf = ({ providerId, modelId }: ModelChoice): ModelChoice => ({ providerId, modelId })
