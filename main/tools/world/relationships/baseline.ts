import { type Connection, statement } from '../../../runtime/index.ts'

/**
 * Another one whenever the relationship was written. Null for one that chapters have changed since, or that never held from
 * the beginning: only its history can be corrected.
 */
export function baselineRevision(
  connection: Connection,
  projectId: string,
  relationRef: string,
): string | null {
  const changes = statement(
    connection,
    `SELECT id, version, source_chapter_id AS chapterId, action FROM asset_relation_changes
     WHERE project_id = ? AND relation_ref = ? AND deleted_at IS NULL LIMIT 2`,
  ).all(projectId, relationRef) as {
    id: string
    version: number
    chapterId: string | null
    action: string
  }[]
  const [only, another] = changes
  if (!only || another || only.chapterId !== null || only.action !== 'set') return null
  return `${only.id}:${only.version}`
}
