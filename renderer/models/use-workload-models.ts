import type { WorkloadProfileState } from '../../shared/models/records.ts'
import { quillVane, type Read, useRead } from '../shell/index.ts'
import { MODEL_CHANGES } from './use-model-providers.ts'

/** Which model does which kind of job. */
export const useWorkloadModels = (): Read<WorkloadProfileState[]> =>
  useRead('workload-models', () => quillVane.listWorkloadModelProfiles(), { refetchOn: MODEL_CHANGES })
