import { Button, showWholeWhenCutOff } from '../../../kit/index.ts'
import {
  ChapterClosureBanner,
  quillVane,
  StatusMessage,
  useAction,
  useMissingNovel,
  useTranslation,
} from '../../../shell/index.ts'
import { noteRestored } from '../chapter-places.ts'

interface DeletedChapterNoticeProps {
  projectId: string
  chapterId: string
  /** It comes back under another id, unless it has come back by itself. */
  onRestored: (chapterId: string) => Promise<void>
}

/** Somebody else has deleted the chapter on the paper. */
export function DeletedChapterNotice({ projectId, chapterId, onRestored }: DeletedChapterNoticeProps) {
  const { t } = useTranslation()
  const restoring = useAction(async () => {
    const restored = await quillVane.restoreChapterRecovery({ id: chapterId })
    noteRestored(restored.chapterId, chapterId)
    await onRestored(restored.chapterId)
  }, 'trash.recoveryRestoreFailed')
  // That is said of the whole novel then, and nothing can be restored.
  if (useMissingNovel(projectId) === 'gone') return null
  return (
    <ChapterClosureBanner>
      <StatusMessage
        tone="warning"
        action={<Button variant="ghost" size="sm" label={t('trash.restore')} clickAction={restoring.run} />}
      >
        <span className="block truncate" onPointerEnter={showWholeWhenCutOff}>
          {restoring.error ?? t('editor.chapter.deletedRemotely')}
        </span>
      </StatusMessage>
    </ChapterClosureBanner>
  )
}
