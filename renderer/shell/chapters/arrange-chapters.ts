import {
  type ChapterHeading,
  type ChapterSummary,
  numberOf,
  numberWanted,
  type OutlineNode,
  type VolumeHeading,
} from '../../../shared/novel/index.ts'

interface VolumeGroup<Chapter, Volume> {
  volume: Volume
  chapters: Chapter[]
}

export interface ChapterArrangement<Chapter = ChapterHeading, Volume = VolumeHeading> {
  /** Chapters without a volume of this novel. */
  loose: Chapter[]
  volumes: VolumeGroup<Chapter, Volume>[]
}

/** The chapters, which come as they are read, under their volumes. */
export function arrangeChapters(
  chapters: readonly ChapterSummary[],
  outlineNodes: readonly OutlineNode[],
): ChapterArrangement<ChapterSummary, OutlineNode> {
  const volumes = outlineNodes
    .filter(({ nodeType }) => nodeType === 'volume')
    .toSorted((one, other) => one.orderIndex - other.orderIndex)
    .map((volume): VolumeGroup<ChapterSummary, OutlineNode> => ({ volume, chapters: [] }))
  const groups = new Map(volumes.map((group) => [group.volume.id, group.chapters]))
  const loose: ChapterSummary[] = []
  for (const chapter of chapters) (groups.get(chapter.volumeId) ?? loose).push(chapter)
  return { loose, volumes }
}

/** Keeps the chapters whose title holds the query, or whose number it is, and every volume. */
export function filterChapters({ loose, volumes }: ChapterArrangement, query: string): ChapterArrangement {
  if (!query.trim()) return { loose, volumes }
  const wanted = query.toLowerCase()
  const number = numberWanted(query)
  const matching = (chapters: readonly ChapterHeading[]) =>
    chapters.filter(
      (chapter) =>
        chapter.title.toLowerCase().includes(wanted) || (number !== null && numberOf(chapter) === number),
    )
  return {
    loose: matching(loose),
    volumes: volumes.map(({ volume, chapters }) => ({ volume, chapters: matching(chapters) })),
  }
}

/** The chapters from the first row of the tree to the last. */
export const chaptersInOrder = ({ loose, volumes }: ChapterArrangement): ChapterHeading[] => [
  ...loose,
  ...volumes.flatMap(({ chapters }) => chapters),
]
