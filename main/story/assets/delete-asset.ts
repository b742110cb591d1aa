/*
 * Removes an asset by tombstoning its row and the rows that hang on it, within a single
 * transaction. Rows found by a query go through one local helper, which also hands them back, so
 * that the relation and state projections can be rebuilt per project for just what was touched.
 * The same env serves the whole run.
 */
import {
  atOneMoment,
  type Connection,
  type Env,
  runInTransaction,
  statement,
  systemEnv,
} from '../../runtime/index.ts'
import { type EntityTable, tombstoneEntity } from '../../sync/outbox/index.ts'
import { rebuildRelationProjection, rebuildStateProjection } from '../ledger/index.ts'
import { leaveAllProjects } from './memberships.ts'
import { DETAIL_TABLES } from './typed-details.ts'

/**
 * Deletes the asset with all that only speaks of it. What others say stays: plotlines, memories and the order of
 * events may still name it. Nothing happens when it is gone already.
 */
export function deleteAsset(
  connection: Connection,
  givenId: string,
  givenEnv: Env = systemEnv,
): { ok: true } {
  const id = givenId.trim()
  const env = atOneMoment(givenEnv)
  runInTransaction(connection, () => {
    // An unknown or already deleted id ends the transaction here with no writes, and the caller
    // still gets ok.
    if (!statement(connection, 'SELECT 1 FROM assets WHERE id = ? AND deleted_at IS NULL').get(id)) return
    const remove = <Row extends { entityId: string }>(
      table: EntityTable,
      columns: string,
      isOfIt: string,
    ) => {
      // Rows are read in full before the first tombstone, since the rebuilds below still need
      // their project, relation and facet.
      const rows = statement(
        connection,
        `SELECT ${columns} FROM ${table} WHERE (${isOfIt}) AND deleted_at IS NULL`,
      ).all({ id }) as Row[]
      for (const { entityId } of rows) tombstoneEntity(connection, table, entityId, env)
      return rows
    }
    tombstoneEntity(connection, 'assets', id, env)
    leaveAllProjects(connection, id, env)
    const relations = remove<{ entityId: string; projectId: string; relationRef: string }>(
      'asset_relation_changes',
      'id AS entityId, project_id AS projectId, relation_ref AS relationRef',
      'source_asset_id = @id OR target_asset_id = @id',
    )
    // Rebuilding comes after the tombstones. With no relations the map is empty and nothing is
    // rebuilt.
    for (const [projectId, rows] of byProject(relations)) {
      const refs = rows.map(({ relationRef }) => relationRef)
      rebuildRelationProjection(connection, projectId, refs, env)
    }
    // Detail rows go by the asset's own id, so no lookup is needed.
    for (const table of DETAIL_TABLES) tombstoneEntity(connection, table, id, env)
    remove('asset_mentions', 'id AS entityId', 'asset_id = @id')
    const states = remove<{ entityId: string; projectId: string; facet: string }>(
      'asset_state_deltas',
      'id AS entityId, project_id AS projectId, facet',
      'asset_id = @id',
    )
    for (const [projectId, rows] of byProject(states)) {
      const keys = rows.map(({ facet }) => ({ assetId: id, facet }))
      rebuildStateProjection(connection, projectId, keys, env)
    }
    remove('claim_stance_changes', 'id AS entityId', 'character_asset_id = @id')
    remove('event_awareness_changes', 'id AS entityId', 'character_asset_id = @id')
    // A link has a two-part key: plotline p1 and asset a1 give p1:a1.
    remove('plotline_asset_links', "plotline_id || ':' || asset_id AS entityId", 'asset_id = @id')
  })
  return { ok: true }
}

function byProject<Row extends { projectId: string }>(rows: readonly Row[]): Map<string, Row[]> {
  const groups = new Map<string, Row[]>()
  // Rows of p1, p2, p1 become two under p1 and one under p2.
  for (const row of rows) groups.set(row.projectId, [...(groups.get(row.projectId) ?? []), row])
  return groups
}
