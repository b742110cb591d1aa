import type { WorkloadModelOption, WorkloadProfileState } from '../../../shared/models/records.ts'
import type { ModelWorkloadProfile } from '../../../shared/models/workload-profiles.ts'
import { type Read, useRead } from '../data/use-read.ts'
import { quillVane } from '../quill-vane.ts'
import { MODEL_CHANGES } from './use-model-providers.ts'

/** Which model does which kind of job. */
export const useWorkloadModels = (): Read<WorkloadProfileState[]> =>
  useRead('workload-models', () => quillVane.listWorkloadModelProfiles(), { refetchOn: MODEL_CHANGES })

/** The model that does a job: where none is chosen or recommended for it, the one that does most, and failing that any. */
export function servingModel(
  profiles: readonly WorkloadProfileState[],
  job: ModelWorkloadProfile,
): WorkloadModelOption | undefined {
  const stateOf = (wanted: ModelWorkloadProfile) => profiles.find(({ profile }) => profile === wanted)
  const options = stateOf(job)?.options ?? []
  const chosen = stateOf(job)?.providerId ?? stateOf('daily_driver')?.providerId
  return options.find(({ providerId }) => providerId === chosen) ?? options[0]
}
