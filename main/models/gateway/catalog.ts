import { isRecord } from '../../../shared/json.ts'
import type { ModelCapabilities } from '../../../shared/models/records.ts'
import {
  isModelWorkloadProfile,
  MODEL_WORKLOAD_PROFILES,
  type ModelWorkloadProfile,
} from '../../../shared/models/workload-profiles.ts'
import { normalizeModelResponseCapabilities } from '../providers/capabilities.ts'

/** A model that the backend offers. */
export interface GatewayModel extends ModelCapabilities {
  id: string
  displayName: string
  /** Any other is no longer offered, but still answers where it is in use. */
  isActive: boolean
  /** 0 when nobody knows. */
  maxContextTokens: number
}

export interface WorkloadDefault {
  profile: ModelWorkloadProfile
  modelId: string
}

/** The models of the backend, and one for each kind of job. */
export interface GatewayModelCatalog {
  models: GatewayModel[]
  workloadDefaults: WorkloadDefault[]
}

/** Refuses a catalogue as a whole, so that one that was good stays in use. A single field never fails. */
export function normalizeGatewayModelCatalog(raw: unknown): GatewayModelCatalog {
  if (!isRecord(raw)) throw new Error('Gateway model catalog must be an object.')
  if (!Array.isArray(raw.models)) throw new Error('Gateway model catalog models are invalid.')
  return {
    models: raw.models.map(normalizeGatewayModel).filter((model) => model !== null),
    workloadDefaults: normalizeWorkloadDefaults(raw.workloadDefaults ?? raw.workload_defaults),
  }
}

/** Null for what can't hold a conversation. */
export function normalizeGatewayModel(raw: unknown): GatewayModel | null {
  if (!isRecord(raw)) return null
  const { kind = 'chat' } = raw
  const id = textOf(raw.id).trim()
  if (!id || kind === 'image') return null
  const maxContextTokens = raw.maxContextTokens ?? raw.max_context_tokens
  return {
    ...normalizeModelResponseCapabilities(raw),
    id,
    displayName: textOf(raw.displayName ?? raw.display_name) || id,
    isActive: (raw.isActive ?? raw.is_active ?? true) === true,
    maxContextTokens: typeof maxContextTokens === 'number' ? maxContextTokens : 0,
  }
}

export function normalizeWorkloadDefaults(raw: unknown): WorkloadDefault[] {
  const invalid = () => new Error('Gateway model catalog workload defaults are invalid.')
  if (!Array.isArray(raw)) throw invalid()
  const defaults = new Map<string, string>()
  for (const entry of raw.filter(isRecord)) {
    const profile = textOf(entry.profile)
    const modelId = textOf(entry.modelId ?? entry.model_id).trim()
    if (!isModelWorkloadProfile(profile) || !modelId || defaults.has(profile)) throw invalid()
    defaults.set(profile, modelId)
  }
  return MODEL_WORKLOAD_PROFILES.map((profile) => {
    const modelId = defaults.get(profile)
    if (!modelId) throw new Error('Gateway model catalog must contain all workload defaults.')
    return { profile, modelId }
  })
}

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')
