import type { ModelProviderType } from './records.ts'

interface ModelProviderPreset {
  /** Absent where only the author knows it. */
  baseUrl?: string
  defaultModel?: string
}

/** What is known of a provider before its author has said anything. */
export const MODEL_PROVIDER_PRESETS: Record<ModelProviderType, ModelProviderPreset> = {
  'openai-compatible': { baseUrl: 'https://api.openai.com/v1', defaultModel: 'gpt-4o-mini' },
  deepseek: { baseUrl: 'https://api.deepseek.com/v1', defaultModel: 'deepseek-v4-flash' },
  openrouter: { baseUrl: 'https://openrouter.ai/api/v1' },
  opencode: { baseUrl: 'https://opencode.ai/zen/v1' },
  sub2api: {},
  custom: {},
}
