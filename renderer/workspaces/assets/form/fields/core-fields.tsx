import {
  ASSET_IMPORTANCES,
  type AssetType,
  type AssetTypedDetail,
  type EventDetail,
} from '../../../../../shared/story/index.ts'
import { TextInput } from '../../../../kit/index.ts'
import {
  assetImportanceKeys,
  type MessageKey,
  quillVane,
  Selector,
  Textarea,
  TOUR_TARGETS,
  useRead,
  useTranslation,
} from '../../../../shell/index.ts'
import type { AssetForm } from '../asset-form.ts'
import type { LongTexts } from '../catch-up.ts'

interface AssetFormCoreFieldsProps {
  form: AssetForm
  onChange: (form: AssetForm) => void
  /** What others have saved of these texts while the author was writing them. */
  unseen: LongTexts
  /** A new asset has nothing to supplement yet. */
  hasSupplement: boolean
  isDisabled: boolean
}

/** What the author alone decides about the asset, and what the assistant reads of it first. */
export function AssetFormCoreFields({
  form,
  onChange,
  unseen,
  hasSupplement,
  isDisabled,
}: AssetFormCoreFieldsProps) {
  const { t } = useTranslation()
  const { type, coreSetting, supplementarySettings, importance, typedDetail, linkedProjectId } = form
  const changeDetail = (detail: AssetTypedDetail) => onChange({ ...form, typedDetail: detail })
  return (
    <>
      <Textarea
        label={t('assets.detail.coreSetting')}
        description={t('assets.workbench.coreSettingConsequence')}
        placeholder={t(`assets.workbench.corePlaceholder.${type}`)}
        width="100%"
        rows={type === 'event' ? 5 : 7}
        data-tour={TOUR_TARGETS.assetFieldCoreSetting}
        value={coreSetting}
        unseen={unseen.coreSetting}
        isDisabled={isDisabled}
        onChange={(text) => onChange({ ...form, coreSetting: text })}
      />
      {typedDetail.type === 'event' && (
        <AssetStoryDetailFields
          projectId={linkedProjectId}
          detail={typedDetail.detail}
          unseen={unseen}
          isDisabled={isDisabled}
          onChange={(detail) => changeDetail({ type: 'event', detail })}
        />
      )}
      <div className="flex items-start gap-4">
        <AssetEntityDetailFields
          value={typedDetail}
          unseen={unseen}
          isDisabled={isDisabled}
          onChange={changeDetail}
        />
        <div data-tour={TOUR_TARGETS.assetFieldImportance} className="shrink-0">
          <Selector
            label={t('assets.table.importance')}
            labelTooltip={t('assets.workbench.importanceConsequence')}
            width={180}
            value={String(importance)}
            isDisabled={isDisabled}
            options={ASSET_IMPORTANCES.map((value) => ({
              value: String(value),
              label: t(assetImportanceKeys[value]),
            }))}
            onChange={(value) =>
              onChange({
                ...form,
                importance: ASSET_IMPORTANCES.find((known) => String(known) === value) ?? importance,
              })
            }
          />
        </div>
      </div>
      {hasSupplement && (
        <Textarea
          label={t('assets.detail.supplementarySettings')}
          labelTooltip={t('assets.workbench.supplementarySettingsHelper')}
          width="100%"
          autoSize
          value={supplementarySettings}
          unseen={unseen.supplementarySettings}
          isDisabled={isDisabled}
          onChange={(text) => onChange({ ...form, supplementarySettings: text })}
        />
      )}
    </>
  )
}

/** The one text that only assets of these kinds have. */
const ENTITY_DETAILS: Partial<Record<AssetType, { field: keyof LongTexts; labelKey: MessageKey }>> = {
  character: { field: 'taboos', labelKey: 'assets.form.taboosLabel' },
  location: { field: 'travelNotes', labelKey: 'assets.form.travelNotesLabel' },
  item: { field: 'limitations', labelKey: 'assets.form.limitationsLabel' },
  rule: { field: 'exceptions', labelKey: 'assets.form.exceptionsLabel' },
}

interface AssetEntityDetailFieldsProps {
  value: AssetTypedDetail
  unseen: LongTexts
  isDisabled: boolean
  onChange: (detail: AssetTypedDetail) => void
}

function AssetEntityDetailFields({ value, unseen, isDisabled, onChange }: AssetEntityDetailFieldsProps) {
  const { t } = useTranslation()
  const { type } = value
  const detail = ENTITY_DETAILS[type]
  if (!detail) return null
  const { field, labelKey } = detail
  const text = (value.detail as Record<string, string | null> | null)?.[field]
  return (
    <Textarea
      label={t(labelKey)}
      labelTooltip={t(`assets.workbench.detailHint.${type as 'character' | 'location' | 'item' | 'rule'}`)}
      width="100%"
      rows={2}
      value={text ?? ''}
      unseen={unseen[field]}
      isDisabled={isDisabled}
      onChange={(written) => onChange({ type, detail: { [field]: written || null } } as AssetTypedDetail)}
      className="min-w-0 grow"
    />
  )
}

interface AssetStoryDetailFieldsProps {
  projectId: string | null
  detail: EventDetail
  unseen: LongTexts
  isDisabled: boolean
  onChange: (detail: EventDetail) => void
}

/** What happened, what was really behind it, and when. */
function AssetStoryDetailFields({
  projectId,
  detail,
  unseen,
  isDisabled,
  onChange,
}: AssetStoryDetailFieldsProps) {
  const { t } = useTranslation()
  const { value: eras = [], error } = useRead(
    `eras:${projectId ?? ''}`,
    () => quillVane.listStoryEras({ projectId: projectId! }),
    { isEnabled: projectId !== null, shows: ['novels'] },
  )
  return (
    <>
      <Textarea
        label={t('assets.story.eventSummary')}
        width="100%"
        rows={2}
        value={detail.summary}
        unseen={unseen.summary}
        isDisabled={isDisabled}
        onChange={(summary) => onChange({ ...detail, summary })}
      />
      <Textarea
        label={t('assets.story.canonicalDetail')}
        labelTooltip={t('assets.story.canonicalDetailPlaceholder')}
        width="100%"
        rows={4}
        value={detail.canonicalDetail ?? ''}
        unseen={unseen.canonicalDetail}
        isDisabled={isDisabled}
        onChange={(text) => onChange({ ...detail, canonicalDetail: text || null })}
      />
      <div className="flex items-start gap-4">
        <TextInput
          label={t('assets.story.storyTime')}
          placeholder={t('assets.story.storyTimePlaceholder')}
          width="100%"
          value={detail.occurredAtText}
          isDisabled={isDisabled}
          onChange={(occurredAtText) => onChange({ ...detail, occurredAtText })}
          className="min-w-0 grow"
        />
        <Selector
          label={t('assets.story.eraLabel')}
          labelTooltip={t('assets.story.eraHint')}
          width={180}
          className="shrink-0"
          value={detail.eraId ?? ''}
          isDisabled={isDisabled || projectId === null}
          status={error ? { type: 'error', message: t('assets.story.erasFailed') } : undefined}
          options={[
            { value: '', label: t('assets.story.eraNone') },
            ...eras.map(({ id, name }) => ({ value: id, label: name })),
          ]}
          onChange={(eraId) => onChange({ ...detail, eraId: eraId || null })}
        />
      </div>
    </>
  )
}
