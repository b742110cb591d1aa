/*
 * Holds the process's one list of backend models, joining the generation-guarded cache to a kept
 * file, the signed-in call and the message to windows. A refresh asks the backend, normalizes the
 * reply, tells the windows if it differs and then writes it. A kept file passes through the same
 * normalization on its way in. Synchronous readers see the list only while there is an access
 * token.
 */
import { readFile } from 'node:fs/promises'
import { createClient } from '@connectrpc/connect'
import { LLMGatewayService } from '../../../proto/index.ts'
import { broadcastToAllWindows } from '../../ipc/index.ts'
import {
  isMissing,
  localDataPaths,
  registerAccountCache,
  warnErrorMetadata,
  writeDurableFile,
} from '../../runtime/index.ts'
import { authService, startGatewayModelSyncLifecycle } from '../../shell/index.ts'
import { createGatewayCatalogCache } from './catalog-cache.ts'
import { type GatewayModelCatalog, normalizeGatewayModelCatalog } from './catalog.ts'

const CATALOG_CALL_MS = 15_000

/** What the backend offers to whoever is signed in. */
const catalog = createGatewayCatalogCache({
  read: readKeptCatalog,
  // A failed write ends in a warning: the fresh list is already in memory by then and goes on
  // being served.
  async write(fresh) {
    await writeDurableFile(localDataPaths().gatewayModelsCachePath, JSON.stringify(fresh)).catch(
      (error: unknown) => warnErrorMetadata('[models] The list of offered models could not be kept', error),
    )
  },
  async fetch() {
    const auth = authService()
    const gateway = createClient(LLMGatewayService, auth.resolveTransports().main)
    return normalizeGatewayModelCatalog(
      await auth.callProtected(() => gateway.listModels({}, { timeoutMs: CATALOG_CALL_MS })),
    )
  },
  onChanged: () => broadcastToAllWindows('modelProvidersChanged'),
})
// Uses reset and not clear, because clear also marks the kept file as read, and the next account
// would never have its own loaded.
registerAccountCache(() => catalog.reset())

async function readKeptCatalog(): Promise<GatewayModelCatalog | null> {
  try {
    const kept = await readFile(localDataPaths().gatewayModelsCachePath, 'utf8')
    // JSON that doesn't parse or has the wrong shape throws here too, and counts as nothing kept.
    // Only a missing file stays without a warning.
    return normalizeGatewayModelCatalog(JSON.parse(kept))
  } catch (error) {
    if (!isMissing(error)) warnErrorMetadata('[models] The kept list of offered models can’t be read', error)
    return null
  }
}

/** Only while somebody is signed in are there any. */
export const getCachedGatewayModelCatalogSync = (): GatewayModelCatalog | null => {
  const known = catalog.get()
  // The cache can still hold a list when the token is already gone, so both are checked.
  return known && authService().getAccessToken() ? known : null
}

export const initGatewayModelCatalogCache = (): Promise<void> => catalog.init()
export const listGatewayModelCatalog = (isForced = false): Promise<GatewayModelCatalog> =>
  catalog.refresh(isForced)
export const clearCachedGatewayModelCatalog = (): void => catalog.clear()

let stopSync: (() => void) | undefined

/** Keeps the list in step with who is signed in. Pages hear of every change from the list itself. */
export function startGatewayModelSyncWiring(): void {
  // Ends the earlier wiring first, so that a second call doesn't leave two of them listening.
  stopSync?.()
  const auth = authService()
  stopSync = startGatewayModelSyncLifecycle({
    getAccessToken: () => auth.getAccessToken(),
    onAuthStateChanged: (listener) => auth.onAuthStateChanged(listener),
    listGatewayModelCatalog,
    clearCachedGatewayModelCatalog,
  })
}
