/*
 * Finds the profile of a job, then the option whose providerId equals its servingId, giving
 * undefined when either of them cannot be found.
 */
import type { WorkloadModelOption, WorkloadProfileState } from '../../shared/models/records.ts'
import type { ModelWorkloadProfile } from '../../shared/models/workload-profiles.ts'

/** The model that does a job now. */
export function servingModel(
  profiles: readonly WorkloadProfileState[],
  job: ModelWorkloadProfile,
): WorkloadModelOption | undefined {
  const state = profiles.find(({ profile }) => profile === job)
  return state?.options.find(({ providerId }) => providerId === state.servingId)
}
