/*
 * Shows a project's resume note in a field that is saved by a button, not by itself. The outer
 * component reads the stored note, and the inner one keeps the edit in an unsaved form under a key
 * of its project. A stored note that changes meanwhile flows into the form only while nothing is
 * edited. Saving sends the new note together with the one it was based on.
 */
import { useEffect } from 'react'
import { Button, Text } from '../../../../kit/index.ts'
import {
  quillVane,
  StatusMessage,
  Textarea,
  useAction,
  useRead,
  useTranslation,
  useUnsavedForm,
} from '../../../../shell/index.ts'

const MAX_LENGTH = 2000

interface WritingResumeNoteProps {
  projectId: string
  language: string
}

/** Where the author wants to go on, in sight when the novel opens. */
export function WritingResumeNote({ projectId, language }: WritingResumeNoteProps) {
  // A project without a state or a note gives an empty string, so undefined is left to mean that
  // nothing has been read.
  const readStored = async () => (await quillVane.getProjectOpenState(projectId))?.writingResumeNote ?? ''
  const { value: stored, error } = useRead(`resume note:${projectId}`, readStored, {
    shows: ['novels'],
    projectId,
  })
  // The key turns from 'true' to 'false' with the first answer, which mounts the field anew. Later
  // answers leave it mounted and reach the form through `catchUp`.
  return (
    <ResumeNoteField
      // It opens with what is stored.
      key={String(stored === undefined)}
      projectId={projectId}
      language={language}
      stored={stored}
      readStored={readStored}
      hasFailed={stored === undefined && error !== undefined}
    />
  )
}

interface ResumeNoteFieldProps extends WritingResumeNoteProps {
  /** Absent until it has been read. */
  stored: string | undefined
  /**
   * Asks the main process again at the time of a save, as `stored` may be older by then.
   */
  readStored: () => Promise<string>
  hasFailed: boolean
}

function ResumeNoteField({ projectId, language, stored, readStored, hasFailed }: ResumeNoteFieldProps) {
  const { t } = useTranslation()
  const form = useUnsavedForm(`quillVane_resumeNote:${projectId}`, { note: stored ?? '' }, ['note'])
  // An empty string counts as a change too, so a note can be cleared.
  const isChanged = form.changes.note !== undefined
  const { catchUp } = form
  // Depends on `stored` alone. If it also ran when `isChanged` turns false, it could put the old
  // text back right after a save, before the new one has been read.
  useEffect(() => {
    // Another window has saved one.
    if (stored !== undefined && !isChanged) catchUp({ note: stored })
    // oxlint-disable-next-line react-hooks/exhaustive-deps
  }, [stored])
  const saving = useAction(
    () =>
      form.save(
        async ({ note }, before) => {
          // Another window has saved the very same.
          if (note === undefined) return
          await quillVane.updateProjectOpenState({
            projectId,
            writingResumeNote: note,
            before: { writingResumeNote: before.note },
          })
        },
        async () => ({ note: await readStored() }),
      ),
    'common.actionFailed',
  )
  const label = t('product.resume.title')
  const isRead = stored !== undefined
  return (
    <section
      aria-label={label}
      className="flex flex-col gap-1 border-t border-(--color-border) px-3 pt-2 pb-3"
    >
      <div className="flex min-h-7 items-center justify-between gap-2">
        <Text type="supporting">{label}</Text>
        <Button
          variant="ghost"
          size="sm"
          className="-me-2"
          label={t(isChanged ? 'product.resume.save' : 'product.resume.saved')}
          isDisabled={!isRead || !isChanged}
          isLoading={saving.isPending}
          onClick={() => {
            // A second click during a save starts no other one.
            if (!saving.isPending) void saving.run()
          }}
        />
      </div>
      <Textarea
        label={label}
        isLabelHidden
        autoSize="short"
        lang={language}
        rows={2}
        maxLength={MAX_LENGTH}
        placeholder={t('product.resume.placeholder')}
        isDisabled={!isRead}
        value={form.fields.note}
        unseen={form.unseen.note}
        onChange={(note) => form.change({ note })}
      />
      <Text type="supporting" as="p">
        {t('product.resume.scope')}
      </Text>
      {(saving.error || hasFailed) && (
        <StatusMessage tone="error">{saving.error ?? t('common.actionFailed')}</StatusMessage>
      )}
    </section>
  )
}
