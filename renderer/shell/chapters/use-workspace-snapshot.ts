import { useMemo } from 'react'
import type { ChapterSummary, OutlineNode, ProjectRecord } from '../../../shared/novel/index.ts'
import { type Read, useRead } from '../data/use-read.ts'
import { quillVane } from '../quill-vane.ts'
import { arrangeChapters, type ChapterArrangement } from './arrange-chapters.ts'

interface WorkspaceSnapshot extends Pick<Read<unknown>, 'error' | 'refresh'> {
  project: ProjectRecord | undefined
  arrangement: ChapterArrangement<ChapterSummary, OutlineNode>
  isLoaded: boolean
}

/** A novel with all that is planned of its volumes and chapters. Who shows no more than titles asks for less. */
export function useWorkspaceSnapshot(projectId: string): WorkspaceSnapshot {
  const { value, error, refresh } = useRead(
    `writing:${projectId}`,
    () => quillVane.getWritingWorkspaceSnapshot({ projectId }),
    { shows: ['outline'], projectId },
  )
  const arrangement = useMemo(
    () => arrangeChapters(value?.chapters ?? [], value?.outlineNodes ?? []),
    [value],
  )
  return { project: value?.project, arrangement, isLoaded: value !== undefined, error, refresh }
}
