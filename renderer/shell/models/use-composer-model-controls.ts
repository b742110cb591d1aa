import { useState } from 'react'
import type { ModelProvider } from '../../../shared/models/records.ts'
import type { Translate } from '../i18n/use-translation.ts'
import { quillVane } from '../quill-vane.ts'
import { composerReasoningOptions, type ReasoningValue } from './reasoning-options.ts'

export interface ReasoningChoice {
  value: string
  label: string
  isDefault: boolean
}

/** One row of the menu of models. */
export interface ModelMenuOption {
  id: string
  name: string
  modelName: string
  /** Only of a model that can look at pictures. */
  imageInputLabel?: string
  description: string
  reasoningNotice?: string
  reasoningChoices: ReasoningChoice[]
  reasoningEffort: string | null
  recommended: boolean
}

interface Controls {
  modelProviders: readonly ModelProvider[]
  /** The one that the backend recommends. */
  recommendedId?: string | null
  t: Translate
}

/** The rows of a menu of models, and what becomes of a choice how one of them is to think. */
export function useComposerModelControls({ modelProviders, recommendedId, t }: Controls) {
  /** Shown until the list is read again, which it is after every change. */
  const [override, setOverride] = useState<{
    providers: readonly ModelProvider[]
    id: string
    value: string
  }>()

  const modelMenuOptions = sortModelsByName(modelProviders).map((provider): ModelMenuOption => {
    const { id, name, defaultModel, source, supportVisual, reasoningEffortWasReset } = provider
    const { choices, defaultEffort, selectedEffort } = composerReasoningOptions(provider)
    const isOverridden = override?.id === id && override.providers === modelProviders
    return {
      id,
      name,
      modelName: defaultModel,
      ...(supportVisual && { imageInputLabel: t('settings.models.supportVisual') }),
      description: t(
        source === 'gateway' ? 'ai.assistant.composer.officialCloud' : 'settings.models.byokLabel',
      ),
      ...(reasoningEffortWasReset && { reasoningNotice: t('settings.models.reasoningEffortReset') }),
      reasoningChoices: choices.map(({ value }) => ({
        value,
        label: t(`settings.models.effort.${value}`),
        isDefault: value === defaultEffort,
      })),
      reasoningEffort: isOverridden ? override.value : selectedEffort,
      recommended: id === recommendedId,
    }
  })

  /** How a server of the author's own thinks is set in its settings. */
  async function handleReasoningEffortSelect(id: string, value: string): Promise<void> {
    const provider = modelProviders.find((known) => known.id === id && known.source === 'gateway')
    const choice =
      provider &&
      composerReasoningOptions(provider).choices.find((known) => known.value === (value as ReasoningValue))
    if (!choice) return
    setOverride({ providers: modelProviders, id, value })
    try {
      await quillVane.setGatewayModelReasoningEffort({
        modelId: provider.defaultModel,
        ...choice.parameters,
      })
    } catch (error) {
      setOverride(undefined)
      console.error('Failed to save reasoning effort:', error)
    }
  }

  return { modelMenuOptions, handleReasoningEffortSelect }
}

export const sortModelsByName = <Model extends { id: string; name: string }>(
  models: readonly Model[],
): Model[] =>
  models.toSorted((one, other) => one.name.localeCompare(other.name) || (one.id < other.id ? -1 : 1))
