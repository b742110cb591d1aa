/*
 * Edits one plotline or creates one, and deletes an existing one after a second question. What is
 * typed goes through an unsaved-form hook, and saving sends the changes together with the version
 * seen last. A refused update is repeated as long as the fields being changed are still as the
 * author knew them; otherwise it ends as a conflict and the dialog stays open. Saving and deletion
 * share the `known` reference, so a conflict in either one moves the version that the next attempt
 * sends. The deletion question loads its own list of effects and cannot be confirmed before that
 * list is there.
 */
import { Trash2 } from 'lucide-react'
import { type FormEvent, useId, useRef, useState } from 'react'
import type { Plotline } from '../../../../../shared/story/index.ts'
import { Button, Switch } from '../../../../kit/index.ts'
import {
  ConfirmDialog,
  ErrorState,
  quillVane,
  RequiredInput,
  RestoredNotice,
  StatusMessage,
  TaskDialog,
  Textarea,
  useAction,
  useLeaving,
  useTranslation,
  useUnsavedForm,
} from '../../../../shell/index.ts'
import { usePlotlineEffects } from '../../../../story/index.ts'

interface PlotlineDialogProps {
  projectId: string
  /** Without it, another one is begun. */
  plotline?: Plotline
  onClose: () => void
}

/**
 * Missing and null texts both become '', so a stored plotline and the fields on the screen can be
 * compared with a plain `!==`.
 */
const formOf = (plotline: Plotline | undefined) => ({
  name: plotline?.name ?? '',
  intentSummary: plotline?.intentSummary ?? '',
  agentGuidance: plotline?.agentGuidance ?? '',
  abandoned: plotline?.abandoned ?? false,
})
type PlotlineForm = ReturnType<typeof formOf>

/**
 * Saving and deletion both end with this error when the stored plotline has moved on; `useAction`
 * then has an error to show in place of a closed dialog.
 */
const conflict = () => Object.assign(new Error('ALREADY_EXISTS'), { code: 'CONFLICT' })

/** What a plotline is called, what it is for, and how the assistant treats it. */
export function PlotlineDialog({ projectId, plotline, onClose }: PlotlineDialogProps) {
  const { t } = useTranslation()
  // An existing plotline keeps its draft under its own id; one that is still to be created uses
  // the id of the project.
  const form = useUnsavedForm(`quillVane_plotline:${plotline?.id ?? projectId}`, formOf(plotline), [
    'name',
    'intentSummary',
    'agentGuidance',
  ])
  const { name, intentSummary, agentGuidance, abandoned } = form.fields
  /** As it was seen last: it is not changed in a state that its author doesn't know. */
  const known = useRef(plotline)
  const formId = useId()
  const close = () => {
    form.end()
    onClose()
  }

  // Repeats the update until it is applied or a field in `before` no longer matches. With version
  // 1 known and version 2 stored, the first round is refused. If just the intent was changed there
  // and the author changed the name, the second round sends version 2 and succeeds.
  const update = async (id: string, changes: Partial<PlotlineForm>, before: Partial<PlotlineForm>) => {
    for (;;) {
      const expectedVersion = known.current!.version
      const result = await quillVane.updatePlotline({ id, expectedVersion, ...changes })
      if (result.status === 'applied') return result.plotline
      // Set before the comparison that may throw: `form.save` is given a reader that takes the
      // stored fields from here, and the next attempt takes its version from here.
      known.current = result.current
      const stored = formOf(result.current)
      // Whatever else was changed there is not written over.
      if (Object.entries(before).some(([field, text]) => text !== stored[field as keyof PlotlineForm]))
        throw conflict()
    }
  }
  // A plotline without an id yet is created from the trimmed fields, with blank texts sent as
  // null. An existing one sends its changes through `update`. A falsy result leaves the dialog
  // open.
  const saving = useAction(async () => {
    const saved = plotline
      ? await form.save(
          (changes, before) => update(plotline.id, changes, before),
          async () => formOf(known.current),
        )
      : await quillVane.createPlotline({
          projectId,
          name: name.trim(),
          intentSummary: intentSummary.trim() || null,
          agentGuidance: agentGuidance.trim() || null,
        })
    if (saved) close()
  }, 'assets.plotlines.saveFailed')
  // A changed intent or guidance is what counts as something to lose here; a changed name or
  // switch is not part of the condition.
  const { leave, question } = useLeaving(
    form.changes.intentSummary !== undefined || form.changes.agentGuidance !== undefined,
    close,
  )
  const submit = (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // Enter in a field also submits, so the guard stands here and not just on the button.
    if (!saving.isPending) void saving.run()
  }
  const [isDeleting, setDeleting] = useState(false)
  // Tries once, unlike `update`. When the plotline has changed, the form catches up and the error
  // is shown in the question; confirming again sends the newer version.
  const deletion = useAction(async (plotlineId: string) => {
    const result = await quillVane.deletePlotline({
      plotlineId,
      expectedVersion: known.current!.version,
    })
    if (result.status === 'applied') return close()
    known.current = result.current
    form.catchUp(formOf(result.current))
    throw conflict()
  }, 'assets.plotlines.deleteFailed')
  // A failed save is told first; without one, a text changed elsewhere that the author has not
  // dealt with is mentioned.
  const trouble = saving.error ?? (Object.keys(form.unseen).length > 0 ? t('common.unseen') : undefined)
  return (
    <TaskDialog
      isOpen
      purpose={saving.isPending ? 'required' : 'form'}
      title={t(plotline ? 'assets.plotlines.editTitle' : 'assets.plotlines.create')}
      closeLabel={t('common.close')}
      onOpenChange={() => {
        // While a save is under way the dialog cannot be left, as its outcome decides whether it
        // closes.
        if (!saving.isPending) leave()
      }}
      footer={
        <div className="flex items-center gap-2">
          {plotline && (
            <Button
              variant="ghost"
              icon={Trash2}
              label={t('common.delete')}
              isDisabled={saving.isPending}
              className="-ms-3"
              onClick={() => setDeleting(true)}
            />
          )}
          <span className="grow">{trouble && <StatusMessage tone="error">{trouble}</StatusMessage>}</span>
          <Button variant="ghost" label={t('common.cancel')} isDisabled={saving.isPending} onClick={leave} />
          <Button
            variant="primary"
            type="submit"
            form={formId}
            label={t(plotline ? 'common.save' : 'common.create')}
            isLoading={saving.isPending}
          />
        </div>
      }
    >
      <RestoredNotice form={form} />
      <form id={formId} className="flex flex-col gap-4" onSubmit={submit}>
        <RequiredInput
          label={t('assets.workbench.nameLabel')}
          width="100%"
          maxLength={500}
          autoComplete="off"
          hasSpellCheck={false}
          hasAutoFocus
          data-autofocus=""
          value={name}
          status={
            form.unseen.name === undefined
              ? undefined
              : { type: 'warning', message: t('common.unseenText', { text: form.unseen.name }) }
          }
          onChange={(typed) => form.change({ name: typed })}
        />
        <Textarea
          label={t('assets.plotlines.intent')}
          width="100%"
          autoSize
          maxLength={10_000}
          value={intentSummary}
          unseen={form.unseen.intentSummary}
          onChange={(typed) => form.change({ intentSummary: typed })}
        />
        <Textarea
          label={t('assets.plotlines.guidance')}
          description={t('assets.plotlines.guidanceHint')}
          width="100%"
          rows={2}
          maxLength={10_000}
          value={agentGuidance}
          unseen={form.unseen.agentGuidance}
          onChange={(typed) => form.change({ agentGuidance: typed })}
        />
        {plotline && (
          <Switch
            label={t('assets.plotlines.abandon')}
            description={t('assets.plotlines.abandonHint')}
            value={abandoned}
            onChange={(given) => form.change({ abandoned: given })}
          />
        )}
      </form>
      {question}
      {plotline && isDeleting && (
        <PlotlineDeletion
          plotline={plotline}
          isPending={deletion.isPending}
          error={deletion.error}
          onConfirm={() => void deletion.run(plotline.id)}
          onCancel={() => {
            // Without this, the old error would still stand there when the question is opened
            // again.
            deletion.clearError()
            setDeleting(false)
          }}
        />
      )}
    </TaskDialog>
  )
}

interface PlotlineDeletionProps {
  plotline: Plotline
  isPending: boolean
  error: string | undefined
  onConfirm: () => void
  onCancel: () => void
}

/** Nothing brings a plotline back, so its author hears what goes with it. */
function PlotlineDeletion({ plotline, isPending, error, onConfirm, onCancel }: PlotlineDeletionProps) {
  const { t } = useTranslation()
  const { value: effects, error: readError, refresh } = usePlotlineEffects(plotline)
  // Adds up the promises over all effects: two effects with 2 and 1 promises give 3. It stays
  // undefined until they are read. An empty list gives 0 and still counts as read, so a plotline
  // without effects can be deleted.
  const promises = effects?.reduce((total, { opensPromises }) => total + opensPromises.length, 0)
  return (
    <ConfirmDialog
      open
      title={t('assets.plotlines.deleteQuestion', { name: plotline.name })}
      description={
        effects && promises !== undefined
          ? t('assets.plotlines.deleteNote', { effects: effects.length, promises })
          : readError === undefined && t('common.loading')
      }
      confirmLabel={t('assets.plotlines.delete')}
      cancelLabel={t('common.cancel')}
      disabled={!effects}
      pending={isPending}
      error={error}
      onConfirm={onConfirm}
      onCancel={onCancel}
    >
      {!effects && readError !== undefined && (
        <ErrorState retry={refresh}>{t('assets.plotlines.loadFailed')}</ErrorState>
      )}
    </ConfirmDialog>
  )
}
