/*
 * Stores the nodes of a novel's outline as a tree of rows linked by parent_id. A change is written
 * first and then recorded in the sync outbox, and creating or updating ends with a fresh read that
 * is turned into an OutlineNode. Deleting leaves a tombstone, so the queries here skip rows that
 * have deleted_at set. The functions open no transaction themselves, although they take several
 * steps that belong together.
 */
import type {
  CreateOutlineNodeInput,
  OutlineNode,
  OutlineNodeType,
  UpdateOutlineNodeInput,
} from '../../../shared/novel/index.ts'
import { requireSeen } from '../../ipc/index.ts'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { recordEntityCreate, recordEntityUpdate, tombstoneEntity } from '../../sync/outbox/index.ts'
import { reorderChapters } from '../chapters/numbering.ts'
import { requireProjectId, requireText, toPlannedWords } from '../given-values.ts'

interface OutlineNodeRow {
  id: string
  project_id: string
  parent_id: string | null
  chapter_id: string | null
  node_type: OutlineNodeType
  title: string
  summary: string | null
  order_index: number | null
  estimated_word_count: number | null
  status: string | null
  created_at: number
  updated_at: number
}

/**
 * Given to new nodes, and read in place of a status that is null.
 */
const DRAFT = 'draft'

export function listOutlineNodes(connection: Connection, projectId: string): OutlineNode[] {
  // Nodes with the same order_index, which can occur under different parents, come in the order of
  // their creation.
  const rows = connection
    .prepare(
      `SELECT * FROM outline_nodes WHERE project_id = ? AND deleted_at IS NULL
       ORDER BY order_index, created_at`,
    )
    .all(requireProjectId(projectId)) as OutlineNodeRow[]
  return rows.map(nodeFromRow)
}

/** Appends a node to those of its parent, unless a place is given. */
export function createOutlineNode(
  connection: Connection,
  input: CreateOutlineNodeInput,
  env: Env = systemEnv,
): OutlineNode {
  const projectId = requireProjectId(input.projectId)
  const title = requireText(input.title, 'Title cannot be empty.')
  const id = env.uuid()
  // An empty or blank parent is stored as null, which puts the node at the top level.
  const parentId = input.parentId?.trim() || null
  connection
    .prepare(
      `INSERT INTO outline_nodes (
         id, project_id, parent_id, chapter_id, node_type, title, summary, order_index, estimated_word_count,
         status, created_at, updated_at
       ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      id,
      projectId,
      parentId,
      input.chapterId?.trim() || null,
      input.nodeType,
      title,
      input.summary || null,
      input.orderIndex ?? nextOrderIndex(connection, projectId, parentId),
      toPlannedWords(input.estimatedWordCount ?? 0),
      DRAFT,
      env.now(),
      env.now(),
    )
  // Comes after the insert, when the row exists under its new ID.
  recordEntityCreate(connection, 'outline_nodes', id, env)
  const node = findNode(connection, id)
  if (!node) throw new Error('Created outline node could not be read back.')
  return nodeFromRow(node)
}

/** Null sets a field to nothing, an absent field keeps what is stored. */
export function updateOutlineNode(
  connection: Connection,
  givenId: string,
  input: Omit<UpdateOutlineNodeInput, 'id'>,
  env: Env = systemEnv,
): OutlineNode {
  const id = requireText(givenId, 'Outline Node ID is required.')
  const stored = findNode(connection, id)
  if (!stored) throw new Error(`Outline node not found: ${id}`)
  // Compares with the stored row before anything is changed, so a refusal leaves no trace.
  requireSeen(input.before, stored)
  // A default in destructuring applies to undefined only. A given null therefore passes through,
  // and on a chapter node that has a chapter it is refused like any other change.
  const { chapterId = stored.chapter_id } = input
  if (stored.node_type === 'chapter_node' && chapterId !== stored.chapter_id) {
    throw new Error('Chapter outline binding cannot be changed.')
  }
  const {
    summary = stored.summary,
    parentId = stored.parent_id,
    orderIndex = stored.order_index,
    status = stored.status,
  } = input
  connection
    .prepare(
      `UPDATE outline_nodes SET title = ?, summary = ?, chapter_id = ?, parent_id = ?, order_index = ?,
         estimated_word_count = ?, status = ?, updated_at = ?
       WHERE id = ?`,
    )
    .run(
      input.title === undefined ? stored.title : requireText(input.title, 'Title cannot be empty.'),
      summary,
      chapterId,
      parentId,
      orderIndex,
      toPlannedWords(input.estimatedWordCount ?? stored.estimated_word_count ?? 0),
      status,
      env.now(),
      id,
    )
  // Recorded even when the input names nothing: the row was written with a new updated_at, and the
  // outbox gets an operation for it.
  recordEntityUpdate(connection, 'outline_nodes', id, env)
  // Chapters are numbered anew only when the place of the node has changed. The node is read after
  // that.
  if (orderIndex !== stored.order_index) reorderChapters(connection, stored.project_id, env)
  const node = findNode(connection, id)
  if (!node) throw new Error('Updated outline node could not be read back.')
  return nodeFromRow(node)
}

/** Takes a node out of the plan, in a transaction of the caller's. What lay below it moves up to its parent. */
export function deleteOutlineNode(connection: Connection, nodeId: string, env: Env = systemEnv): void {
  const node = findNode(connection, nodeId)
  // A node that is unknown or already has a tombstone is passed over, so deleting twice does
  // nothing the second time.
  if (!node) return
  const children = connection
    .prepare('SELECT id FROM outline_nodes WHERE parent_id = ? AND deleted_at IS NULL')
    .pluck()
    .all(nodeId) as string[]
  // The children move before the tombstone is set, so that none is left pointing at a deleted
  // parent. A child of a top-level node gets null and becomes top-level itself. Each move goes
  // through updateOutlineNode and so is recorded for sync, and since no orderIndex is given the
  // children keep their numbers.
  for (const id of children) updateOutlineNode(connection, id, { parentId: node.parent_id }, env)
  tombstoneEntity(connection, 'outline_nodes', nodeId, env)
}

function findNode(connection: Connection, id: string): OutlineNodeRow | undefined {
  return connection.prepare('SELECT * FROM outline_nodes WHERE id = ? AND deleted_at IS NULL').get(id) as
    | OutlineNodeRow
    | undefined
}

/**
 * Counts among the living nodes of one parent: after 0 and 1 comes 2. With no sibling, max is NULL
 * and NULL + 1 stays NULL, so coalesce makes it 0. A null parent is turned into text on both
 * sides, because in SQL = is never true for NULL.
 */
function nextOrderIndex(connection: Connection, projectId: string, parentId: string | null): number {
  return connection
    .prepare(
      `SELECT coalesce(max(order_index) + 1, 0) FROM outline_nodes
       WHERE project_id = ? AND coalesce(parent_id, '') = ? AND deleted_at IS NULL`,
    )
    .pluck()
    .get(projectId, parentId ?? '') as number
}

/**
 * Number, word count and status may be null in the table but not in the result, where they read as
 * 0, 0 and 'draft'.
 */
function nodeFromRow(row: OutlineNodeRow): OutlineNode {
  return {
    id: row.id,
    projectId: row.project_id,
    parentId: row.parent_id,
    chapterId: row.chapter_id,
    nodeType: row.node_type,
    title: row.title,
    summary: row.summary,
    orderIndex: row.order_index ?? 0,
    estimatedWordCount: row.estimated_word_count ?? 0,
    status: row.status ?? DRAFT,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
  }
}
