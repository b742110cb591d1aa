import { useEffect, useMemo } from 'react'
import type { ChapterSummary } from '../../../../shared/novel/index.ts'
import { NOVEL_CHANGES, quillVane, useAppStore, useRead } from '../../../shell/index.ts'
import { arrangeChapters, type ChapterArrangement, chaptersInOrder } from './tree/arrange-chapters.ts'

export interface WorkspaceSnapshot {
  arrangement: ChapterArrangement
  /** From the first row of the tree to the last. */
  chapters: readonly ChapterSummary[]
  /** Where writing goes on when nobody has chosen. */
  resumeChapterId: string | undefined
  isLoaded: boolean
  /** Loaded, and nothing newer on its way. */
  isCurrent: boolean
  /** Of the latest attempt; what an earlier one has brought stays. */
  error: unknown
  refresh: () => Promise<void>
}

/** What stands around the chapter that is written. */
export function useWorkspaceSnapshot(projectId: string): WorkspaceSnapshot {
  const read = useRead(`writing:${projectId}`, () => quillVane.getWritingWorkspaceSnapshot({ projectId }), {
    refetchOn: NOVEL_CHANGES,
  })
  const { value, isLoading, error, refresh } = read
  const closedAt = useAppStore(({ remoteChapterClosure }) => remoteChapterClosure?.at)
  const writtenAt = useAppStore(({ chapterContentWriteSignal }) => chapterContentWriteSignal?.at)
  useEffect(() => {
    if (closedAt !== undefined || writtenAt !== undefined) void refresh()
  }, [closedAt, writtenAt, refresh])

  const arrangement = useMemo(
    () => arrangeChapters(value?.chapters ?? [], value?.outlineNodes ?? []),
    [value],
  )
  return {
    arrangement,
    chapters: useMemo(() => chaptersInOrder(arrangement), [arrangement]),
    resumeChapterId: value?.currentChapter?.id ?? value?.chapters[0]?.id,
    isLoaded: value !== undefined,
    isCurrent: value !== undefined && !isLoading && error === undefined,
    error,
    refresh,
  }
}
