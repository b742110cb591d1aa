/*
 * Offers the providers as a small select that opens upwards and passes the chosen provider's id to
 * `choose`; what is selected comes from the hook's result, and nothing is kept here.
 */
import { Selector, useTranslation } from '../../shell/index.ts'
import type { useModelChoice } from './use-model-choice.ts'

/** Who answers, where the author has more than one to choose from. */
export function ModelSelector({ model, options, choose }: ReturnType<typeof useModelChoice>) {
  const { t } = useTranslation()
  if (options.length < 2) return null
  return (
    <Selector
      variant="ghost"
      size="sm"
      placement="above"
      label={t('settings.models.model')}
      isLabelHidden
      value={model?.providerId}
      options={options.map(({ providerId, providerName, modelName }) => ({
        value: providerId,
        label: providerName,
        description: modelName,
      }))}
      onChange={(providerId) => {
        // An empty value is ignored, so `choose` only gets a real id.
        if (providerId) choose(providerId)
      }}
    />
  )
}
