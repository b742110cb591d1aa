import type { AssistantApiMode } from '../assistant/records.ts'
import type { RunErrorCode } from '../assistant/run-errors.ts'
import type { LearnedModelSize } from './window.ts'
import type { ModelWorkloadProfile } from './workload-profiles.ts'

/** Where an author can have an account of their own; `presets.ts` says what each starts from. */
export const MODEL_PROVIDER_TYPES = [
  'openai-compatible',
  'deepseek',
  'openrouter',
  'opencode',
  'sub2api',
  'custom',
] as const
export type ModelProviderType = (typeof MODEL_PROVIDER_TYPES)[number]

/** From least to most. */
export const MODEL_PROVIDER_REASONING_EFFORTS = [
  'none',
  'minimal',
  'low',
  'medium',
  'high',
  'xhigh',
  'max',
] as const
export type ReasoningEffort = (typeof MODEL_PROVIDER_REASONING_EFFORTS)[number]

/** How reasoning of earlier answers goes back to the model with Chat Completions. */
export const CHAT_REASONING_REPLAYS = [
  'all_assistant_required',
  'tool_call_required',
  'none',
  'forbidden',
] as const
export const CHAT_REASONING_REPLAY_SCOPES = ['tool_call_turn', 'all_history'] as const

export interface ThinkingCapability {
  enabledMode: 'enabled' | 'adaptive'
  defaultEnabled: boolean
  disabledEfforts: ReasoningEffort[]
}

export interface ModelCapabilities {
  apiMode: AssistantApiMode
  supportVisual: boolean
  supportsReasoningSummary: boolean
  supportsReasoningContinuation: boolean
  reasoningSummaryModes: string[]
  supportsReasoningEffort: boolean
  reasoningEfforts: ReasoningEffort[]
  thinking?: ThinkingCapability
  defaultReasoningEffort?: ReasoningEffort
  chatReasoningReplay: (typeof CHAT_REASONING_REPLAYS)[number]
  chatReasoningReplayScope: (typeof CHAT_REASONING_REPLAY_SCOPES)[number]
}

export interface ModelProviderParameters {
  maxTokens?: number
  reasoningEffort?: ReasoningEffort
  contextWindowTokens?: number
  thinkingEnabled?: boolean
}

/** A server of the author's own, or one model of the gateway. */
export interface ModelProvider extends Partial<ModelCapabilities> {
  id: string
  source: 'local' | 'gateway'
  name: string
  type: ModelProviderType
  baseUrl: string
  defaultModel: string
  supportsStreaming: boolean
  supportsToolCalling: boolean
  parameters: ModelProviderParameters
  reasoningEffortWasReset?: boolean
  /** As it was entered; `contextWindowOf` says what holds. */
  contextWindowTokens: number | null
  /** By model, until the author changes the provider. */
  learnedSizes?: Readonly<Record<string, LearnedModelSize>>
  hasApiKey: boolean
  createdAt: number
  updatedAt: number
}

/** What a short question to a provider has shown. Failing is an answer, too. */
export interface ModelProviderConnectionTestResult {
  ok: boolean
  /** Absent when no server has answered. */
  statusCode?: number
  /** Why it failed; pages choose their text by it. */
  reason?: ConnectionFailure
  /** The same in words, for whatever has no text of its own. */
  message: string
  testedAt: number
}

/** Those in capitals mean that nothing was sent. */
export type ConnectionFailure =
  | RunErrorCode
  /** It answers a plain question, but none that comes with the assistant's tools. */
  | 'tools_refused'
  | 'API_KEY_REQUIRED'
  | 'KEY_UNFIT'
  | 'KEY_STORE_LOCKED'
  | 'ADDRESS_REFUSED'
  | 'INCOMPLETE'

export interface WorkloadModelOption {
  providerId: string
  modelId: string
  providerName: string
  modelName: string
  source: 'local' | 'gateway'
  isActive: boolean
}

export interface WorkloadProfileState {
  profile: ModelWorkloadProfile
  source: 'override' | 'recommendation' | 'none'
  providerId: string | null
  modelId: string | null
  providerName: string | null
  modelName: string | null
  /** What the backend would take for this job. */
  recommendedId: string | null
  /** Who does this job now, also where nobody has chosen or recommended anything. */
  servingId: string | null
  options: WorkloadModelOption[]
}
