/*
 * Lets an author plan a new chapter or change the plan of an existing one, with the same fields
 * for both. What is filled in lives in a kept form, and `OutlineDialog` calls `change` or `create`
 * depending on whether a chapter was given. A change sends only the fields that differ, along with
 * what they were before. A creation also catches what is typed while it runs and hands it to
 * `onSaved`, or puts it into the outline if the chapter could not be made.
 */
import {
  type ChapterDetail,
  type ChapterSummary,
  type OutlineNode,
  USUAL_CHAPTER_WORD_COUNT,
} from '../../../../../shared/novel/index.ts'
import { quillVane, Selector, Textarea, useTranslation, useUnsavedForm } from '../../../../shell/index.ts'
import { catchKeys } from '../../early-keys.ts'
import { OutlineDialog, TitleField, withPlannedWords, WordsField } from './outline-dialog.tsx'

interface ChapterDialogProps {
  projectId: string
  /** The chapter to change; without it a new one is planned. */
  chapter?: ChapterSummary
  volumes: readonly Pick<OutlineNode, 'id' | 'title'>[]
  /** That of the chapter beside which the dialog stands: a new one is planned there first. */
  shownVolumeId?: string
  /** `typedOn` answers what the author has typed since, which belongs into a new chapter. */
  onSaved: (chapter: ChapterDetail, typedOn: () => Promise<string>) => Promise<void>
  onClose: () => void
}

/**
 * The selector needs a string, so this one stands for a null volume and is turned back into null
 * when chosen.
 */
const LATEST_VOLUME = 'none'
const WORDS = { usual: USUAL_CHAPTER_WORD_COUNT, least: 500 }

export function ChapterDialog({
  projectId,
  chapter,
  volumes,
  shownVolumeId,
  onSaved,
  onClose,
}: ChapterDialogProps) {
  const { t } = useTranslation()
  /** Null stands for the latest one. */
  const knownVolume = (wanted: string | null | undefined) =>
    volumes.find(({ id }) => id === wanted)?.id ?? null
  // Serves for the first fields and again for the chapter as read anew during a save, so both are
  // compared in the same shape. A stored count of 0 becomes the usual one, and the cast lets the
  // field be emptied to null.
  const planOf = (stored: ChapterSummary | undefined) => ({
    title: stored?.title ?? '',
    volumeId: knownVolume(stored ? stored.volumeId : shownVolumeId),
    estimatedWordCount: (stored?.estimatedWordCount || WORDS.usual) as number | null,
    outlineSummary: stored?.outlineSummary ?? '',
  })
  // Outlines are named here so that one changed by others is shown to the author before it is
  // overwritten. The key is the chapter's id, or the project's for a new one.
  const form = useUnsavedForm(`quillVane_chapterPlan:${chapter?.id ?? projectId}`, planOf(chapter), [
    'outlineSummary',
  ])
  const { title, estimatedWordCount, outlineSummary } = form.fields
  const chosenId = form.fields.volumeId
  // The one that was chosen may be gone by now, and would be refused.
  const volumeId = chosenId === null ? null : (knownVolume(chosenId) ?? knownVolume(chapter?.volumeId))

  const change = ({ id }: ChapterSummary) =>
    form.save(
      async (changes, before) => {
        // The volume is sent only if it was changed, and then as the one that still exists instead
        // of the raw choice.
        const plan = { ...changes, ...(changes.volumeId !== undefined && { volumeId }) }
        const saved = await quillVane.updateChapter({ id, ...withPlannedWords(plan, WORDS), before })
        // Keys are caught only while a chapter is being created, so there is nothing to hand on.
        await onSaved(saved, async () => '')
        return saved
      },
      async () => planOf((await quillVane.getChapter({ id })) ?? undefined),
    )
  // Catching starts before the request, so that nothing typed while it runs is lost. It finishes
  // through `typedOn` on success, or through `stop` on failure.
  const create = async (dialog: HTMLElement) => {
    const keys = catchKeys(dialog, t('common.loading'))
    try {
      const plan = withPlannedWords({ title, outlineSummary, estimatedWordCount }, WORDS)
      // Without a volume the property is left out altogether, which leaves the chapter to the
      // latest one.
      const saved = await quillVane.createChapter({ projectId, ...plan, ...(volumeId && { volumeId }) })
      await onSaved(saved, async () => (await keys.end()).text)
      return saved
    } catch (error) {
      const text = keys.stop()
      // Here the author finds it again.
      if (text) form.change({ outlineSummary: outlineSummary === '' ? text : `${outlineSummary}\n${text}` })
      // Thrown on so that `OutlineDialog` shows its message and stays open.
      throw error
    }
  }
  return (
    <OutlineDialog
      title={t(chapter ? 'editor.chapter.editTitle' : 'editor.chapter.createTitle')}
      submitLabel={t(chapter ? 'common.save' : 'editor.chapter.createButton')}
      form={form}
      failureKey={chapter ? 'editor.chapter.saveFailed' : 'editor.chapter.createFailed'}
      hasWritten={form.changes.outlineSummary !== undefined}
      save={(dialog) => (chapter ? change(chapter) : create(dialog))}
      onClose={onClose}
    >
      <TitleField
        label={t('editor.chapter.titleLabel')}
        placeholder={t('editor.chapter.titlePlaceholder')}
        value={title}
        onChange={(value) => form.change({ title: value })}
      />
      <div className="grid grid-cols-2 gap-4">
        <Selector
          label={t('editor.chapter.volumeLabel')}
          width="100%"
          value={volumeId ?? LATEST_VOLUME}
          options={[
            { value: LATEST_VOLUME, label: t('editor.chapter.noVolume') },
            ...volumes.map(({ id, title: label }) => ({ value: id, label })),
          ]}
          onChange={(value) => form.change({ volumeId: value === LATEST_VOLUME ? null : value })}
        />
        <WordsField
          projectId={projectId}
          least={WORDS.least}
          value={estimatedWordCount}
          onChange={(value) => form.change({ estimatedWordCount: value })}
        />
      </div>
      <Textarea
        label={t('editor.chapter.outlineLabel')}
        placeholder={t('editor.chapter.outlinePlaceholder')}
        width="100%"
        autoSize
        value={outlineSummary}
        unseen={form.unseen.outlineSummary}
        onChange={(value) => form.change({ outlineSummary: value })}
      />
    </OutlineDialog>
  )
}
