import type { WorkloadProfileState } from '../../../shared/models/records.ts'
import { type Read, useRead } from '../data/use-read.ts'
import { quillVane } from '../quill-vane.ts'
import { MODEL_CHANGES } from './use-model-providers.ts'

/** Which model does which kind of job. */
export const useWorkloadModels = (): Read<WorkloadProfileState[]> =>
  useRead('workload-models', () => quillVane.listWorkloadModelProfiles(), { refetchOn: MODEL_CHANGES })
