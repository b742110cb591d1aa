/** The kinds of job that each have a model of their own, in the order in which they are always listed. */
export const MODEL_WORKLOAD_PROFILES = ['daily_driver', 'easy', 'complex'] as const
export type ModelWorkloadProfile = (typeof MODEL_WORKLOAD_PROFILES)[number]

export function isModelWorkloadProfile(id: string): id is ModelWorkloadProfile {
  return (MODEL_WORKLOAD_PROFILES as readonly string[]).includes(id)
}
