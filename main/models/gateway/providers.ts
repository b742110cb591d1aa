import type { ModelProvider } from '../../../shared/models/records.ts'
import type { Connection } from '../../runtime/index.ts'
import { getCachedGatewayModelCatalogSync } from './account-catalog.ts'
import type { GatewayModel } from './catalog.ts'
import { gatewayModelReasoning } from './reasoning-choices.ts'

/** In front of a model's own id. Every other id is that of a row. */
const PREFIX = 'gateway:'

export const gatewayProviderId = (modelId: string): string => PREFIX + modelId

/** Undefined for a server of the author's own. */
export const gatewayModelIdOf = (providerId: string): string | undefined =>
  providerId.startsWith(PREFIX) ? providerId.slice(PREFIX.length) : undefined

/** The models of the backend that can be chosen. */
export const listGatewayProviders = (connection: Connection): ModelProvider[] =>
  (getCachedGatewayModelCatalogSync()?.models ?? [])
    .filter(({ isActive }) => isActive)
    .map((model) => toProvider(connection, model))

/** Also of one that is no longer offered: conversations that use it go on. */
export function gatewayProviderForModel(connection: Connection, modelId: string): ModelProvider | null {
  const model = getCachedGatewayModelCatalogSync()?.models.find(({ id }) => id === modelId)
  return model ? toProvider(connection, model) : null
}

function toProvider(connection: Connection, model: GatewayModel): ModelProvider {
  const { id, displayName, isActive: _, maxContextTokens, ...capabilities } = model
  const { parameters, wasReset } = gatewayModelReasoning(connection, model)
  return {
    ...capabilities,
    id: gatewayProviderId(id),
    source: 'gateway',
    name: displayName,
    type: 'custom',
    baseUrl: '',
    defaultModel: id,
    supportsStreaming: true,
    supportsToolCalling: true,
    parameters,
    reasoningEffortWasReset: wasReset,
    contextWindowTokens: maxContextTokens || null,
    hasApiKey: true,
    createdAt: 0,
    updatedAt: 0,
  }
}
