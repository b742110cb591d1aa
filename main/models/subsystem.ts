import type { Subsystem } from '../runtime/index.ts'
import { registerProviderHandlers } from './requests.ts'
import { registerAssetGenerationHandlers } from './structured/handlers.ts'
import { restoreLine } from './transport/line.ts'

export const modelsSubsystem: Subsystem = {
  registerProviderHandlers,
  registerAssetGenerationHandlers,
  onResume: restoreLine,
}
