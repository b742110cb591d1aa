import { POV_TYPES } from '../../../shared/novel/index.ts'
import type { ChapterOutline } from '../../../shared/novel/index.ts'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { TEXTS } from '../../texts/index.ts'
import { VOLUMES } from '../chapters/numbering.ts'
import { placeOf } from '../chapters/place.ts'
import { toProjectLanguage } from '../projects/project-row.ts'
import { createOutlineNode } from './outline-nodes.ts'

/**
 * The volume that a chapter goes into: the requested one, else the latest, else a new one. Whoever creates
 * or moves chapters asks here, so that none is left without a volume.
 */
export function resolveChapterVolumeId(
  connection: Connection,
  projectId: string,
  requested: string | null | undefined,
  env: Env = systemEnv,
): string {
  const wanted = requested?.trim()
  if (wanted) {
    const find = connection.prepare(
      `SELECT 1 FROM outline_nodes
       WHERE id = ? AND project_id = ? AND node_type = 'volume' AND deleted_at IS NULL`,
    )
    if (!find.get(wanted, projectId)) throw new Error(`Volume does not exist in this project: ${wanted}`)
    return wanted
  }
  const latest = findLatestVolumeId(connection, projectId)
  if (latest) return latest
  const findLanguage = connection.prepare('SELECT language FROM projects WHERE id = ?').pluck()
  const title =
    TEXTS[toProjectLanguage(findLanguage.get(projectId) as string | null | undefined)].novel.firstVolume
  return createOutlineNode(connection, { projectId, nodeType: 'volume', title }, env).id
}

export function findLatestVolumeId(connection: Connection, projectId: string): string | null {
  const id = connection
    .prepare(
      `SELECT id FROM outline_nodes WHERE project_id = ? AND node_type = 'volume' AND deleted_at IS NULL
       ORDER BY order_index DESC, created_at DESC LIMIT 1`,
    )
    .pluck()
    .get(projectId) as string | undefined
  return id ?? null
}

/** The plans of a volume's chapters, in the order of the novel. */
export function listVolumeChapterOutlines(connection: Connection, volumeId: string): ChapterOutline[] {
  // Chapters outside any volume name an empty one, in every novel.
  return volumeId ? listOutlines(connection, 'volume_id = @volumeId', { volumeId }) : []
}

/** Those of chapters whose volume is missing or gone. */
export const listLooseChapterOutlines = (connection: Connection, projectId: string): ChapterOutline[] =>
  listOutlines(
    connection,
    `project_id = @projectId AND NOT EXISTS (SELECT 1 FROM ${VOLUMES} WHERE volumes.id = chapters.volume_id)`,
    { projectId },
  )

function listOutlines(
  connection: Connection,
  which: string,
  given: Record<string, string>,
): ChapterOutline[] {
  const rows = connection
    .prepare(
      `SELECT id, order_index AS orderIndex, title, coalesce(outline_summary, '') AS outlineSummary,
         pov_type AS povType, pov_asset_id AS povAssetId, coalesce(word_count, 0) AS wordCount, version
       FROM chapters WHERE ${which} AND deleted_at IS NULL ORDER BY ${placeOf('chapters')}`,
    )
    .all(given) as (Omit<ChapterOutline, 'povType'> & { povType: string })[]
  return rows.map((row) => ({
    ...row,
    povType: POV_TYPES.find((known) => known === row.povType) ?? 'unset',
  }))
}
