import type { ModelChoice } from '../../../shared/assistant/index.ts'
import { quillVane, servingModel, useAction, useWorkloadModels } from '../../shell/index.ts'

/** The model that the next message goes to: the one that the author chose last, else the first that can answer. */
export function useModelChoice() {
  const { value: profiles } = useWorkloadModels()
  const chosen = profiles && servingModel(profiles, 'daily_driver')
  const choice = useAction(
    (providerId: string) => quillVane.setWorkloadModelOverride({ profile: 'daily_driver', providerId }),
    'settings.models.saveFailed',
  )
  return {
    model: chosen && modelOf(chosen),
    /** For a message that is sent before the list is there. */
    async whenKnown(): Promise<ModelChoice | undefined> {
      const known = chosen ?? servingModel(await quillVane.listWorkloadModelProfiles(), 'daily_driver')
      return known && modelOf(known)
    },
    /** No model of the author's can answer. */
    isMissing: profiles !== undefined && !chosen,
    recommendedId: profiles?.find(({ profile }) => profile === 'daily_driver')?.recommendedId,
    choose: (providerId: string) => void choice.run(providerId),
    error: choice.error,
  }
}

const modelOf = ({ providerId, modelId }: ModelChoice): ModelChoice => ({ providerId, modelId })
