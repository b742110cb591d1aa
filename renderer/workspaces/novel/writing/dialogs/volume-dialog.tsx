/*
 * Lets an author plan a new volume of a novel or change one that is stored, in a single form for
 * both. Whether `volume` is given decides everything that differs: the starting values, the key of
 * the draft, the captions and which request is sent. The fields come from `useUnsavedForm`, and
 * each input reports its edits back through `form.change`. On saving, both ways pass the planned
 * words through `withPlannedWords` and end in the same `save`, which tells the caller before it
 * answers.
 */
import type { OutlineNode } from '../../../../../shared/novel/index.ts'
import { quillVane, Textarea, useNovel, useTranslation, useUnsavedForm } from '../../../../shell/index.ts'
import { OutlineDialog, TitleField, withPlannedWords, WordsField } from './outline-dialog.tsx'

interface VolumeDialogProps {
  projectId: string
  /** The volume to change; without it a new one is planned. */
  volume?: OutlineNode
  onSaved: (volume: OutlineNode) => Promise<void>
  onClose: () => void
}

/**
 * Serves both as the floor and as the step of the usual volume: 320,000 words make 64,000 a
 * volume, rounded to 60,000. A novel of 0 words still gets 10,000.
 */
const LEAST_WORDS = 10_000

/** A novel has some five volumes. */
const usualVolume = (novelWords: number) =>
  Math.max(LEAST_WORDS, Math.round(novelWords / 5 / LEAST_WORDS) * LEAST_WORDS)

/**
 * The word count uses `||` where the texts use `??`, so a stored 0 gives way to the usual count
 * while an empty title stays empty. The cast lets the field hold null as well.
 */
const planOf = (stored: OutlineNode | undefined, usual: number) => ({
  title: stored?.title ?? '',
  estimatedWordCount: (stored?.estimatedWordCount || usual) as number | null,
  summary: stored?.summary ?? '',
})

export function VolumeDialog({ projectId, volume, onSaved, onClose }: VolumeDialogProps) {
  const { t } = useTranslation()
  const novel = useNovel(projectId).value
  // Until the novel is known its length counts as 0, and `usual` is then the least, 10,000.
  const words = { usual: usualVolume(novel?.estimatedWordCount ?? 0), least: LEAST_WORDS }
  // A stored volume has a draft under its own id. A new one has none yet, so it goes by the
  // project's id, and there is one draft of a new volume per project.
  const form = useUnsavedForm(
    `quillVane_volumePlan:${volume?.id ?? projectId}`,
    planOf(volume, words.usual),
    ['summary'],
  )
  const { title, estimatedWordCount, summary } = form.fields

  // If the write fails, `onSaved` is not called and the failure goes on to whoever called.
  // Otherwise the result waits until `onSaved` is through as well.
  const save = async (writing: Promise<OutlineNode>) => {
    const saved = await writing
    await onSaved(saved)
    return saved
  }
  // Only the changed fields are sent, together with `before`, which the form hands over. The
  // second function reads the volume afresh from the project's outline; if it is no longer there,
  // `planOf` answers with a blank plan of the usual length.
  const change = ({ id }: OutlineNode) =>
    form.save(
      (changes, before) =>
        save(quillVane.updateOutlineNode({ id, ...withPlannedWords(changes, words), before })),
      async () =>
        planOf(
          (await quillVane.listOutlineNodes(projectId)).find((node) => node.id === id),
          words.usual,
        ),
    )
  const create = () => {
    // There is nothing stored to compare with, so the whole plan is sent and not just what was
    // changed.
    const plan = withPlannedWords({ title, summary, estimatedWordCount }, words)
    return save(quillVane.createOutlineNode({ projectId, nodeType: 'volume', ...plan }))
  }
  return (
    <OutlineDialog
      title={t(volume ? 'editor.volume.editTitle' : 'editor.volume.createTitle')}
      submitLabel={t(volume ? 'common.save' : 'editor.chapter.createButton')}
      form={form}
      failureKey={volume ? 'editor.chapter.saveFailed' : 'editor.volume.createFailed'}
      hasWritten={form.changes.summary !== undefined}
      save={() => (volume ? change(volume) : create())}
      onClose={onClose}
    >
      <TitleField
        label={t('editor.volume.titleLabel')}
        placeholder={t('editor.volume.titlePlaceholder')}
        value={title}
        onChange={(value) => form.change({ title: value })}
      />
      <WordsField
        projectId={projectId}
        least={words.least}
        value={estimatedWordCount}
        onChange={(value) => form.change({ estimatedWordCount: value })}
      />
      <Textarea
        label={t('editor.volume.summaryLabel')}
        placeholder={t('editor.volume.summaryPlaceholder')}
        width="100%"
        autoSize
        value={summary}
        unseen={form.unseen.summary}
        onChange={(value) => form.change({ summary: value })}
      />
    </OutlineDialog>
  )
}
