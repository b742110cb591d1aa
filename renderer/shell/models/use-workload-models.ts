import type { WorkloadModelOption, WorkloadProfileState } from '../../../shared/models/records.ts'
import type { ModelWorkloadProfile } from '../../../shared/models/workload-profiles.ts'
import { type Read, useRead } from '../data/use-read.ts'
import { quillVane } from '../quill-vane.ts'
import { MODEL_CHANGES } from './use-model-providers.ts'

/** Which model does which kind of job. */
export const useWorkloadModels = (): Read<WorkloadProfileState[]> =>
  useRead('workload-models', () => quillVane.listWorkloadModelProfiles(), { refetchOn: MODEL_CHANGES })

/** The model that does a job now. */
export function servingModel(
  profiles: readonly WorkloadProfileState[],
  job: ModelWorkloadProfile,
): WorkloadModelOption | undefined {
  const state = profiles.find(({ profile }) => profile === job)
  return state?.options.find(({ providerId }) => providerId === state.servingId)
}
