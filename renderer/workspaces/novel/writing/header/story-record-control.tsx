import { BookOpenCheck } from 'lucide-react'
import type { OpenChapter, ContinuitySyncState } from '../../../../../shared/novel/index.ts'
import { Button } from '../../../../kit/index.ts'
import { type MessageKey, quillVane, useRead, useTranslation } from '../../../../shell/index.ts'
import { askAboutChapter } from './ask-about-chapter.ts'

const LABELS: Record<ContinuitySyncState, MessageKey> = {
  never_synced: 'editor.storyRecord.never',
  drifted: 'editor.storyRecord.stale',
  synced: 'editor.storyRecord.synced',
}

/** Says whether the story record knows what the chapter tells, and asks the assistant to bring it up to date. */
export function StoryRecordControl({ chapter }: { chapter: OpenChapter }) {
  const { t } = useTranslation()
  const { id, projectId } = chapter
  const { value: state, refresh } = useRead(
    `chapter-settlement:${id}`,
    () => quillVane.getChapterSettlement({ id }),
    { shows: ['outline', 'ledger'], projectId },
  )

  return (
    // Each key may change the answer, so it is asked for when somebody looks.
    <div onPointerEnter={() => void refresh()} onFocus={() => void refresh()}>
      <Button
        variant="ghost"
        size="sm"
        isIconOnly
        icon={BookOpenCheck}
        label={t(LABELS[state ?? 'never_synced'])}
        onClick={() => askAboutChapter(chapter, t('editor.storyRecord.request'))}
      />
    </div>
  )
}
