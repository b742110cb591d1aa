/*
 * Stores the author's model providers and turns them into the credentials with which a model is
 * called. A provider is one row: plain columns, a JSON column for capabilities, parameters and
 * learned sizes, and a reference to a sealed key kept in the settings table. Writes check and
 * normalize the input, settle what happens to the key, and then read the row back through the same
 * mapping that lists use. Models of the backend have no row; they join only when providers are
 * listed or a credential is looked up. A key is tied to the origin it was entered for, a rule
 * applied on writing and checked again on reading.
 */
import { parsedRecord } from '../../../shared/json.ts'
import { MODEL_PROVIDER_PRESETS } from '../../../shared/models/presets.ts'
import {
  MODEL_PROVIDER_TYPES,
  type ModelCapabilities,
  type ModelProvider,
  type ModelProviderType,
} from '../../../shared/models/records.ts'
import type { CreateModelProviderInput, UpdateModelProviderInput } from '../../../shared/models/requests.ts'
import type { LearnedModelSize } from '../../../shared/models/window.ts'
import { MODEL_WORKLOAD_PROFILES } from '../../../shared/models/workload-profiles.ts'
import { AppIpcError } from '../../ipc/index.ts'
import { canonicalizeProviderBaseUrl, tryProviderBaseUrlOrigin } from '../../network/index.ts'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { authService, getAppPreferences, patchAppPreferences } from '../../shell/index.ts'
import { gatewayModelIdOf, gatewayProviderForModel, listGatewayProviders } from '../gateway/providers.ts'
import {
  DEFAULT_CAPABILITIES,
  normalizeModelResponseCapabilities,
  normalizeParameters,
  resolveCapabilityInput,
} from './capabilities.ts'
import {
  deleteApiKey,
  enteredKey,
  hasBoundApiKey,
  type KeyBinding,
  readBoundApiKey,
  storeApiKey,
} from './keys.ts'

/** Everything that a call of a model needs. */
export interface ModelProviderCredential {
  provider: ModelProvider
  /**
   * Null when no key is stored or it can't be opened any more; requireUsableCredential turns that
   * into an error.
   */
  apiKey: string | null
  /**
   * The model to ask, which may differ from the provider's default model.
   */
  modelId: string
}

/**
 * The row as SQLite returns it: flags are 0 or 1, and names follow the columns.
 */
interface ProviderRow {
  id: string
  name: string
  type: string
  base_url: string | null
  /**
   * Names the settings row with the sealed key; the key itself never stands in this table.
   */
  api_key_ref: string | null
  default_model: string | null
  supports_streaming: number
  supports_tool_calling: number
  /**
   * Capabilities and parameters side by side in one object, with learnedSizes added once a size
   * has been learned.
   */
  metadata_json: string | null
  /**
   * The origin that the key was entered for, null when there is no key.
   */
  credential_origin: string | null
  created_at: number
  updated_at: number
}

/** The author's own servers, the one changed last first, then the models of the backend. */
export function listModelProviders(connection: Connection): ModelProvider[] {
  const rows = connection
    .prepare(
      `SELECT * FROM ai_providers WHERE supports_image_generation = 0
       ORDER BY updated_at DESC, created_at DESC`,
    )
    .all() as ProviderRow[]
  // Each row tries to open its key in order to fill hasApiKey, so listing calls the key store once
  // per bound key.
  return [...rows.map((row) => toProvider(connection, row)), ...listGatewayProviders(connection)]
}

/**
 * Everything that can be refused in the other fields is checked before the key is stored, so a bad
 * name or address leaves no sealed key without a provider.
 */
export function createModelProvider(
  connection: Connection,
  input: CreateModelProviderInput,
  env: Env = systemEnv,
): ModelProvider {
  const type = normalizeType(input.type)
  const baseUrl = normalizeBaseUrl(type, input.baseUrl ?? '')
  const name = required(input.name, 'Provider name')
  const defaultModel = required(input.defaultModel, 'Default model')
  const metadata = metadataJson(input, resolveCapabilityInput(input, DEFAULT_CAPABILITIES))
  // A key of blanks counts as none. The key reference and its origin both hang on this flag, so
  // they are set or null together.
  const hasKey = Boolean(input.apiKey?.trim())
  const apiKeyRef = hasKey ? storeApiKey(connection, input.apiKey!, env) : null
  const id = env.uuid()
  const now = env.now()
  connection
    .prepare(
      `INSERT INTO ai_providers (id, name, type, base_url, api_key_ref, default_model, supports_streaming,
         supports_tool_calling, supports_image_generation, image_model, metadata_json, credential_origin,
         created_at, updated_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, 0, NULL, ?, ?, ?, ?)`,
    )
    .run(
      id,
      name,
      type,
      baseUrl,
      apiKeyRef,
      defaultModel,
      input.supportsStreaming === false ? 0 : 1,
      input.supportsToolCalling === false ? 0 : 1,
      metadata,
      hasKey ? tryProviderBaseUrlOrigin(baseUrl) : null,
      now,
      now,
    )
  // Reads the row back, so the caller gets what later reads will give and not an echo of the
  // input.
  return toProvider(connection, getProviderOrThrow(connection, id))
}

/**
 * Absent members keep what is stored. The key needs a decision of its own, because a new address
 * can cost the provider its key even when the input does not mention one.
 */
export function updateModelProvider(
  connection: Connection,
  input: UpdateModelProviderInput,
  env: Env = systemEnv,
): ModelProvider {
  const row = getProviderOrThrow(connection, input.id)
  const stored = toProvider(connection, row)
  const type = normalizeType(input.type ?? row.type)
  // An address that is not given stays as stored, even if the type changes. A blank one is
  // normalized and so takes the usual address of the new type.
  const baseUrl = input.baseUrl === undefined ? (row.base_url ?? '') : normalizeBaseUrl(type, input.baseUrl)
  const name = required(input.name ?? row.name, 'Provider name')
  const defaultModel = required(input.defaultModel ?? row.default_model ?? '', 'Default model')
  const capabilities = resolveCapabilityInput(input, normalizeModelResponseCapabilities(stored))
  // Undefined members must go before the spread, or they would wipe stored parameters. With 4000
  // stored, an undefined maxTokens keeps 4000 and null removes it. The JSON is built anew, so
  // learned sizes are dropped by every update, even a rename.
  const metadata = metadataJson({ ...stored.parameters, ...definedOnly(input) }, capabilities)

  const decision = decideCredentialBinding({
    existingApiKeyRef: row.api_key_ref,
    existingCredentialOrigin: row.credential_origin,
    nextOrigin: tryProviderBaseUrlOrigin(baseUrl),
    apiKeyProvided: Boolean(input.apiKey?.trim()),
    clearApiKey: input.clearApiKey === true,
  })
  // The old sealed key goes when it is replaced too, because storeApiKey writes under a new
  // reference and would leave the old row without an owner.
  if (decision.clearExistingKey) deleteApiKey(connection, row.api_key_ref)
  // Stays the old reference if nothing was decided, and becomes the new one only after the key has
  // been sealed.
  let apiKeyRef = decision.clearExistingKey ? null : row.api_key_ref
  if (decision.storeNewKey) apiKeyRef = storeApiKey(connection, input.apiKey!, env)
  connection
    .prepare(
      `UPDATE ai_providers
       SET name = ?, type = ?, base_url = ?, api_key_ref = ?, default_model = ?, supports_streaming = ?,
           supports_tool_calling = ?, supports_image_generation = 0, image_model = NULL, metadata_json = ?,
           credential_origin = ?, updated_at = ?
       WHERE id = ?`,
    )
    .run(
      name,
      type,
      baseUrl,
      apiKeyRef,
      defaultModel,
      (input.supportsStreaming ?? stored.supportsStreaming) ? 1 : 0,
      (input.supportsToolCalling ?? stored.supportsToolCalling) ? 1 : 0,
      metadata,
      decision.nextCredentialOrigin,
      env.now(),
      row.id,
    )
  // Read back after the write, so hasApiKey reflects the new reference and origin.
  return toProvider(connection, getProviderOrThrow(connection, row.id))
}

/** Jobs that were given to this provider go back to the recommended one. */
export function deleteModelProvider(connection: Connection, id: string, env: Env = systemEnv): { ok: true } {
  // Read before anything is deleted, since only this row knows the reference of the sealed key.
  const row = getProviderOrThrow(connection, id)
  deleteApiKey(connection, row.api_key_ref)
  connection.prepare('DELETE FROM ai_providers WHERE id = ?').run(id)
  const { modelWorkloadOverrides } = getAppPreferences(connection)
  // More than one job may point to this provider; each has to be released, or it would name a
  // provider that no longer exists.
  const orphaned = MODEL_WORKLOAD_PROFILES.filter((profile) => modelWorkloadOverrides[profile] === id)
  if (orphaned.length) {
    const cleared = Object.fromEntries(orphaned.map((profile) => [profile, null]))
    patchAppPreferences(connection, { modelWorkloadOverrides: cleared }, env)
  }
  return { ok: true }
}

/**
 * Two kinds of id arrive here. One that names a gateway model is answered with the session's
 * access token as its key; any other must have a row.
 */
export function getModelProviderCredential(
  connection: Connection,
  { providerId, modelId }: { providerId: string; modelId: string },
): ModelProviderCredential {
  const gatewayModelId = gatewayModelIdOf(providerId)
  if (gatewayModelId !== undefined) {
    const provider = gatewayProviderForModel(connection, gatewayModelId)
    if (!provider) throw new AppIpcError('NOT_FOUND', 'The selected gateway model does not exist.')
    // The model comes from the id itself, so the modelId passed in is ignored on this path.
    return { provider, apiKey: authService().getAccessToken(), modelId: gatewayModelId }
  }
  const row = getProviderRow(connection, providerId)
  if (!row) throw new AppIpcError('NOT_FOUND', 'The selected model provider does not exist.')
  // A blank name is refused here, before a request without a model can be built.
  const model = modelId.trim()
  if (!model) throw new AppIpcError('VALIDATION_FAILED', 'Model name is required.')
  // While the key store is locked this throws KEY_STORE_LOCKED: the provider record merely reports
  // that a key exists, but reading the key can't go on.
  return {
    provider: toProvider(connection, row),
    apiKey: readBoundApiKey(connection, bindingOf(row)),
    modelId: model,
  }
}

/**
 * Kept until the author changes the provider. Only news are written: another conversation may have learned the rest anew, or
 * the author corrected it. A server that is not the author's own has no row, and says so itself.
 */
export function rememberModelSize(
  connection: Connection,
  { providerId, modelId }: { providerId: string; modelId: string },
  news: LearnedModelSize,
): void {
  const row = getProviderRow(connection, providerId)
  if (!row) return
  // The stored JSON is read at the moment of writing and not taken from the caller, so sizes
  // learned in the meantime are kept.
  const metadata = parsedRecord(row.metadata_json)
  const known = metadata.learnedSizes as ModelProvider['learnedSizes']
  // Merges at two depths: entries of other models stay, and so do members of this model's entry
  // that the news do not mention.
  const learnedSizes = { ...known, [modelId]: { ...known?.[modelId], ...news } }
  // Leaves updated_at alone, so learning a size does not move the provider up the list.
  connection
    .prepare('UPDATE ai_providers SET metadata_json = ? WHERE id = ?')
    .run(JSON.stringify({ ...metadata, learnedSizes }), providerId)
}

/** What an author is still entering, as it would be stored; nothing is. */
export function buildDraftProvider(
  input: CreateModelProviderInput,
  env: Env = systemEnv,
): ModelProviderCredential {
  // Applies the same checks as creating does, so what passes here is not refused for its name,
  // address or model when it is saved.
  const type = normalizeType(input.type)
  const parameters = normalizeParameters(input)
  // Throws for a key that no header can hold. The key stays in memory and is not sealed, so a
  // draft works without the key store.
  const apiKey = enteredKey(input.apiKey)
  const provider: ModelProvider = {
    ...resolveCapabilityInput(input, DEFAULT_CAPABILITIES),
    id: 'draft',
    source: 'local',
    name: required(input.name, 'Provider name'),
    type,
    baseUrl: normalizeBaseUrl(type, input.baseUrl ?? ''),
    defaultModel: required(input.defaultModel, 'Default model'),
    supportsStreaming: input.supportsStreaming !== false,
    supportsToolCalling: input.supportsToolCalling !== false,
    parameters,
    contextWindowTokens: parameters.contextWindowTokens ?? null,
    hasApiKey: apiKey !== null,
    createdAt: env.now(),
    updatedAt: env.now(),
  }
  return { provider, apiKey, modelId: provider.defaultModel }
}

/** The stored provider with the model that it is asked for by default. */
export function getDefaultCredential(connection: Connection, id: string): ModelProviderCredential {
  // Needs a row, so the id of a backend model ends in NOT_FOUND here, although
  // getModelProviderCredential would accept it.
  const { default_model: modelId } = getProviderOrThrow(connection, id)
  // A missing default model becomes a blank name, which the lookup refuses with VALIDATION_FAILED.
  return getModelProviderCredential(connection, { providerId: id, modelId: modelId ?? '' })
}

/** For whoever can't go on without a model. */
export function requireUsableCredential(
  credential: ModelProviderCredential | null,
): ModelProviderCredential & { apiKey: string } {
  // Two separate codes, so that choosing a model can be told from entering a key.
  if (!credential) throw new AppIpcError('MODEL_REQUIRED', 'No model is chosen for this.')
  const { apiKey } = credential
  if (!apiKey) throw new AppIpcError('API_KEY_REQUIRED', 'The chosen model provider has no API key.')
  // A copy whose type promises a key, which spares later callers the check for null.
  return { ...credential, apiKey }
}

interface CredentialBinding {
  existingApiKeyRef: string | null
  existingCredentialOrigin: string | null
  /**
   * Origin of the address about to be stored, null if none can be derived from it.
   */
  nextOrigin: string | null
  apiKeyProvided: boolean
  clearApiKey: boolean
}

/** A key goes as soon as the address leads to another server than the one it was entered for. */
export function decideCredentialBinding(binding: CredentialBinding) {
  const { existingApiKeyRef, existingCredentialOrigin, nextOrigin, apiKeyProvided, clearApiKey } = binding
  // The order of the cases matters: clearing comes first and wins even when a new key is given.
  if (clearApiKey) return { clearExistingKey: true, storeNewKey: false, nextCredentialOrigin: null }
  // A new key is bound to the new address, whatever the old one was bound to.
  if (apiKeyProvided) return { clearExistingKey: true, storeNewKey: true, nextCredentialOrigin: nextOrigin }
  // Null is tested on its own, because two unknown origins would compare as equal and keep a key
  // that is bound to no server.
  const isUnbound = existingCredentialOrigin === null || existingCredentialOrigin !== nextOrigin
  if (existingApiKeyRef && isUnbound)
    return { clearExistingKey: true, storeNewKey: false, nextCredentialOrigin: null }
  // Nothing about the key changes, so its reference and origin are written back as they were.
  return { clearExistingKey: false, storeNewKey: false, nextCredentialOrigin: existingCredentialOrigin }
}

function getProviderRow(connection: Connection, id: string): ProviderRow | undefined {
  return connection.prepare('SELECT * FROM ai_providers WHERE id = ?').get(id) as ProviderRow | undefined
}

/**
 * For operations on a stored provider, where a missing row is an error; rememberModelSize uses the
 * plain lookup because it may skip one.
 */
function getProviderOrThrow(connection: Connection, id: string): ProviderRow {
  const row = getProviderRow(connection, id)
  if (!row) throw new AppIpcError('NOT_FOUND', 'Model provider does not exist.')
  return row
}

/**
 * Derives the origin from the stored address at each read. If address and key origin ever disagree
 * in a row, the key is treated as absent.
 */
const bindingOf = (row: ProviderRow): KeyBinding => ({
  apiKeyRef: row.api_key_ref,
  credentialOrigin: row.credential_origin,
  baseUrlOrigin: tryProviderBaseUrlOrigin(row.base_url ?? ''),
})

/**
 * The one mapping from a row to what callers see. Metadata is normalized on reading as well, so a
 * record with missing or unknown members still gives a complete provider.
 */
function toProvider(connection: Connection, row: ProviderRow): ModelProvider {
  const metadata = parsedRecord(row.metadata_json)
  const parameters = normalizeParameters(metadata)
  return {
    ...normalizeModelResponseCapabilities(metadata),
    id: row.id,
    source: 'local',
    name: row.name,
    type: normalizeType(row.type),
    baseUrl: row.base_url ?? '',
    defaultModel: row.default_model ?? '',
    supportsStreaming: row.supports_streaming === 1,
    supportsToolCalling: row.supports_tool_calling === 1,
    parameters,
    contextWindowTokens: parameters.contextWindowTokens ?? null,
    learnedSizes: (metadata.learnedSizes ?? {}) as ModelProvider['learnedSizes'],
    hasApiKey: hasBoundApiKey(connection, bindingOf(row)),
    createdAt: row.created_at,
    updatedAt: row.updated_at,
  }
}

/**
 * Callers may pass a whole input, API key included: normalizeParameters picks only the three
 * parameters it knows, so nothing else of it gets into the JSON.
 */
const metadataJson = (
  parameters: Parameters<typeof normalizeParameters>[0],
  capabilities: ModelCapabilities,
): string => JSON.stringify({ ...capabilities, ...normalizeParameters(parameters) })

/**
 * A type that is not known, perhaps from a stored row, is treated as custom instead of failing the
 * read.
 */
const normalizeType = (type: string): ModelProviderType =>
  MODEL_PROVIDER_TYPES.find((known) => known === type) ?? 'custom'

/** The address to store: the author's in its one form, else where the type is usually found. */
export function normalizeBaseUrl(type: ModelProviderType, value: string): string {
  // Providers show the address of a single request just as often.
  const address = value.trim().replace(/\/((chat\/)?completions|responses|models)\/*$/, '')
  if (address) return canonicalizeProviderBaseUrl(address).baseUrl
  // Reached only for a blank address. A type whose preset has no address, such as custom, must
  // have one entered.
  const { baseUrl } = MODEL_PROVIDER_PRESETS[type]
  if (!baseUrl) throw new AppIpcError('VALIDATION_FAILED', 'Base URL is required.')
  return baseUrl
}

/**
 * Returns the trimmed text, so stored names carry no outer blanks; the label only shapes the
 * message.
 */
function required(value: string, label: string): string {
  const text = value.trim()
  if (!text) throw new AppIpcError('VALIDATION_FAILED', `${label} is required.`)
  return text
}

/**
 * Null is kept on purpose, as it is how an update says that a parameter shall be cleared.
 */
const definedOnly = <T extends object>(input: T): Partial<T> =>
  Object.fromEntries(Object.entries(input).filter(([, value]) => value !== undefined)) as Partial<T>
