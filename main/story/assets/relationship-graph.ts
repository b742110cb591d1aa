/*
 * Gathers the assets tied to a center asset within one novel, by a breadth-first walk over its
 * current relations. The walk yields only ids with their steps, and relations; afterwards the ids
 * are read as nodes and filtered by type. Edges are filtered last, against the nodes that
 * remained, so none points at a node the result lacks.
 */
import {
  type AssetGraphInput,
  type AssetGraphNode,
  type AssetRelationshipGraph,
  MAX_GRAPH_EDGES,
  MAX_GRAPH_NODES,
  type RelationSummary,
} from '../../../shared/story/index.ts'
import { refusal } from '../../ipc/index.ts'
import { requireText } from '../../novel/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { listCurrentRelationSummaries } from '../ledger/index.ts'
import { assetTypeFromRow } from './summaries.ts'

const MAX_DEPTH = 5

/** Who is tied to whom around one asset, step by step, in one novel: the given one, else the asset's own. */
export function getAssetRelationshipGraph(
  connection: Connection,
  input: AssetGraphInput,
): AssetRelationshipGraph {
  const centerAssetId = requireText(input.centerAssetId, 'Center asset id is required.')
  const center = readNode(connection, centerAssetId)
  if (!center) throw refusal('gone', `Center asset does not exist: ${centerAssetId}`)
  // Held between 1 and 5: a depth of 0 walks one step, 9 walks five. The result reports this
  // value, not the one asked for.
  const depth = Math.min(Math.max(input.depth ?? 1, 1), MAX_DEPTH)
  const projectId = input.projectId || center.projectId
  const walk = projectId
    ? walkRelations(connection, { ...input, centerAssetId, projectId, depth })
    : { depths: new Map([[centerAssetId, 0]]), edges: [], truncated: false }

  const { assetTypes = [] } = input
  const nodes: AssetGraphNode[] = []
  for (const [id, steps] of walk.depths) {
    const isCenter = id === centerAssetId
    const node = isCenter ? center : readNode(connection, id)
    // The type filter acts after the walk, so a hidden asset still leads on to those behind it.
    // With only characters wanted, character–item–character shows both characters and no edge.
    if (!node || !(isCenter || assetTypes.length === 0 || assetTypes.includes(node.type))) continue
    nodes.push({ ...node, isCenter, depth: steps })
  }
  const shown = new Set(nodes.map(({ id }) => id))
  const edges = walk.edges.filter(
    ({ sourceAssetId, targetAssetId }) => shown.has(sourceAssetId) && shown.has(targetAssetId),
  )
  return { centerAssetId, depth, nodes, edges, truncated: walk.truncated }
}

interface Walk {
  /** Each asset with the step at which it was first reached. */
  depths: Map<string, number>
  edges: RelationSummary[]
  truncated: boolean
}

/** Ends at once when the graph is full, so that what it holds is what lies nearest. */
function walkRelations(
  connection: Connection,
  input: { centerAssetId: string; projectId: string; depth: number; relationTypes?: string[] },
): Walk {
  const depths = new Map([[input.centerAssetId, 0]])
  const edges = new Map<string, RelationSummary>()
  const result = (truncated: boolean): Walk => ({ depths, edges: [...edges.values()], truncated })
  let truncated = false
  let frontier = [input.centerAssetId]
  for (let step = 1; step <= input.depth && frontier.length > 0; step++) {
    const layer = listCurrentRelationSummaries(connection, input.projectId, frontier, input.relationTypes)
    truncated ||= layer.truncated
    frontier = []
    for (const relation of layer.relations) {
      if (edges.has(relation.id)) continue
      // Comes after the check for known relations, so that one met again from its other end does
      // not end a full graph.
      if (edges.size >= MAX_GRAPH_EDGES) return result(true)
      edges.set(relation.id, relation)
      for (const assetId of [relation.sourceAssetId, relation.targetAssetId]) {
        if (depths.has(assetId)) continue
        // The relation is stored by now although this end of it gets no step; the caller's edge
        // filter drops it again.
        if (depths.size >= MAX_GRAPH_NODES) return result(true)
        // Layers are walked in order, so the first step to reach an asset is also its shortest
        // distance.
        depths.set(assetId, step)
        frontier.push(assetId)
      }
    }
  }
  return result(truncated)
}

function readNode(connection: Connection, id: string): Omit<AssetGraphNode, 'isCenter' | 'depth'> | null {
  const row = statement(
    connection,
    `SELECT id, coalesce(project_id, '') AS projectId, type, name FROM assets
     WHERE id = ? AND deleted_at IS NULL`,
  ).get(id) as { id: string; projectId: string; type: string; name: string } | undefined
  return row ? { ...row, type: assetTypeFromRow(row.type) } : null
}
