import { useMemo } from 'react'
import type { NovelContents } from '../../../../shared/novel/index.ts'
import { useChapterTitles } from '../../chapters/use-novel-contents.ts'

/** The chapters of a novel in a line, from the first to the last that has a text. */
export interface StoryAxis {
  /** The number of the last written chapter. */
  end: number
  volumes: { id: string; title: string; from: number }[]
  /** Where on the line a chapter stands, from 0 to 100. */
  placeOf: (chapterOrder: number) => number
}

export function useStoryAxis(projectId: string): StoryAxis {
  const { value: contents } = useChapterTitles(projectId)
  return useMemo(() => axisOf(contents), [contents])
}

function axisOf(contents: NovelContents | undefined): StoryAxis {
  const groups = contents?.volumes ?? []
  const chapters = [...(contents?.loose ?? []), ...groups.flatMap((group) => group.chapters)]
  const end = chapters.reduce(
    (last, { orderIndex, wordCount }) => (wordCount > 0 ? Math.max(last, orderIndex) : last),
    1,
  )
  const volumes = groups.flatMap(({ volume: { id, title }, chapters: [first] }) =>
    first && first.orderIndex <= end ? [{ id, title, from: first.orderIndex }] : [],
  )
  return {
    end,
    volumes,
    placeOf: (order) => (end === 1 ? 0 : (Math.min(order - 1, end - 1) / (end - 1)) * 100),
  }
}
