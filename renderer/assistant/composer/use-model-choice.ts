import type { ModelChoice } from '../../../shared/assistant/index.ts'
import type { WorkloadModelOption } from '../../../shared/models/records.ts'
import { type ChangeSignal, quillVane, useAction, useRead } from '../../shell/index.ts'

const CHANGES: readonly ChangeSignal[] = [(listener) => quillVane.onModelProvidersChanged(listener)]

/** The model that the next message goes to: the one that the author chose last, else the first that can answer. */
export function useModelChoice() {
  const { value: profiles } = useRead('workload-models', () => quillVane.listWorkloadModelProfiles(), {
    refetchOn: CHANGES,
  })
  const daily = profiles?.find(({ profile }) => profile === 'daily_driver')
  const options: readonly WorkloadModelOption[] = daily?.options ?? []
  const chosen = options.find(({ providerId }) => providerId === daily?.providerId) ?? options[0]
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
    isMissing: profiles !== undefined && options.length === 0,
    options,
    choose: (providerId: string) => void choice.run(providerId),
    error: choice.error,
  }
}
