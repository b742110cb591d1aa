/*
 * Gathers the data for a novel's home page over a single connection. The project is looked up
 * first, so a blank or unknown id throws before any list is read. The asset list serves twice, as
 * part of the answer and as the source of the default centre of the relationship graph. A failure
 * to build the graph is logged and answered with null, while an error from another lookup reaches
 * the caller.
 */
import type { NovelWorkspaceSnapshot } from '../../../shared/novel/index.ts'
import {
  ASSET_TYPE_LABELS,
  ASSET_TYPES,
  type AssetRelationshipGraph,
  type AssetSummary,
} from '../../../shared/story/index.ts'
import {
  getProject,
  getProjectInstructions,
  getProjectOpenState,
  listActivities,
  listChapters,
  listOutlineNodes,
  requireText,
} from '../../novel/index.ts'
import { type Connection, logErrorMetadata } from '../../runtime/index.ts'
import { getAssetRelationshipGraph, listAssets } from '../assets/index.ts'
import { listAgentMemories } from '../memories/index.ts'

const ACTIVITIES = 10

/** All that the home of a novel shows. */
export function getNovelWorkspaceSnapshot(
  connection: Connection,
  input: { projectId: string; graphCenterAssetId?: string },
): NovelWorkspaceSnapshot {
  const projectId = requireText(input.projectId, 'Project ID is required for workspace snapshot.')
  const project = getProject(connection, projectId)
  if (!project) throw new Error(`Project with ID ${projectId} not found.`)
  const assets = listAssets(connection, { projectId })
  return {
    project,
    chapters: listChapters(connection, projectId),
    outlineNodes: listOutlineNodes(connection, projectId),
    assets,
    assetTypeCounts: countAssets(connection, projectId),
    agentMemories: listAgentMemories(connection, projectId),
    activities: listActivities(connection, projectId, ACTIVITIES),
    openState: getProjectOpenState(connection, projectId),
    relationshipGraph: readGraph(connection, projectId, input.graphCenterAssetId ?? findCenter(assets)?.id),
    projectInstructions: getProjectInstructions(connection, projectId),
  }
}

/** Counts what belongs to the novel; assets that it only borrows are counted where they belong. */
function countAssets(connection: Connection, projectId: string): NovelWorkspaceSnapshot['assetTypeCounts'] {
  // In raw mode a row comes back as an array, here a pair of type and count, which is the shape
  // that `Map` takes.
  const rows = connection
    .prepare(
      `SELECT type, count(*) FROM assets
       WHERE project_id = ? AND deleted_at IS NULL
       GROUP BY type`,
    )
    .raw()
    .all(projectId) as [string, number][]
  const counts = new Map(rows)
  // Going by `ASSET_TYPES` and not by the rows keeps the order fixed and gives a type without
  // assets a count of 0, since `GROUP BY` returns no row for it.
  return ASSET_TYPES.map((type) => ({ type, label: ASSET_TYPE_LABELS[type], count: counts.get(type) ?? 0 }))
}

/**
 * Takes the first character in list order, else the first asset, and is undefined for an empty
 * list.
 */
const findCenter = (assets: readonly AssetSummary[]) =>
  assets.find(({ type }) => type === 'character') ?? assets[0]

/** The home of a novel opens without its graph rather than not at all. */
function readGraph(
  connection: Connection,
  projectId: string,
  centerAssetId: string | undefined,
): AssetRelationshipGraph | null {
  if (centerAssetId === undefined) return null
  try {
    return getAssetRelationshipGraph(connection, { projectId, centerAssetId })
  } catch (error) {
    logErrorMetadata('[workspace-snapshot] Failed to retrieve the relationship graph', error, {
      ids: { centerAssetId },
    })
    // The page gets the same null as for a novel without assets; the log entry tells the two cases
    // apart.
    return null
  }
}
