import { useMemo } from 'react'
import type { ChapterHeading } from '../../../../shared/novel/index.ts'
import {
  type ChapterArrangement,
  chaptersInOrder,
  type Read,
  useChapterTitles,
} from '../../../shell/index.ts'

export interface WrittenChapters extends Pick<Read<unknown>, 'error' | 'refresh'> {
  arrangement: ChapterArrangement
  /** From the first row of the tree to the last. */
  chapters: readonly ChapterHeading[]
  isLoaded: boolean
  /** Loaded, and nothing newer on its way. */
  isCurrent: boolean
}

const NONE: ChapterArrangement = { loose: [], volumes: [] }

/** The chapters of the novel that is being written, as they stand now. */
export function useWrittenChapters(projectId: string): WrittenChapters {
  const { value, isLoading, error, refresh } = useChapterTitles(projectId)
  const arrangement = value ?? NONE
  return {
    arrangement,
    chapters: useMemo(() => chaptersInOrder(arrangement), [arrangement]),
    isLoaded: value !== undefined,
    isCurrent: value !== undefined && !isLoading && error === undefined,
    error,
    refresh,
  }
}
