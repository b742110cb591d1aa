import { useCallback, useEffect, useMemo, useState } from 'react'
import type { OpenChapter } from '../../../../shared/novel/index.ts'
import { findChapterWrittenLast, quillVane, useAppStore, useRead } from '../../../shell/index.ts'
import type { WrittenChapters } from './use-written-chapters.ts'

export interface ShownChapter {
  id: string | undefined
  /** Absent until the novel's chapters have been read. */
  chapter: OpenChapter | undefined
  /** Somebody else has deleted it. Its text stays on the screen until the author leaves it. */
  isDeleted: boolean
  select: (chapterId: string | null) => void
}

/** For the moment in which a chapter's own plan is still on its way. */
const NO_PLAN = { outlineSummary: '', estimatedWordCount: 0, povType: 'unset', povAssetId: null } as const

/** The chapter on the paper. The novel opens there again. */
export function useShownChapter(
  projectId: string,
  { chapters, isCurrent }: Pick<WrittenChapters, 'chapters' | 'isCurrent'>,
): ShownChapter {
  const selectedId = useAppStore(({ selectedChapterId }) => selectedChapterId)
  const setSelectedId = useAppStore(({ setSelectedChapterId }) => setSelectedChapterId)
  const isDeleted = useAppStore(
    ({ remoteChapterClosure }) => selectedId !== null && remoteChapterClosure?.chapterId === selectedId,
  )
  const found = chapters.find(({ id }) => id === selectedId)
  const { value: plan } = useRead(
    `chapter plan:${selectedId}`,
    () => quillVane.getChapterSummary({ id: selectedId! }),
    { shows: ['outline'], projectId, isEnabled: selectedId !== null },
  )
  const chapter = useMemo(
    () => found && { ...NO_PLAN, ...plan, ...found, projectId },
    [found, plan, projectId],
  )
  const [lastChapter, setLastChapter] = useState(chapter)
  if (chapter && chapter !== lastChapter) setLastChapter(chapter)

  const isMissing = isCurrent && !found && !isDeleted
  useEffect(() => {
    if (!isMissing) return
    const resume = async () => {
      // Without it the first chapter will do.
      const place = await quillVane.getProjectOpenState(projectId).catch(() => null)
      const find = (wanted: string | null | undefined) => chapters.find(({ id }) => id === wanted)
      const last =
        find(place?.lastOpenChapterId) ??
        find(await findChapterWrittenLast(projectId).catch(() => undefined)) ??
        chapters[0]
      if (useAppStore.getState().selectedChapterId === selectedId) setSelectedId(last?.id ?? null)
    }
    void resume()
  }, [isMissing, chapters, selectedId, projectId, setSelectedId])

  const foundId = found?.id
  useEffect(() => {
    if (foundId === undefined) return
    quillVane.updateProjectOpenState({ projectId, lastOpenChapterId: foundId }).catch(() => {
      // Only where the novel opens next time depends on it.
    })
  }, [projectId, foundId])

  return {
    id: isMissing ? undefined : (selectedId ?? undefined),
    chapter: chapter ?? (lastChapter?.id === selectedId ? lastChapter : undefined),
    isDeleted,
    select: useCallback((chapterId) => setSelectedId(chapterId), [setSelectedId]),
  }
}
