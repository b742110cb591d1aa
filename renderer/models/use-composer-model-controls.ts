import { useState } from 'react'
import type { ModelProvider } from '../../shared/models/records.ts'
import { quillVane, type Translate, useRead } from '../shell/index.ts'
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
  /** The author has picked it for a kind of text in this novel. */
  remembered: boolean
}

interface Controls {
  modelProviders: readonly ModelProvider[]
  /** The one that the backend recommends. */
  recommendedId?: string | null
  /** Whose remembered picks the menu shows, if any. */
  projectId?: string | undefined
  /** Only then are the picks read. */
  isOpen?: boolean
  t: Translate
}

/** The rows of a menu of models, and what becomes of a choice how one of them is to think, or of a pick to be forgotten. */
export function useComposerModelControls({
  modelProviders,
  recommendedId,
  projectId,
  isOpen = false,
  t,
}: Controls) {
  /** Shown until the list is read again, which it is after every change. */
  const [override, setOverride] = useState<{
    providers: readonly ModelProvider[]
    id: string
    value: string
  }>()
  const {
    value: picks = [],
    patch,
    refresh,
  } = useRead(
    `picked models:${projectId ?? ''}`,
    () => quillVane.listStyleProfileEntries({ scope: 'project', projectId, kinds: ['model_preference'] }),
    { shows: ['style'], projectId, isEnabled: isOpen && projectId !== undefined },
  )
  const picksOf = (id: string) => picks.filter(({ modelPreference }) => modelPreference?.providerId === id)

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
      remembered: picksOf(id).some(({ modelPreference }) => modelPreference?.modelId === defaultModel),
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

  async function forgetModelPreference(id: string): Promise<void> {
    const forgotten = picksOf(id)
    patch((known) => known.filter((pick) => !forgotten.includes(pick)))
    try {
      await Promise.all(forgotten.map((pick) => quillVane.revokeStyleProfileEntry(pick.id)))
    } catch (error) {
      console.error('Failed to forget a picked model:', error)
      await refresh()
    }
  }

  return { modelMenuOptions, handleReasoningEffortSelect, forgetModelPreference }
}

export const sortModelsByName = <Model extends { id: string; name: string }>(
  models: readonly Model[],
): Model[] =>
  models.toSorted((one, other) => one.name.localeCompare(other.name) || (one.id < other.id ? -1 : 1))
