/*
 * Draws the head of the asset form: cover, name, type, aliases and tags. Texts, tags and type live
 * in the form and change by handing a new form to onChange, but a newly chosen image lives outside
 * it, in the staged cover. What the picture shows therefore depends on three things: the staged
 * image, the stored one and the form's removesCover flag. The type also colours the empty cover
 * and picks its icon, so changing it redraws both at once.
 */
import { ALIAS_SEPARATORS, type AssetType } from '../../../../../shared/story/index.ts'
import { Badge, Icon } from '../../../../kit/index.ts'
import {
  FieldLabel,
  RequiredInput,
  Selector,
  StatusMessage,
  TOUR_TARGETS,
  useTranslation,
} from '../../../../shell/index.ts'
import {
  ASSET_TYPE_ORDER,
  assetTypeCatColors,
  assetTypeIcons,
  assetTypeLabelKeys,
  assetTypeTint,
} from '../../../../story/index.ts'
import { ImagePickerPreview, type StagedImageChoice } from '../../../new-novel/index.ts'
import { type AssetForm, changeKind } from '../asset-form.ts'
import { TagInput } from './tag-input.tsx'

interface AssetFormIdentityFieldsProps {
  form: AssetForm
  onChange: (form: AssetForm) => void
  /**
   * Holds the image chosen but not yet saved, with its own choose, clear and error key. Choosing
   * one does not touch the form.
   */
  cover: StagedImageChoice
  /**
   * The cover saved earlier, if there is one. It is passed on as long as removesCover is false.
   */
  storedCover: string | undefined
  /** The kind of a new asset was chosen before the form opened. */
  canChangeKind: boolean
  /**
   * Offered for the tags alone; aliases get separators instead, so that several can be told apart
   * in one input.
   */
  tagSuggestions: readonly string[]
  isDisabled: boolean
}

export function AssetFormIdentityFields({
  form,
  onChange,
  cover,
  storedCover,
  canChangeKind,
  tagSuggestions,
  isDisabled,
}: AssetFormIdentityFieldsProps) {
  const { t } = useTranslation()
  const { type, name, aliases, tags, removesCover } = form
  // Shared by both branches below, since the type is either a selector or a fixed badge under the
  // same label. The selector's choice goes through changeKind instead of a plain spread, because
  // typedDetail carries a type of its own that has to go with it.
  const kindLabel = t('assets.workbench.typeLabel')
  return (
    <div className="flex items-start gap-4">
      <div className="flex w-33 shrink-0 flex-col gap-2">
        <ImagePickerPreview
          variant="identity"
          label={t('assets.workbench.coverLabel')}
          value={cover.staged}
          persistedUrl={removesCover ? null : storedCover}
          disabled={isDisabled}
          onChooseUpload={cover.choose}
          onClear={async () => {
            // Clearing works one layer at a time. With a stored cover A and a staged B, the first
            // press drops B and leaves removesCover alone, so A is handed to the preview again; a
            // second press finds nothing staged and sets the flag, which turns persistedUrl into
            // null. Setting it on the first press would lose A as well. The test has to come
            // before the await, while cover.staged still tells what was pressed away.
            if (!cover.staged) onChange({ ...form, removesCover: true })
            await cover.clear()
          }}
          className="h-33 @min-[560px]:h-33"
          emptyVisual={
            <span
              aria-hidden="true"
              className="grid size-full place-items-center"
              style={{
                backgroundColor: `var(--color-background-${assetTypeTint[type]}, transparent)`,
                color: assetTypeCatColors[type],
              }}
            >
              <Icon icon={assetTypeIcons[type]} className="size-9 [stroke-width:1.25]" />
            </span>
          }
        />
        {cover.errorKey && <StatusMessage tone="error">{t(cover.errorKey)}</StatusMessage>}
      </div>
      <div className="flex min-w-0 grow flex-col gap-4">
        <div className="flex gap-4">
          <RequiredInput
            label={t('assets.workbench.nameLabel')}
            placeholder={t('assets.workbench.namePlaceholder')}
            width="100%"
            maxLength={200}
            value={name}
            autoComplete="off"
            hasAutoFocus
            data-tour={TOUR_TARGETS.assetFieldName}
            isDisabled={isDisabled}
            onChange={(text) => onChange({ ...form, name: text })}
            className="min-w-0 grow"
          />
          {canChangeKind ? (
            <Selector
              label={kindLabel}
              width={180}
              className="shrink-0"
              value={type}
              isDisabled={isDisabled}
              options={ASSET_TYPE_ORDER.map((value) => ({
                value,
                label: t(assetTypeLabelKeys[value]),
                icon: assetTypeIcons[value],
              }))}
              onChange={(kind) => onChange(changeKind(form, kind as AssetType))}
            />
          ) : (
            <div data-tour={TOUR_TARGETS.assetFieldType} className="flex w-45 shrink-0 flex-col gap-1.5">
              <FieldLabel>{kindLabel}</FieldLabel>
              <span className="flex h-8 items-center">
                <Badge
                  variant={assetTypeTint[type]}
                  icon={assetTypeIcons[type]}
                  label={t(assetTypeLabelKeys[type])}
                />
              </span>
            </div>
          )}
        </div>
        <div className="grid grid-cols-[minmax(0,1fr)_180px] items-start gap-4">
          <TagInput
            label={t('assets.workbench.aliasesLabel')}
            placeholder={t('assets.workbench.aliasesPlaceholder')}
            value={aliases}
            separators={ALIAS_SEPARATORS}
            isDisabled={isDisabled}
            onValueChange={(value) => onChange({ ...form, aliases: value })}
          />
          <TagInput
            label={t('assets.workbench.tagsLabel')}
            placeholder={t('assets.workbench.tagsPlaceholder')}
            value={tags}
            suggestions={tagSuggestions}
            isDisabled={isDisabled}
            onValueChange={(value) => onChange({ ...form, tags: value })}
          />
        </div>
      </div>
    </div>
  )
}
