/*
 * Edits the stored details of a novel, its overview text and its cover in one dialog. Saving
 * writes the changed fields first and the cover second, and closes only when both have worked. A
 * failure at either step leaves the dialog open with its message in the footer. Picking or
 * removing a cover changes nothing on the novel until then, so leaving only has to discard the
 * staged picture and end the form.
 */
import { type FormEvent, useId, useState } from 'react'
import type { ProjectRecord } from '../../../shared/novel/index.ts'
import { Button } from '../../kit/index.ts'
import {
  quillVane,
  RestoredNotice,
  StatusMessage,
  TaskDialog,
  Textarea,
  useAction,
  useLeaving,
  useTranslation,
  useUnsavedForm,
} from '../../shell/index.ts'
import { useCoverCommit } from './cover-picker/use-cover-commit.ts'
import { useStagedImage } from './cover-picker/use-staged-image.ts'
import { NovelFields } from './novel-fields.tsx'
import type { NovelForm } from './novel-form.ts'

interface EditNovelDialogProps {
  project: ProjectRecord
  onClose: () => void
}

/**
 * Picks just the editable fields from a record. The form's starting values and the copy read again
 * during a save both pass through here, so they have the same shape.
 */
const formOf = ({ title, genre, language, estimatedWordCount, description }: ProjectRecord): NovelForm => ({
  title,
  genre,
  language,
  estimatedWordCount,
  description,
})

/** What the shelf says of a novel, and its overview, which the assistant reads and may write, too. */
export function EditNovelDialog({ project, onClose }: EditNovelDialogProps) {
  const { t } = useTranslation()
  const { id } = project
  const form = useUnsavedForm(`quillVane_novel:${id}`, formOf(project), ['description'])
  const { description } = form.fields
  const cover = useStagedImage('project-cover')
  const coverCommit = useCoverCommit()
  // Only a note for the next save. Until then the dialog hides the stored cover, and cancelling
  // leaves it in place.
  const [removesCover, setRemovesCover] = useState(false)
  const formId = useId()

  const close = () => {
    form.end()
    onClose()
  }
  const saving = useAction(async () => {
    // Without changed fields there is nothing to write, and that counts as saved. An edit of the
    // cover alone therefore goes straight on to the cover.
    const saved =
      Object.keys(form.changes).length === 0 ||
      (await form.save(
        (changes, before) => quillVane.updateProjectMetadata({ id, ...changes, before }),
        async () => formOf((await quillVane.getProject({ id })) ?? project),
      ))
    // The cover is not touched unless the fields were saved.
    if (!saved) return
    // A staged picture wins over a removal. An author who removes the old cover and then picks a
    // new one gets a single commit, with no removal before it.
    if (cover.staged) {
      if (!(await coverCommit.run(id, cover.staged.token))) return
    } else if (removesCover) await quillVane.updateProjectCover(id, null)
    // Not leave(), which would discard the staged picture although it now belongs to the novel.
    close()
  }, 'novel.metadata.saveError')
  // Only a changed overview is passed on as something to lose. A new title or cover does not count
  // here.
  const { leave, question } = useLeaving(form.changes.description !== undefined, () => {
    void cover.clear()
    close()
  })
  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (!saving.isPending) void saving.run()
  }
  // One message at a time: a failed save comes first, then a failed cover, then the notice about
  // the overview.
  const trouble = saving.error ?? coverCommit.error ?? (form.unseen.description && t('common.unseen'))
  return (
    <TaskDialog
      isOpen
      size="md"
      purpose={saving.isPending ? 'required' : 'form'}
      title={t('novel.hero.editInfo')}
      closeLabel={t('common.close')}
      onOpenChange={() => {
        if (!saving.isPending) leave()
      }}
      footer={
        <div className="flex items-center justify-end gap-2">
          {trouble && (
            <StatusMessage tone="error" className="me-auto">
              {trouble}
            </StatusMessage>
          )}
          <Button variant="ghost" label={t('common.cancel')} isDisabled={saving.isPending} onClick={leave} />
          <Button
            variant="primary"
            type="submit"
            form={formId}
            label={t('common.save')}
            isLoading={saving.isPending}
          />
        </div>
      }
    >
      <RestoredNotice form={form} />
      <form id={formId} onSubmit={submit}>
        <NovelFields
          form={form.fields}
          change={form.change}
          cover={cover}
          storedCover={{
            url: removesCover ? null : project.coverUrl,
            remove: () => setRemovesCover(true),
          }}
          isDisabled={saving.isPending}
        >
          <Textarea
            label={t('novel.metadata.overview')}
            description={t('novel.metadata.overviewHint')}
            width="100%"
            rows={8}
            value={description}
            unseen={form.unseen.description}
            isDisabled={saving.isPending}
            onChange={(typed) => form.change({ description: typed })}
          />
        </NovelFields>
      </form>
      {question}
    </TaskDialog>
  )
}
