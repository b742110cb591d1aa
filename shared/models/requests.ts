import type {
  ModelCapabilities,
  ModelProvider,
  ModelProviderConnectionTestResult,
  ModelProviderType,
  ReasoningEffort,
  WorkloadProfileState,
} from './records.ts'
import type { ModelWorkloadProfile } from './workload-profiles.ts'

/** What an author says of a server of their own. */
export interface CreateModelProviderInput extends Partial<
  Pick<
    ModelCapabilities,
    | 'supportVisual'
    | 'apiMode'
    | 'supportsReasoningSummary'
    | 'supportsReasoningContinuation'
    | 'reasoningSummaryModes'
    | 'chatReasoningReplay'
    | 'chatReasoningReplayScope'
  >
> {
  name: string
  type: ModelProviderType
  baseUrl?: string
  apiKey?: string
  defaultModel: string
  supportsStreaming?: boolean
  supportsToolCalling?: boolean
  maxTokens?: number | null
  reasoningEffort?: ReasoningEffort | null
  contextWindowTokens?: number | null
}

/** An absent field keeps what is stored, null removes it. */
export interface UpdateModelProviderInput extends Partial<CreateModelProviderInput> {
  id: string
  clearApiKey?: boolean
}

/** How a model that the backend offers is to think. */
export interface GatewayReasoningChoice {
  modelId: string
  /** Null takes the choice back. */
  reasoningEffort: ReasoningEffort | null
  /** Absent leaves it as it is, null takes that choice back. */
  thinkingEnabled?: boolean | null
}

export interface ModelRequests {
  modelProviderList: { input: void; result: ModelProvider[] }
  modelProviderCreate: { input: CreateModelProviderInput; result: ModelProvider }
  modelProviderUpdate: { input: UpdateModelProviderInput; result: ModelProvider }
  modelProviderDelete: { input: { id: string }; result: { ok: true } }
  /** A provider as it is stored, or one that the author is still entering. */
  modelProviderTestConnection: {
    input: { id: string; draft?: undefined } | { id?: undefined; draft: CreateModelProviderInput }
    result: ModelProviderConnectionTestResult
  }
  modelProviderSetGatewayReasoningEffort: { input: GatewayReasoningChoice; result: { ok: true } }
  modelProviderWorkloadProfiles: { input: void; result: WorkloadProfileState[] }
  modelProviderSetWorkloadOverride: {
    input: { profile: ModelWorkloadProfile; providerId: string | null }
    result: WorkloadProfileState[]
  }
}
