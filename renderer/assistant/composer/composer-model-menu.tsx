import { useState } from 'react'
import { ModelMenu, useComposerModelControls, useModelProviders } from '../../models/index.ts'
import { useTranslation } from '../../shell/index.ts'
import type { useModelChoice } from './use-model-choice.ts'

/** The row of a model that only this conversation still uses. */
const EARLIER = 'earlier'

interface ComposerModelMenuProps extends Pick<
  ReturnType<typeof useModelChoice>,
  'model' | 'isGone' | 'recommendedId' | 'choose'
> {
  /** The novel that the conversation is about. */
  projectId: string | undefined
}

/** Who answers and how much it thinks first, where there is anything to choose. */
export function ComposerModelMenu({
  model,
  isGone,
  recommendedId,
  choose,
  projectId,
}: ComposerModelMenuProps) {
  const { t } = useTranslation()
  const [isOpen, setOpen] = useState(false)
  const { value: providers = [], refresh } = useModelProviders()
  const modelProviders = providers.filter(({ hasApiKey, defaultModel }) => hasApiKey && defaultModel.trim())
  const { modelMenuOptions, handleReasoningEffortSelect, forgetModelPreference } = useComposerModelControls({
    modelProviders,
    recommendedId,
    projectId,
    isOpen,
    t,
  })
  const entered = modelMenuOptions.find(({ id }) => id === model?.providerId)
  const isEarlier = entered && model && entered.modelName !== model.modelId
  const options = isEarlier
    ? [
        {
          ...entered,
          id: EARLIER,
          name: `${entered.name} · ${model.modelId}`,
          modelName: model.modelId,
          recommended: false,
          remembered: false,
          reasoningChoices: [],
        },
        ...modelMenuOptions,
      ]
    : modelMenuOptions
  const [only, second] = options
  if (!only || (!second && !isGone && only.reasoningChoices.length === 0)) return null
  return (
    <ModelMenu
      placement="above"
      alignment="start"
      // The only one in its row that gives way: without the others nobody could send or stop.
      button={{ variant: 'ghost', size: 'sm', className: 'shrink' }}
      options={options}
      selectedId={isEarlier ? EARLIER : model?.providerId}
      onOpenChange={(opens) => {
        setOpen(opens)
        if (opens) void refresh()
      }}
      onSelect={choose}
      onSelectReasoning={(id, value) => {
        void handleReasoningEffortSelect(id, value)
        if (id !== model?.providerId) choose(id)
      }}
      onForgetRemembered={(id) => void forgetModelPreference(id)}
    />
  )
}
