/*
 * Gathers what the program needs of the models into one `Subsystem`: registering handlers,
 * starting the gateway's catalog and sync, counting and cancelling streams, and restoring the line
 * on resume.
 */
import type { Subsystem } from '../runtime/index.ts'
import { initGatewayModelCatalogCache, startGatewayModelSyncWiring } from './gateway/account-catalog.ts'
import { cancelGenerationStreams, countActiveGenerationStreams } from './generation-streams.ts'
import { registerProviderHandlers } from './requests.ts'
import { registerAssetGenerationHandlers } from './structured/handlers.ts'
import { restoreLine } from './transport/line.ts'

export const modelsSubsystem: Subsystem = {
  registerProviderHandlers,
  registerAssetGenerationHandlers,
  // `void` drops the result, so a caller gets nothing to wait for.
  initGatewayModelCatalogCache: () => void initGatewayModelCatalogCache(),
  startGatewayModelSyncWiring,
  countActiveGenerationStreams,
  cancelGenerationStreams,
  onResume: restoreLine,
}
