import type { Subsystem } from '../runtime/index.ts'
import { initGatewayModelCatalogCache, startGatewayModelSyncWiring } from './gateway/account-catalog.ts'
import { registerProviderHandlers } from './requests.ts'
import { registerAssetGenerationHandlers } from './structured/handlers.ts'
import { restoreLine } from './transport/line.ts'

export const modelsSubsystem: Subsystem = {
  registerProviderHandlers,
  registerAssetGenerationHandlers,
  initGatewayModelCatalogCache: () => void initGatewayModelCatalogCache(),
  startGatewayModelSyncWiring,
  onResume: restoreLine,
}
