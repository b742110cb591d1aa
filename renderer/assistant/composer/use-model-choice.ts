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
  const model: ModelChoice | undefined = chosen && {
    providerId: chosen.providerId,
    modelId: chosen.modelId,
  }
  return {
    model,
    /** No model of the author's can answer. */
    isMissing: profiles !== undefined && !chosen,
    recommendedId: profiles?.find(({ profile }) => profile === 'daily_driver')?.recommendedId,
    choose: (providerId: string) => void choice.run(providerId),
    error: choice.error,
  }
}
