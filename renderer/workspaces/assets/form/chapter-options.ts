import { useMemo } from 'react'
import type { ChapterSummary } from '../../../../shared/novel/index.ts'
import { chapterName, quillVane, settleEditors, useRead, useTranslation } from '../../../shell/index.ts'

const NONE: readonly ChapterSummary[] = []

/** The chapters of a novel in their order, with what is being written in them now. */
export function useChapters(projectId: string | undefined): readonly ChapterSummary[] {
  const { value = NONE } = useRead(
    `chapters of the story:${projectId ?? ''}`,
    async () => {
      await settleEditors()
      return quillVane.listChapters({ projectId: projectId! })
    },
    { shows: ['outline', 'prose'], projectId, isEnabled: projectId !== undefined },
  )
  return value
}

/** Since before the story, or from one of its chapters on. The empty value stands for the first. */
export function useChapterOptions(chapters: readonly ChapterSummary[]) {
  const { t } = useTranslation()
  return useMemo(
    () => [
      { value: '', label: t('assets.detail.fromStart') },
      ...chapters.map((chapter) => ({ value: chapter.id, label: chapterName(chapter, t) })),
    ],
    [chapters, t],
  )
}
