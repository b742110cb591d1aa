import type { ModelChoice } from '../../../shared/assistant/index.ts'
import type {
  ModelProvider,
  WorkloadModelOption,
  WorkloadProfileState,
} from '../../../shared/models/records.ts'
import {
  isModelWorkloadProfile,
  MODEL_WORKLOAD_PROFILES,
  type ModelWorkloadProfile,
} from '../../../shared/models/workload-profiles.ts'
import { AppIpcError } from '../../ipc/index.ts'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { getAppPreferences, patchAppPreferences } from '../../shell/index.ts'
import { getCachedGatewayModelCatalogSync } from '../gateway/account-catalog.ts'
import type { GatewayModelCatalog } from '../gateway/catalog.ts'
import { gatewayModelIdOf, gatewayProviderId } from '../gateway/providers.ts'
import { getModelProviderCredential, listModelProviders, type ModelProviderCredential } from './repository.ts'

export type WorkloadModelSelection =
  | { source: 'explicit' | 'override' | 'recommendation'; providerId: string; modelId: string }
  | { source: 'none'; providerId: null; modelId: null }

interface SelectionInput {
  profile: ModelWorkloadProfile
  explicit?: ModelChoice | null
  overrides: Readonly<Record<string, string>>
  catalog: GatewayModelCatalog | null
  providers: readonly ModelProvider[]
}

/**
 * What the author has chosen for this job, else what the backend recommends to whoever has no server of their own. A choice
 * that no longer holds is passed over and stays stored: its provider may get a key again.
 */
export function resolveWorkloadModelSelection(input: SelectionInput): WorkloadModelSelection {
  const { profile, explicit, overrides, catalog, providers } = input
  if (explicit) return { ...explicit, source: 'explicit' }
  const chosen = providers.find(({ id }) => id === overrides[profile])
  if (chosen && isUsable(chosen))
    return { source: 'override', providerId: chosen.id, modelId: chosen.defaultModel }
  const recommended = providers.some(isOwn) ? null : recommendationFor(profile, catalog)
  if (recommended) return { source: 'recommendation', ...recommended }
  return { source: 'none', providerId: null, modelId: null }
}

export function recommendationFor(
  profile: ModelWorkloadProfile,
  catalog: GatewayModelCatalog | null,
): ModelChoice | null {
  const modelId = catalog?.workloadDefaults.find((other) => other.profile === profile)?.modelId
  const isOffered = catalog?.models.some(({ id, isActive }) => id === modelId && isActive)
  return modelId && isOffered ? { providerId: gatewayProviderId(modelId), modelId } : null
}

/** The model that does a kind of job, or null when none does. */
export function resolveWorkloadCredential(
  connection: Connection,
  profile: ModelWorkloadProfile,
  explicit?: ModelChoice | null,
): ModelProviderCredential | null {
  const model = explicit ?? servingModel(connection, profile)
  return model && getModelProviderCredential(connection, model)
}

/**
 * Without a model of its own, a job is done by the one that does most. Until the author has chosen that one, it is the one
 * that was added first: nothing goes to another server because somebody has tried it, or has changed its name.
 */
function servingModel(connection: Connection, profile: ModelWorkloadProfile): ModelChoice | null {
  for (const wanted of [profile, 'daily_driver'] as const) {
    const selection = selectionFor(connection, wanted)
    if (selection.source !== 'none') return selection
  }
  const usable = listModelProviders(connection).filter(isUsable)
  const first = usable.filter(isOwn).toSorted((one, other) => one.createdAt - other.createdAt)[0] ?? usable[0]
  return first ? { providerId: first.id, modelId: first.defaultModel } : null
}

/**
 * The model that names a conversation, sums it up or reads what was written in it: the one chosen for such jobs, else that
 * of the conversation, perhaps chosen for privacy. What is said to the backend anyway may also go to the model that it
 * recommends for them. Without a conversation the model that does most stands for it.
 */
export function resolveAsideModel(
  connection: Connection,
  conversation: ModelChoice | null,
  profile: ModelWorkloadProfile = 'easy',
): ModelChoice | null {
  const own = conversation ?? servingModel(connection, 'daily_driver')
  if (!own) return null
  const chosen = selectionFor(connection, profile)
  if (chosen.source === 'override') return chosen
  const isWithBackend = gatewayModelIdOf(own.providerId) !== undefined
  const recommended = isWithBackend ? recommendationFor(profile, getCachedGatewayModelCatalogSync()) : null
  return recommended ?? own
}

export function resolveAsideCredential(
  connection: Connection,
  conversation: ModelChoice | null,
): ModelProviderCredential | null {
  const model = resolveAsideModel(connection, conversation)
  return model && getModelProviderCredential(connection, model)
}

export function listWorkloadProfileStates(connection: Connection): WorkloadProfileState[] {
  const options = listModelProviders(connection).filter(isUsable).map(optionOf)
  const catalog = getCachedGatewayModelCatalogSync()
  return MODEL_WORKLOAD_PROFILES.map((profile) => {
    const { source, providerId, modelId } = selectionFor(connection, profile)
    const option = options.find((other) => other.providerId === providerId && other.modelId === modelId)
    return {
      profile,
      source: source === 'explicit' ? 'none' : source,
      providerId,
      modelId,
      providerName: option?.providerName ?? null,
      modelName: option?.modelName ?? null,
      recommendedId: recommendationFor(profile, catalog)?.providerId ?? null,
      servingId: servingModel(connection, profile)?.providerId ?? null,
      options,
    }
  })
}

/** An empty id gives the job back to the recommended model. */
export function setWorkloadModelOverride(
  connection: Connection,
  { profile, providerId }: { profile: string; providerId: string | null },
  env: Env = systemEnv,
): WorkloadProfileState[] {
  if (!isModelWorkloadProfile(profile))
    throw new AppIpcError('VALIDATION_FAILED', 'Unknown workload profile.')
  const id = providerId?.trim() || null
  if (id && !listModelProviders(connection).some((provider) => provider.id === id && isUsable(provider)))
    throw new AppIpcError(
      'VALIDATION_FAILED',
      gatewayModelIdOf(id) === undefined
        ? 'The selected model provider is unavailable.'
        : 'The selected gateway model is unavailable for this account.',
    )
  patchAppPreferences(connection, { modelWorkloadOverrides: { [profile]: id } }, env)
  return listWorkloadProfileStates(connection)
}

const selectionFor = (connection: Connection, profile: ModelWorkloadProfile) =>
  resolveWorkloadModelSelection({
    profile,
    overrides: getAppPreferences(connection).modelWorkloadOverrides,
    catalog: getCachedGatewayModelCatalogSync(),
    providers: listModelProviders(connection),
  })

const isUsable = (provider: ModelProvider) => provider.hasApiKey && provider.defaultModel.trim() !== ''

const isOwn = (provider: ModelProvider) => provider.source === 'local' && isUsable(provider)

const optionOf = (provider: ModelProvider): WorkloadModelOption => ({
  providerId: provider.id,
  modelId: provider.defaultModel,
  providerName: provider.name,
  modelName: provider.source === 'gateway' ? provider.name : provider.defaultModel,
  source: provider.source,
  isActive: true,
})
