import { type Connection, statement } from '../runtime/index.ts'

// Which assets a novel may speak of: those it owns, and those it has a live link to. An event that came back with
// its chapter is owned without a link, so asking for the link alone would lose it.

/** Holds for a row of `assets` that is live and visible in the novel `@projectId`. Asks about one asset at a time. */
export const VISIBLE_IN_PROJECT = `(
  assets.deleted_at IS NULL AND (
    assets.project_id = @projectId OR EXISTS (
      SELECT 1 FROM project_assets link
      WHERE link.asset_id = assets.id AND link.project_id = @projectId AND link.deleted_at IS NULL
    )
  )
)`

/**
 * Reads these columns of all of them. The novel's own assets are most of what it has, so only the others among its links
 * are looked up one by one.
 */
export const selectInProject = (columns: string): string => `
  SELECT ${columns} FROM assets WHERE project_id = @projectId AND deleted_at IS NULL
  UNION ALL
  SELECT ${columns} FROM assets WHERE ${VISIBLE_IN_PROJECT} AND id IN (
    SELECT asset_id FROM project_assets WHERE project_id = @projectId
    EXCEPT SELECT id FROM assets WHERE project_id = @projectId AND deleted_at IS NULL
  )`

export interface ProjectAsset {
  id: string
  name: string
  type: string
}

export function findProjectAsset(
  connection: Connection,
  projectId: string,
  assetId: string,
): ProjectAsset | null {
  const row = statement(
    connection,
    `SELECT id, name, type FROM assets WHERE id = @assetId AND ${VISIBLE_IN_PROJECT}`,
  ).get({ projectId: projectId.trim(), assetId: assetId.trim() }) as ProjectAsset | undefined
  return row ?? null
}

export function findProjectCharacter(
  connection: Connection,
  projectId: string,
  assetId: string,
): { id: string; name: string } | null {
  const asset = findProjectAsset(connection, projectId, assetId)
  return asset?.type === 'character' ? { id: asset.id, name: asset.name } : null
}

export const isAssetVisibleInProject = (
  { database, projectId }: { database: Connection; projectId: string },
  assetId: string,
): boolean => findProjectAsset(database, projectId, assetId) !== null
