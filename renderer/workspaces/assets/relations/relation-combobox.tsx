import type { AssetType } from '../../../../shared/story/index.ts'
import { type Language, useTranslation } from '../../../shell/index.ts'
import { SuggestionField, type SuggestionFieldProps } from '../form/fields/suggestion-field.tsx'
import { getAssetRelationPresets } from './relation-presets.ts'

interface RelationName {
  /** As the author reads it. Empty, the type says it. */
  label: string
  relationType: string
}

interface AssetRelationComboboxProps extends Pick<
  SuggestionFieldProps,
  'isDisabled' | 'isLabelHidden' | 'width' | 'className' | 'hasAutoFocus'
> {
  sourceType: AssetType
  targetType: AssetType
  /** The novel's. */
  language: Language
  value: RelationName
  onChange: (value: RelationName) => void
}

/** What a relation is called: one of the usual names for these two kinds, or a name of the author's own. */
export function AssetRelationCombobox({
  sourceType,
  targetType,
  language,
  value,
  onChange,
  ...field
}: AssetRelationComboboxProps) {
  const { t } = useTranslation()
  const presets = getAssetRelationPresets(sourceType, targetType, language)
  const custom = presets.at(-1)
  return (
    <SuggestionField
      {...field}
      isRequired
      label={t('assets.relations.relationName')}
      placeholder={t('assets.relations.placeholder')}
      maxLength={100}
      value={value.label}
      suggestions={presets.map(({ label }) => label)}
      onValueChange={(label) => onChange({ label, relationType: 'custom' })}
      onSuggestionSelect={(label) => {
        const chosen = presets.find((preset) => preset.label === label)
        if (chosen) onChange(chosen === custom ? { label: '', relationType: 'custom' } : chosen)
      }}
    />
  )
}
