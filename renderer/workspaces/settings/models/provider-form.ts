import { MODEL_PROVIDER_PRESETS } from '../../../../shared/models/presets.ts'
import type { ModelProvider, ModelProviderType, ReasoningEffort } from '../../../../shared/models/records.ts'
import type { CreateModelProviderInput } from '../../../../shared/models/requests.ts'
import type { MessageKey } from '../../../shell/index.ts'

/** What the dialog holds while the author fills it in. */
export interface ProviderForm {
  name: string
  type: ModelProviderType
  baseUrl: string
  /** Empty for the key that is stored: that one is never shown. */
  apiKey: string
  modelName: string
  apiMode: 'chat_completions' | 'responses'
  contextWindowTokens: number | null
  maxTokens: number | null
  reasoningEffort: ReasoningEffort
  supportVisual: boolean
}

export const newProviderForm = (name: string): ProviderForm => ({
  name,
  type: 'openai-compatible',
  baseUrl: MODEL_PROVIDER_PRESETS['openai-compatible'].baseUrl ?? '',
  apiKey: '',
  modelName: MODEL_PROVIDER_PRESETS['openai-compatible'].defaultModel ?? '',
  apiMode: 'chat_completions',
  contextWindowTokens: 256_000,
  maxTokens: 65_536,
  reasoningEffort: 'low',
  supportVisual: false,
})

export const formFromProvider = ({ parameters, ...provider }: ModelProvider): ProviderForm => ({
  name: provider.name,
  type: provider.type,
  baseUrl: provider.baseUrl,
  apiKey: '',
  modelName: provider.defaultModel,
  apiMode: provider.apiMode ?? 'chat_completions',
  contextWindowTokens: parameters.contextWindowTokens ?? null,
  maxTokens: parameters.maxTokens ?? null,
  reasoningEffort: parameters.reasoningEffort ?? 'low',
  supportVisual: provider.supportVisual === true,
})

/** Another type brings its own address and model. What the author has typed stays where the type knows nothing better. */
export function withProviderPreset(form: ProviderForm, type: ModelProviderType): ProviderForm {
  const before = MODEL_PROVIDER_PRESETS[form.type]
  const next = MODEL_PROVIDER_PRESETS[type]
  const unlessPreset = (typed: string, preset: string | undefined) => (typed === preset ? '' : typed)
  return {
    ...form,
    type,
    baseUrl: next.baseUrl ?? unlessPreset(form.baseUrl, before.baseUrl),
    modelName: next.defaultModel ?? unlessPreset(form.modelName, before.defaultModel),
  }
}

export const providerPayload = ({ apiKey, modelName, ...form }: ProviderForm): CreateModelProviderInput => ({
  ...form,
  apiKey: apiKey.trim() || undefined,
  defaultModel: modelName.trim(),
  supportsStreaming: true,
  supportsToolCalling: true,
})

/**
 * What the author has changed of a stored provider: another window may have changed the rest. A key goes with the address that
 * stood beside it, or it would be sent to a server that its author has not seen.
 */
export function providerChanges(form: ProviderForm, opened: ProviderForm): Partial<CreateModelProviderInput> {
  const before = providerPayload(opened)
  const isChanged = ([name, value]: [string, unknown]) =>
    value !== before[name as keyof CreateModelProviderInput] ||
    (name === 'baseUrl' && form.apiKey.trim() !== '')
  return Object.fromEntries(Object.entries(providerPayload(form)).filter(isChanged))
}

/** What the request format decides at this address. */
export function apiModeHint({ baseUrl, apiMode }: ProviderForm): MessageKey | undefined {
  const host = URL.canParse(baseUrl.trim()) ? new URL(baseUrl.trim()).hostname : ''
  if (host === 'opencode.ai') return 'settings.models.apiModeAtOpenCode'
  return host === 'api.openai.com' && apiMode === 'chat_completions'
    ? 'settings.models.apiModeAtOpenAi'
    : undefined
}

/** A stored key belongs to the server that it was entered for; at another one it is forgotten. */
export function keepsStoredKey({ hasApiKey, baseUrl }: ModelProvider, form: ProviderForm): boolean {
  return hasApiKey && originOf(form.baseUrl) === originOf(baseUrl)
}

const originOf = (address: string) => {
  const text = address.trim()
  return URL.canParse(text) ? new URL(text).origin : text
}
