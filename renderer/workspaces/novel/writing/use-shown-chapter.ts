import { useCallback, useEffect, useState } from 'react'
import type { ChapterSummary } from '../../../../shared/novel/index.ts'
import { quillVane, useAppStore, type WorkspaceSnapshot } from '../../../shell/index.ts'

export interface ShownChapter {
  id: string | undefined
  /** Absent until the novel's chapters have been read. */
  chapter: ChapterSummary | undefined
  /** Somebody else has deleted it. Its text stays on the screen until the author leaves it. */
  isDeleted: boolean
  select: (chapterId: string | null) => void
}

/** The chapter on the paper. The novel opens there again. */
export function useShownChapter(projectId: string, snapshot: WorkspaceSnapshot): ShownChapter {
  const { chapters, resumeChapterId, isCurrent } = snapshot
  const selectedId = useAppStore(({ selectedChapterId }) => selectedChapterId)
  const setSelectedId = useAppStore(({ setSelectedChapterId }) => setSelectedChapterId)
  const isDeleted = useAppStore(
    ({ remoteChapterClosure }) => selectedId !== null && remoteChapterClosure?.chapterId === selectedId,
  )
  const found = chapters.find(({ id }) => id === selectedId)
  const [lastFound, setLastFound] = useState(found)
  if (found && found !== lastFound) setLastFound(found)

  const isMissing = isCurrent && !found && !isDeleted
  useEffect(() => {
    if (isMissing) setSelectedId(resumeChapterId ?? null)
  }, [isMissing, resumeChapterId, setSelectedId])

  const foundId = found?.id
  useEffect(() => {
    if (foundId === undefined) return
    quillVane.updateProjectOpenState({ projectId, lastOpenChapterId: foundId }).catch(() => {
      // Only where the novel opens next time depends on it.
    })
  }, [projectId, foundId])

  return {
    id: isMissing ? undefined : (selectedId ?? undefined),
    chapter: found ?? (lastFound?.id === selectedId ? lastFound : undefined),
    isDeleted,
    select: useCallback((chapterId) => setSelectedId(chapterId), [setSelectedId]),
  }
}
