/*
 * Gives a provider type its label: a fixed proper name where NAMES has one, otherwise a translated
 * text that sets 'custom' apart from the remaining types.
 */
import type { ModelProviderType } from '../../../../shared/models/records.ts'
import type { Translate } from '../../../shell/index.ts'

/** Proper names are the same in every language. */
const NAMES: Partial<Record<ModelProviderType, string>> = {
  deepseek: 'DeepSeek',
  openrouter: 'OpenRouter',
  opencode: 'OpenCode',
  sub2api: 'Sub2API',
}

export const providerTypeLabel = (type: ModelProviderType, t: Translate): string =>
  NAMES[type] ??
  t(type === 'custom' ? 'settings.models.type.custom' : 'settings.models.type.openAiCompatible')
