/*
 * Draws an asset's core setting, type-specific details, importance and, where wanted, its
 * supplement. No field value is held in state here: values come from the form, and an edit goes up
 * through onChange as a new form, to come back as props. The tag of typedDetail decides which
 * detail fields appear: an event gets a block of its own above the importance row, with eras read
 * for the linked novel, while other types get their texts inside that row. Both detail components
 * know only the detail, and changeDetail puts it back into the form.
 */
import {
  ASSET_IMPORTANCES,
  ASSET_TEXTS,
  type AssetTypedDetail,
  type EventDetail,
  textOfDetail,
} from '../../../../../shared/story/index.ts'
import { TextInput } from '../../../../kit/index.ts'
import {
  quillVane,
  Selector,
  Textarea,
  TOUR_TARGETS,
  useRead,
  useTranslation,
} from '../../../../shell/index.ts'
import { assetImportanceKeys, assetTextLabelKeys } from '../../../../story/index.ts'
import type { AssetForm } from '../asset-form.ts'
import type { LongTexts } from '../catch-up.ts'

interface AssetFormCoreFieldsProps {
  form: AssetForm
  /**
   * Gets a complete form, not a patch. It is copied from the form of the current render, so a
   * second call before the next render would undo the first.
   */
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
  // The form names its type twice, and both are read: type picks the placeholder and the height (5
  // rows for an event, 7 otherwise), typedDetail.type picks the detail fields. They have to agree,
  // or an event's placeholder would stand above another type's fields.
  const { type, coreSetting, supplementarySettings, importance, typedDetail, linkedProjectId } = form
  // Replaces tag and detail together, so callers hand over the full pair; the event branch adds
  // its tag again because its fields report the bare detail.
  const changeDetail = (detail: AssetTypedDetail) => onChange({ ...form, typedDetail: detail })
  // The importance travels through the Selector as a string. On the way back it is looked up among
  // ASSET_IMPORTANCES by its string form, which restores the original value and type; a string
  // that matches none leaves the importance as it was.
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
        {typedDetail.type !== 'event' && (
          <AssetEntityDetailFields
            value={typedDetail}
            unseen={unseen}
            isDisabled={isDisabled}
            onChange={changeDetail}
          />
        )}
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

interface AssetEntityDetailFieldsProps {
  /**
   * Events are excluded, so ASSET_TEXTS is asked here just for types whose details are plain
   * texts.
   */
  value: Exclude<AssetTypedDetail, { type: 'event' }>
  unseen: LongTexts
  isDisabled: boolean
  onChange: (detail: AssetTypedDetail) => void
}

function AssetEntityDetailFields({ value, unseen, isDisabled, onChange }: AssetEntityDetailFieldsProps) {
  const { t } = useTranslation()
  // Returns a bare array, so the text areas become direct children of the caller's flex row and
  // share with their grow class the width the importance leaves. An emptied text is stored as
  // null, not '', while blanks alone stay as typed. The cast is needed because a computed key
  // loses the link between the tag and its detail.
  return ASSET_TEXTS[value.type].map((field) => (
    <Textarea
      key={field}
      label={t(assetTextLabelKeys[field])}
      labelTooltip={t(`assets.workbench.detailHint.${field}`)}
      width="100%"
      rows={2}
      value={textOfDetail(value, field)}
      unseen={unseen[field]}
      isDisabled={isDisabled}
      onChange={(text) =>
        onChange({ ...value, detail: { ...value.detail, [field]: text || null } } as AssetTypedDetail)
      }
      className="min-w-0 grow"
    />
  ))
}

interface AssetStoryDetailFieldsProps {
  /**
   * Without a novel there are no eras to read: null switches off both the request and the era
   * selector.
   */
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
  // The key holds the project id, so another novel gets its own list. The non-null assertion rests
  // on isEnabled, which is false for a null id. Until a value arrives eras is an empty list, and a
  // failed read shows as an error on the selector while the other fields stay usable.
  const { value: eras = [], error } = useRead(
    `eras:${projectId ?? ''}`,
    () => quillVane.listStoryEras({ projectId: projectId! }),
    { isEnabled: projectId !== null, shows: ['novels'] },
  )
  // Two ways of being empty meet here: summary and occurredAtText keep '', whereas canonicalDetail
  // and eraId become null. The era option with value '' stands for null in both directions, so
  // choosing it stores eraId: null.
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
