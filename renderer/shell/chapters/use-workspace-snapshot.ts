import { useMemo } from 'react'
import type { ChapterSummary, ProjectRecord } from '../../../shared/novel/index.ts'
import { useRead } from '../data/use-read.ts'
import { quillVane } from '../quill-vane.ts'
import { arrangeChapters, type ChapterArrangement, chaptersInOrder } from './arrange-chapters.ts'

export interface WorkspaceSnapshot {
  project: ProjectRecord | undefined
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

/** A novel with its chapters, as they stand now. */
export function useWorkspaceSnapshot(projectId: string): WorkspaceSnapshot {
  const read = useRead(`writing:${projectId}`, () => quillVane.getWritingWorkspaceSnapshot({ projectId }), {
    shows: ['outline'],
    projectId,
  })
  const { value, isLoading, error, refresh } = read

  const arrangement = useMemo(
    () => arrangeChapters(value?.chapters ?? [], value?.outlineNodes ?? []),
    [value],
  )
  return {
    project: value?.project,
    arrangement,
    chapters: useMemo(() => chaptersInOrder(arrangement), [arrangement]),
    resumeChapterId: value?.currentChapter?.id ?? value?.chapters[0]?.id,
    isLoaded: value !== undefined,
    isCurrent: value !== undefined && !isLoading && error === undefined,
    error,
    refresh,
  }
}
