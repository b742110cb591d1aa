import { useMemo } from 'react'
import type { NovelContents } from '../../../shared/novel/index.ts'
import { useChapterTitles } from '../../shell/index.ts'

/** The chapters of a novel in a line, from the first to the last that has a text. */
export interface StoryAxis {
  /** The number of the last written chapter. */
  end: number
  /** Where that one stands. */
  now: number
  volumes: { id: string; title: string; from: number }[]
  /** Where on the line a chapter stands, from 0 to 100. */
  placeOf: (chapterOrder: number) => number
}

/** Of what is still to be written, a line shows no more than this part of what is. */
const AHEAD = 0.12

/** With `until`, the line leaves room for chapters up to that one. */
export function useStoryAxis(projectId: string, until = 0): StoryAxis {
  const { value: contents } = useChapterTitles(projectId)
  return useMemo(() => axisOf(contents, until), [contents, until])
}

function axisOf(contents: NovelContents | undefined, until: number): StoryAxis {
  const groups = contents?.volumes ?? []
  const chapters = [...(contents?.loose ?? []), ...groups.flatMap((group) => group.chapters)]
  const end = chapters.reduce(
    (last, { orderIndex, wordCount }) => (wordCount > 0 ? Math.max(last, orderIndex) : last),
    1,
  )
  const reach = Math.max(end, Math.min(until, end + Math.ceil(end * AHEAD)))
  const volumes = groups.flatMap(({ volume: { id, title }, chapters: [first] }) =>
    first && first.orderIndex <= end ? [{ id, title, from: first.orderIndex }] : [],
  )
  const placeOf = (order: number) => (reach === 1 ? 0 : (Math.min(order - 1, reach - 1) / (reach - 1)) * 100)
  return { end, now: reach === end ? 100 : placeOf(end), volumes, placeOf }
}
