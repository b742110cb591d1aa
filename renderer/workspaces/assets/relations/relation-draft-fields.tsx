/*
 * Edits the relations that an asset is given while it is still being created. The component keeps
 * no rows itself: they live in the form, and adding, changing or removing one hands a complete new
 * list to onChange. Each row reads as a sentence, from the new asset through the name of the
 * relation to its target. The first asset in the sorted list is the target of a freshly added row,
 * and without one there is nothing to edit, just a message.
 */
import { ArrowRight } from 'lucide-react'
import type { AssetSummary } from '../../../../shared/story/index.ts'
import { Button, Icon } from '../../../kit/index.ts'
import { type Language, Selector, useTranslation } from '../../../shell/index.ts'
import type { AssetForm, RelationDraft } from '../form/asset-form.ts'
import { AddRowButton } from '../form/fields/add-row-button.tsx'
import { peopleFirst } from './people-first.ts'
import { AssetRelationCombobox } from './relation-combobox.tsx'
import { getAssetRelationPresets } from './relation-presets.ts'

interface AssetRelationDraftFieldsProps {
  form: AssetForm
  /** Of the novel that the new asset will belong to. */
  availableAssets: readonly AssetSummary[]
  language: Language
  isDisabled: boolean
  /**
   * Receives the whole list, not the changed row; rows that were not touched keep their object
   * identity.
   */
  onChange: (relations: RelationDraft[]) => void
}

/** How a new asset is related to others from the start. Later its relations are written one by one. */
export function AssetRelationDraftFields({
  form: { name, type, initialRelations },
  availableAssets,
  language,
  isDisabled,
  onChange,
}: AssetRelationDraftFieldsProps) {
  const { t } = useTranslation()
  const others = peopleFirst(availableAssets)
  const [first] = others
  // Finds the row by object identity, so it must come from the current initialRelations; an
  // outdated object matches nothing and the list goes out with its contents unchanged. The part is
  // laid over the row, so a new target leaves relationType and label as they were.
  const replace = (row: RelationDraft, part: Partial<RelationDraft>) =>
    onChange(initialRelations.map((other) => (other === row ? { ...row, ...part } : other)))
  const add = (target: AssetSummary) => {
    // The custom preset closes every list, so there is at least one. From character to character
    // the first is 'knows'; from rule to item, a pair without offers, it is the custom one.
    const [preset] = getAssetRelationPresets(type, target.type, language)
    // Rows have no stored id yet and two may name the same target, so a random key keeps them
    // apart for React.
    const row = { key: crypto.randomUUID(), targetAssetId: target.id, relationType: 'custom', label: '' }
    // The last preset only says that the author names it.
    onChange([...initialRelations, preset?.relationType === 'custom' ? row : { ...row, ...preset }])
  }
  // Comes after the hook call, which must run on every render, and narrows first for the add
  // button below.
  if (!first) {
    return <p className="text-(--color-text-secondary)">{t('assets.relations.noAvailableAssets')}</p>
  }
  // A blank name is replaced by a general word for the current asset. If the target is no longer
  // among the others, the combobox offers what suits a character.
  return (
    <>
      <ul className="flex flex-col gap-2">
        {initialRelations.map((row) => (
          <li key={row.key} className="flex items-center gap-1.5">
            <span className="manuscript max-w-20 shrink-0 truncate" title={name}>
              {name.trim() || t('assets.relations.currentAsset')}
            </span>
            <AssetRelationCombobox
              isLabelHidden
              width="100%"
              sourceType={type}
              targetType={others.find(({ id }) => id === row.targetAssetId)?.type ?? 'character'}
              language={language}
              value={row}
              isDisabled={isDisabled}
              onChange={(relation) => replace(row, relation)}
              className="min-w-0 flex-1"
            />
            <Icon icon={ArrowRight} color="secondary" />
            <Selector
              label={t('assets.form.targetAsset')}
              isLabelHidden
              hasSearch
              width="100%"
              value={row.targetAssetId}
              isDisabled={isDisabled}
              options={others.map(({ id, name: label }) => ({ value: id, label }))}
              onChange={(targetAssetId) => replace(row, { targetAssetId })}
              className="min-w-0 flex-1"
            />
            <Button
              variant="ghost"
              isIconOnly
              icon="close"
              label={t('assets.workbench.stateRemoveRow')}
              isDisabled={isDisabled}
              onClick={() => onChange(initialRelations.filter((other) => other !== row))}
            />
          </li>
        ))}
      </ul>
      <AddRowButton isDisabled={isDisabled} onClick={() => add(first)} />
    </>
  )
}
