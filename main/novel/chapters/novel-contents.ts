/*
 * Builds the contents of one novel from two queries, one for its volumes with their full chapter
 * counts and one for chapter headings in reading order. The headings are then sorted into the
 * lists of their volumes or into a loose list. With a limit only the beginning of the book is
 * read, and volumes behind the last one reached are dropped.
 */
import type { ChapterHeading, NovelContents, VolumeHeading } from '../../../shared/novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { requireText } from '../given-values.ts'
import { getProject, requireProject } from '../projects/index.ts'
import { VOLUME_ORDER, VOLUMES } from './numbering.ts'
import { placeOf } from './place.ts'

/** The novel with its chapters, and no more of each than a row shows: there may be thousands. */
export function getNovelContents(
  connection: Connection,
  input: { projectId: string; limit?: number },
): NovelContents {
  const projectId = requireText(input.projectId, 'Project ID is required for the contents of a novel.')
  requireProject(connection, projectId)
  const project = getProject(connection, projectId)!
  const volumes = listVolumes(connection, projectId).map((volume) => ({
    volume,
    chapters: [] as ChapterHeading[],
  }))
  // Holds the same arrays as volumes, so a push through the map fills the answer.
  const chaptersOf = new Map(volumes.map(({ volume, chapters }) => [volume.id, chapters]))
  const loose: ChapterHeading[] = []
  // Without a limit -1 is bound, which SQLite takes as no limit.
  const rows = listHeadings(connection, projectId, input.limit)
  // The id comes from the joined volume, so it is null also for a chapter whose volume is deleted
  // or belongs to another novel, and that chapter is loose.
  for (const [id, title, orderIndex, wordCount, volumeId] of rows)
    (chaptersOf.get(volumeId ?? '') ?? loose).push({ id, title, orderIndex, wordCount })
  if (rows.length === project.stats.chapterCount) return { project, loose, volumes }
  // Further volumes would look empty.
  const reached = volumes.findLastIndex(({ chapters }) => chapters.length > 0)
  // When only loose chapters were read, reached is -1 and no volume is left.
  return { project, loose, volumes: volumes.slice(0, reached + 1) }
}

const listVolumes = (connection: Connection, projectId: string) =>
  connection
    .prepare(
      `SELECT volumes.id, volumes.title, coalesce(counted.chapters, 0) AS chapterCount
       FROM ${VOLUMES} LEFT JOIN (
         SELECT volume_id, count(*) AS chapters FROM chapters
         WHERE project_id = @projectId AND deleted_at IS NULL GROUP BY volume_id
       ) AS counted ON counted.volume_id = volumes.id
       ORDER BY ${VOLUME_ORDER}`,
    )
    .all({ projectId }) as VolumeHeading[]

/**
 * Rows come raw, as arrays, so this order must match the columns of the SELECT below.
 */
type HeadingRow = [id: string, title: string, orderIndex: number, wordCount: number, volumeId: string | null]

/** Those without a volume first. */
const listHeadings = (connection: Connection, projectId: string, limit = -1) =>
  connection
    .prepare(
      `SELECT chapters.id, chapters.title, chapters.order_index, coalesce(chapters.word_count, 0), volumes.id
       FROM chapters LEFT JOIN ${VOLUMES} ON volumes.id = chapters.volume_id
       WHERE chapters.project_id = @projectId AND chapters.deleted_at IS NULL
       ORDER BY volumes.id IS NOT NULL, ${VOLUME_ORDER}, ${placeOf('chapters')}
       LIMIT @limit`,
    )
    .raw()
    .all({ projectId, limit }) as HeadingRow[]
