/*
 * Lays out the part of the form that depends on a novel: which novel the asset belongs to, its
 * plotlines, its current state, what a character knows, and the first relations of a new asset.
 * Every section edits a slice of the one form and passes a whole new form to `onChange`. Which
 * sections appear follows from the kind, the chosen novel and what could be read of the record. A
 * section that is hidden leaves its rows in the form, so changing the kind back shows them again.
 */
import type { ProjectRecord } from '../../../../../shared/novel/index.ts'
import type { AssetDetail, AssetSummary } from '../../../../../shared/story/index.ts'
import { MultiSelector } from '../../../../kit/index.ts'
import {
  type Language,
  type MessageKey,
  quillVane,
  StatusMessage,
  TOUR_TARGETS,
  useRead,
  useTranslation,
} from '../../../../shell/index.ts'
import type { AssetRecord, Part } from '../../detail/use-asset-record.ts'
import type { Novels } from '../../library/use-novels.ts'
import { AssetRelationDraftFields } from '../../relations/relation-draft-fields.tsx'
import { type AssetForm, assetTypeHasDurableState, changeNovel } from '../asset-form.ts'
import { useChapters } from '../chapter-options.ts'
import { FormPart } from './form-part.tsx'
import { AssetKnowledgeFields } from './knowledge-fields.tsx'
import { NovelChoice } from './novel-choice.tsx'
import { AssetStateFields } from './state-fields.tsx'

interface AssetFormContinuityFieldsProps {
  form: AssetForm
  /**
   * The form before the author's changes. It tells whether the novel was changed, and gives
   * `changeNovel` the plotlines and the era to bring back.
   */
  opened: AssetForm
  onChange: (form: AssetForm) => void
  /** Absent for a new asset, of which no story has told yet. */
  record: (AssetRecord & { asset: AssetDetail }) | undefined
  /**
   * The open novel, if there is one. It need not be the one chosen in the form.
   */
  project: ProjectRecord | undefined
  novels: Novels | undefined
  assets: readonly AssetSummary[]
  language: Language
  isDisabled: boolean
}

/** What ties the asset to a story. */
export function AssetFormContinuityFields({
  form,
  opened,
  onChange,
  record,
  project,
  novels,
  assets,
  language,
  isDisabled,
}: AssetFormContinuityFieldsProps) {
  const { t } = useTranslation()
  const { type, linkedProjectId } = form
  // Follows the novel whose ledger was read, not the one chosen in the form, because the knowledge
  // rows point to chapters of that ledger. A new asset has no ledger, and then nothing is read and
  // the list is empty.
  const chapters = useChapters(record?.ledgerProjectId)
  // Undefined for a new asset as well as after a failed read. The section is missing in both
  // cases, but `FailedPart` speaks up in the second.
  const state = valueOf(record?.state)
  // A move makes the chosen novel the owner, so its plotlines can be offered at once. An asset of
  // `tides` that is opened in `dunes`, which merely uses it, gets no plotline field; once the
  // author picks a third novel, it does.
  const hasMoved = linkedProjectId !== opened.linkedProjectId
  // A novel that only uses an asset can't bind it to its plotlines.
  const ownsIt = !record || hasMoved || record.asset.projectId === linkedProjectId
  // The order matters for reading: the novel comes first because changing it empties plotlines and
  // relations further down. Relations are offered for a new asset with a novel. If a novel is
  // open, all given assets can be related to; if not, just those of the chosen novel, so that none
  // from elsewhere gets in.
  return (
    <>
      <NovelChoice
        project={project}
        novels={novels}
        value={linkedProjectId}
        home={opened.linkedProjectId}
        isDisabled={isDisabled}
        onChange={(projectId) => onChange(changeNovel(form, opened, projectId))}
      />
      {type !== 'event' && linkedProjectId && ownsIt && (
        <>
          <FailedPart part={record?.plotlines} messageKey="assets.detail.plotlinesFailed" />
          {record?.plotlines !== 'failed' && (
            <AssetPlotlineMultiSelect
              projectId={linkedProjectId}
              selectedIds={form.linkedPlotlineIds}
              isDisabled={isDisabled}
              onChange={(linkedPlotlineIds) => onChange({ ...form, linkedPlotlineIds })}
            />
          )}
        </>
      )}
      <FailedPart part={record?.state} messageKey="assets.detail.stateFailed" />
      {state && assetTypeHasDurableState(type) && (
        <FormPart title={t('assets.detail.currentStatus')} hint={t('assets.workbench.stateSectionHint')}>
          <AssetStateFields
            rows={form.stateRows}
            frontier={state.anchorOrderIndex}
            language={language}
            isDisabled={isDisabled}
            onChange={(stateRows) => onChange({ ...form, stateRows })}
          />
        </FormPart>
      )}
      <FailedPart part={record?.knowledge} messageKey="assets.detail.knowledgeFailed" />
      {valueOf(record?.knowledge) && type === 'character' && (
        <FormPart
          title={t('assets.detail.knowledge.title')}
          hint={t('assets.workbench.knowledgeSectionHint')}
        >
          <AssetKnowledgeFields
            chapters={chapters}
            rows={form.knowledgeRows}
            isDisabled={isDisabled}
            onChange={(knowledgeRows) => onChange({ ...form, knowledgeRows })}
          />
        </FormPart>
      )}
      {!record && linkedProjectId && (
        <div data-tour={TOUR_TARGETS.assetFieldRelations}>
          <FormPart title={t('assets.detail.relationshipGraph')} hint={t('assets.relations.fromStart')}>
            <AssetRelationDraftFields
              form={form}
              availableAssets={assets.filter(({ projectId }) => project || projectId === linkedProjectId)}
              language={language}
              isDisabled={isDisabled}
              onChange={(relations) => onChange({ ...form, initialRelations: relations })}
            />
          </FormPart>
        </div>
      )}
    </>
  )
}

/**
 * Makes a failed part look like an absent one, for places that need the value and leave the
 * message to `FailedPart`.
 */
const valueOf = <Value,>(part: Part<Value>) => (part === 'failed' ? undefined : part?.value)

/** What could not be read can't be changed either, and says so. */
function FailedPart({ part, messageKey }: { part: Part<unknown>; messageKey: MessageKey }) {
  const { t } = useTranslation()
  // An absent part gives `false`, which React renders as nothing, so this can stand before a
  // section without a condition around it.
  return part === 'failed' && <StatusMessage tone="error">{t(messageKey)}</StatusMessage>
}

interface AssetPlotlineMultiSelectProps {
  projectId: string
  selectedIds: readonly string[]
  isDisabled: boolean
  onChange: (ids: string[]) => void
}

/**
 * Offers the plotlines of the chosen novel. The selection lives in the form and is passed through
 * untouched while the list loads, so a slow or failed read does not empty it.
 */
function AssetPlotlineMultiSelect({
  projectId,
  selectedIds,
  isDisabled,
  onChange,
}: AssetPlotlineMultiSelectProps) {
  const { t } = useTranslation()
  // The novel is part of the key, so choosing another one reads its own list instead of showing
  // that of the last.
  const { value: plotlines, error } = useRead(
    `plotlines:${projectId}`,
    () => quillVane.listPlotlines({ projectId }),
    { shows: ['plotlines'], projectId },
  )
  // The field can be used once a list is there. An error counts while there is none: if a later
  // read fails, the list already shown stays usable. Without a list it is disabled, as a choice
  // could not be shown by name.
  return (
    <MultiSelector
      label={t('assets.detail.plotlineBindings')}
      labelTooltip={t('assets.workbench.plotlineBindingsHint')}
      placeholder={t('assets.workbench.plotlineSearchPlaceholder')}
      emptyText={t('assets.workbench.plotlineEmpty')}
      width="100%"
      hasSearch
      hasClear
      triggerDisplay="badges"
      value={selectedIds}
      isLoading={!plotlines && !error}
      isDisabled={isDisabled || !plotlines}
      status={
        error && !plotlines ? { type: 'error', message: t('assets.detail.plotlinesFailed') } : undefined
      }
      options={(plotlines ?? []).map(({ id, name, lifecycleStatus }) => ({
        value: id,
        label: name,
        description: t(`assets.plotlines.status.${lifecycleStatus}`),
      }))}
      onChange={onChange}
    />
  )
}
