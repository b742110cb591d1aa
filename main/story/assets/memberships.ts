import type { AssetLinkType, AssetScope } from '../../../shared/story/index.ts'
import { type Connection, type Env, statement } from '../../runtime/index.ts'
import { tombstoneEntity } from '../../sync/outbox/index.ts'
import { saveRow } from '../synced-row.ts'

// In which novels an asset takes part. One of them may own it: it is named in the asset itself, and with it the
// asset is deleted.

const entityId = (projectId: string, assetId: string): string => `${projectId}:${assetId}`

const MEMBERSHIPS = `
  SELECT project_id AS projectId, link_type AS linkType FROM project_assets
  WHERE asset_id = ? AND deleted_at IS NULL`

export function findLinkType(
  connection: Connection,
  assetId: string,
  projectId: string,
): AssetLinkType | null {
  const stored = statement(connection, `${MEMBERSHIPS} AND project_id = ?`).get(assetId, projectId) as
    | { linkType: AssetLinkType | null }
    | undefined
  return stored?.linkType ?? null
}

export function joinProject(
  connection: Connection,
  asset: { id: string; scope: AssetScope },
  { projectId, linkType }: { projectId: string; linkType: AssetLinkType },
  env: Env,
): void {
  const values = { scope: asset.scope, link_type: linkType }
  saveRow(connection, 'project_assets', entityId(projectId, asset.id), { values }, env)
}

export const leaveProject = (connection: Connection, assetId: string, projectId: string, env: Env): void =>
  tombstoneEntity(connection, 'project_assets', entityId(projectId, assetId), env)

export function leaveAllProjects(connection: Connection, assetId: string, env: Env): void {
  const memberships = statement(connection, MEMBERSHIPS).all(assetId) as { projectId: string }[]
  for (const { projectId } of memberships) leaveProject(connection, assetId, projectId, env)
}

/** Whose an asset is that its own row gives to nobody: the first novel that made it its own. */
export function findOwner(connection: Connection, assetId: string): string | null {
  const owner = statement(
    connection,
    `${MEMBERSHIPS} AND link_type = 'owned' ORDER BY created_at, project_id LIMIT 1`,
  ).get(assetId) as { projectId: string } | undefined
  return owner?.projectId ?? null
}

/** Whether it takes part in a novel beside this one. */
export const hasOtherNovels = (connection: Connection, assetId: string, projectId: string): boolean =>
  statement(connection, `${MEMBERSHIPS} AND project_id <> ? LIMIT 1`).get(assetId, projectId) !== undefined
