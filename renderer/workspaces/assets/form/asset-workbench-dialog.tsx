/*
 * Shows one dialog with two ways to a new asset, filling in the form or having drafts made from a
 * description, and the form alone for an existing asset. `useKeptForm` holds the opened form and
 * the edited one, `useSavingAsset` stores the difference, and `useAssetDrafts` runs the other way
 * beside them. Switching between the two merely hides the form, so what was typed remains. Both
 * ways keep unsaved work, and leaving or finishing ends both together.
 */
import { Sparkles } from 'lucide-react'
import { type FormEvent, useId, useRef, useState } from 'react'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import type { AssetDetail, AssetSummary, AssetType } from '../../../../shared/story/index.ts'
import { Button, SegmentedControl, SegmentedControlItem } from '../../../kit/index.ts'
import {
  getLanguage,
  RestoredNotice,
  StatusMessage,
  TaskDialog,
  TOUR_TARGETS,
  useLeaving,
  useTranslation,
} from '../../../shell/index.ts'
import { useStagedImage } from '../../new-novel/index.ts'
import type { ReadRecord } from '../detail/use-asset-record.ts'
import { AiCreationFooter, AiCreationPanel } from '../drafts/ai-creation-panel.tsx'
import { useAssetDrafts } from '../drafts/use-asset-drafts.ts'
import type { Novels } from '../library/use-novels.ts'
import { createAssetForm, formFromRecord, isComplete } from './asset-form.ts'
import { AssetFormContinuityFields } from './fields/continuity-fields.tsx'
import { AssetFormCoreFields } from './fields/core-fields.tsx'
import { AssetFormIdentityFields } from './fields/identity-fields.tsx'
import { NovelChoice } from './fields/novel-choice.tsx'
import { newAssetTarget } from './kept-forms.ts'
import { useKeptForm } from './use-kept-form.ts'
import { useSavingAsset } from './use-saving-asset.ts'

/** A new asset of a kind, or one with all that was read of it when the form opened. */
export type WorkbenchSubject = { type: AssetType } | { record: ReadRecord }

export interface CreateAssetWorkbenchDialogProps {
  subject: WorkbenchSubject
  /**
   * Undefined when no novel is open. The author then chooses one, or none, in the dialog.
   */
  project: ProjectRecord | undefined
  novels: Novels | undefined
  /** The assets of the open library, to be related to. */
  assets: readonly AssetSummary[]
  /** Called with the asset as it is stored, also when something of it could not be saved. */
  onSaved: (asset: AssetDetail, isInNovel: boolean) => void
  /** Called when the dialog has to go on with an asset of which only the picture could not be saved. */
  onLeftCover: (stored: ReadRecord) => void
  onClose: () => void
}

/** The form in which the author makes or changes one asset. */
export function CreateAssetWorkbenchDialog({
  subject,
  project,
  novels,
  assets,
  onSaved,
  onLeftCover,
  onClose,
}: CreateAssetWorkbenchDialogProps) {
  const { t } = useTranslation()
  // Ties the submit button to the form by id, because the button sits in the footer, outside the
  // form element.
  const formId = useId()
  const record = 'record' in subject ? subject.record : undefined
  // What is kept unsaved is filed under this. An existing asset goes by its id; a new one has none
  // yet, so its kind and the open novel take that place.
  const target = 'type' in subject ? newAssetTarget(subject.type, project?.id) : subject.record.asset.id
  const kept = useKeptForm(target, record?.asset, () =>
    'record' in subject
      ? formFromRecord(subject.record.asset, subject.record)
      : createAssetForm(subject.type, project?.id ?? null),
  )
  const { opened, form, unseen } = kept
  // Other people's versions of long texts are named by field, so an empty object means that
  // nothing would be overwritten unseen. The footer then warns, and `AssetFormCoreFields` receives
  // the texts.
  const hasUnseen = Object.keys(unseen).length > 0
  const cover = useStagedImage('asset-cover')
  const saving = useSavingAsset({
    id: record?.asset.id,
    opened,
    openProjectId: project?.id,
    // The save found newer texts. The form goes on from the caught-up state, in which they count
    // as seen, so that saving once more may replace them.
    onUnseen: (now) => kept.reopen(now),
    onSaved,
    // All but the picture is stored by now. The form first takes the stored record as its new
    // starting point, so a name changed back to the earlier one still counts as a change. Then the
    // owner is told, as the next save has to go to this asset.
    onLeftCover: (stored) => {
      kept.goOnFrom(formFromRecord(stored.asset, stored))
      onLeftCover(stored)
    },
  })
  // The open novel decides, then the one chosen in the form, then the language of the interface.
  // With no novel open and none chosen, `find` has nothing to match and the last one applies.
  const language =
    project?.language ?? novels?.open.find(({ id }) => id === form.linkedProjectId)?.language ?? getLanguage()
  // The drafts have a novel of their own, apart from `form.linkedProjectId`: choosing one here
  // leaves the form as it is.
  const [draftsNovelId, setDraftsNovelId] = useState(project?.id ?? null)
  const drafts = useAssetDrafts({
    formKey: record?.asset.id ?? project?.id ?? '',
    projectId: project?.id,
    language,
    // Without an open novel every created asset counts as in it. With `tides` open, drafts that
    // were made for another novel do not.
    onCreated: (asset) => onSaved(asset, !project || draftsNovelId === project.id),
  })
  // Opens on the drafts if some were kept and no form was. If both were kept, the form comes
  // first. This is decided once, on the first render; afterwards the author switches.
  const [isDrafting, setDrafting] = useState(
    !record && drafts.keptAt !== undefined && kept.keptAt === undefined,
  )
  // Generating drafts is not included, so the dialog can still be closed meanwhile. Saving and
  // creating lock it.
  const isPending = saving.isPending || drafts.isCreating

  // Both sides are ended whichever is shown, or the hidden one would come back as restored work
  // next time. The staged picture is left alone here: after a save it has been handed over, and
  // leaving clears it beforehand.
  const end = () => {
    kept.end()
    drafts.end()
    onClose()
  }
  // Kept apart from `hasWritten` because `createDrafts` has to know about the form alone, while
  // leaving has to ask about a prompt or drafts as well.
  const hasFilledIn = kept.isWritten || cover.staged !== null
  const hasWritten = hasFilledIn || drafts.prompt.trim() !== '' || drafts.drafts.length > 0
  const { leave, question } = useLeaving(hasWritten, () => {
    void cover.clear()
    end()
  })
  const submit = async (event: FormEvent<HTMLElement>) => {
    event.preventDefault()
    // A submit event need not come from the button, which shows that it is loading: Enter in a
    // field can raise one, too.
    if (isPending) return
    if (!isComplete(form)) {
      // Leads to the first field marked as invalid, for instance a second state named `Mood`,
      // which `isComplete` refuses. It runs before anything is awaited, since React clears
      // `currentTarget` once the handler has returned.
      event.currentTarget.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus()
      return
    }
    // Closes on success alone. Otherwise the dialog stays with all that was written, and the
    // footer says why.
    if (await saving.run(form, cover.staged?.token)) end()
  }
  const draftsForm = useRef<HTMLFormElement>(null)
  // After the drafts are created the dialog closes, unless the form or a staged picture still
  // holds something. Then it turns to the form instead, because `end` would discard that work.
  const createDrafts = async () => {
    // The create button is outside the panel's form, so the browser's own check has to be asked
    // for. It also shows its message at the field.
    if (!draftsForm.current?.reportValidity()) return
    if (!(await drafts.create(draftsNovelId))) return
    // What the author has begun to fill in is still there.
    if (hasFilledIn) setDrafting(false)
    else end()
  }

  const tagSuggestions = assets.flatMap(({ tags }) => tags)
  // Shared by the three groups of fields. Each hands back a whole form, not a patch, so they all
  // have to start from this same `form`.
  const fields = { form, onChange: kept.setForm, isDisabled: isPending }
  return (
    <TaskDialog
      isOpen
      size="xl"
      purpose={isPending ? 'required' : 'form'}
      title={t(
        isDrafting
          ? 'assets.aiCreate.title'
          : record
            ? `assets.workbench.edit.${form.type}`
            : `assets.workbench.create.${form.type}`,
      )}
      closeLabel={t('common.close')}
      closeTour={TOUR_TARGETS.assetDialogClose}
      data-tour={TOUR_TARGETS.assetDialog}
      onOpenChange={() => {
        // Escape or a click outside may ask to close as well as the button. During a save this is
        // ignored; otherwise it takes the same way as Cancel.
        if (!isPending) leave()
      }}
      footer={
        isDrafting ? (
          drafts.drafts.length === 0 ? undefined : (
            <div className="flex flex-wrap items-center justify-end gap-2">
              <AiCreationFooter drafts={drafts} onCreate={() => void createDrafts()} />
            </div>
          )
        ) : (
          <div className="flex items-center justify-end gap-2">
            {(saving.error || saving.isGone || hasUnseen) && (
              <StatusMessage tone="error" className="me-auto">
                {saving.error ?? t(saving.isGone ? 'assets.workbench.isGone' : 'common.unseen')}
              </StatusMessage>
            )}
            <Button variant="ghost" label={t('common.cancel')} isDisabled={isPending} onClick={leave} />
            <Button
              variant="primary"
              type="submit"
              form={formId}
              label={t(
                saving.isGone ? 'assets.workbench.createAgain' : record ? 'common.save' : 'common.create',
              )}
              isLoading={isPending}
            />
          </div>
        )
      }
    >
      {!record && (
        <SegmentedControl
          label={t('assets.aiCreate.mode')}
          value={isDrafting ? 'drafts' : 'form'}
          isDisabled={isPending || drafts.isGenerating}
          onChange={(mode) => setDrafting(mode === 'drafts')}
          className="mb-4"
        >
          <SegmentedControlItem
            value="form"
            data-tour={TOUR_TARGETS.assetModeManual}
            label={t('assets.aiCreate.byHand')}
          />
          <SegmentedControlItem value="drafts" icon={Sparkles} label={t('assets.aiCreate.fromDescription')} />
        </SegmentedControl>
      )}
      <RestoredNotice form={isDrafting ? drafts : kept} />
      {isDrafting && (
        <AiCreationPanel
          ref={draftsForm}
          drafts={drafts}
          tagSuggestions={tagSuggestions}
          neighbours={
            project ? assets : assets.filter(({ projectId }) => !projectId || projectId === draftsNovelId)
          }
        >
          <NovelChoice
            project={project}
            novels={novels}
            value={draftsNovelId}
            isDisabled={isPending}
            onChange={setDraftsNovelId}
          />
        </AiCreationPanel>
      )}
      <form
        id={formId}
        onSubmit={(event) => void submit(event)}
        className={
          isDrafting ? 'hidden' : 'grid gap-x-6 gap-y-8 @min-[900px]:grid-cols-[minmax(0,1fr)_384px]'
        }
      >
        <div className="flex min-w-0 flex-col gap-6">
          <AssetFormIdentityFields
            {...fields}
            cover={cover}
            storedCover={record?.asset.coverImage}
            canChangeKind={record !== undefined}
            tagSuggestions={tagSuggestions}
          />
          <AssetFormCoreFields {...fields} unseen={unseen} hasSupplement={record !== undefined} />
        </div>
        <div className="flex min-w-0 flex-col gap-6 border-(--color-border) @min-[900px]:border-s @min-[900px]:ps-6">
          <AssetFormContinuityFields
            {...fields}
            opened={opened}
            record={record}
            project={project}
            novels={novels}
            assets={assets}
            language={language}
          />
        </div>
      </form>
      {question}
    </TaskDialog>
  )
}
