/*
 * Stores which event comes before which, and refuses a pair that would close a circle. Creating
 * looks for repeats and circles only in what `listOrderConstraints` returns, so a constraint with
 * a deleted event cannot block a new one. The check and the insert are separate steps and belong
 * in one transaction, which the request handler provides. Changes are also recorded in the sync
 * outbox, which a bare SQL write would skip.
 */
import type { CreateOrderConstraintInput, OrderConstraint } from '../../../shared/story/index.ts'
import { refusal } from '../../ipc/index.ts'
import { requireText } from '../../novel/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import { recordEntityCreate, tombstoneEntity } from '../../sync/outbox/index.ts'
import { optionalText } from '../given-text.ts'
import { reviseRow } from '../synced-row.ts'
import { wouldCreateCycle } from './order-cycle.ts'

/**
 * Stops before any join or condition, so that the list and the single read can add their own. The
 * aliases give the rows the field names of `OrderConstraint`, to which they are cast without a
 * check.
 */
const CONSTRAINTS = `
  SELECT constraints.id, constraints.project_id AS projectId,
    constraints.before_event_asset_id AS beforeEventAssetId,
    constraints.after_event_asset_id AS afterEventAssetId, constraints.note,
    constraints.created_at AS createdAt, constraints.updated_at AS updatedAt
  FROM event_order_constraints constraints`

/** Those of deleted events say nothing any more, and nobody could see why they stood in the way. */
export const listOrderConstraints = (connection: Connection, projectId: string): OrderConstraint[] =>
  statement(
    connection,
    `${CONSTRAINTS}
     JOIN assets earlier ON earlier.id = constraints.before_event_asset_id AND earlier.deleted_at IS NULL
     JOIN assets later ON later.id = constraints.after_event_asset_id AND later.deleted_at IS NULL
     WHERE constraints.project_id = ? AND constraints.deleted_at IS NULL
     ORDER BY constraints.created_at, constraints.id`,
  ).all(projectId.trim()) as OrderConstraint[]

export function createOrderConstraint(
  connection: Connection,
  input: CreateOrderConstraintInput,
  env: Env = systemEnv,
): OrderConstraint {
  const projectId = requireText(input.projectId, 'Project id is required.')
  const missing = '至少需要两个事件才能建立时序约束。'
  const before = requireText(input.beforeEventAssetId, missing)
  const after = requireText(input.afterEventAssetId, missing)
  const constraints = listOrderConstraints(connection, projectId)
  const same = constraints.find(
    (known) => known.beforeEventAssetId === before && known.afterEventAssetId === after,
  )
  const note = optionalText(input.note)
  if (same) {
    // A repeated pair never makes a second row. Without a note, or with the same one, nothing is
    // written; a stored note can thus be replaced this way but not removed.
    if (!note || note === same.note) return same
    reviseRow(connection, 'event_order_constraints', same.id, { note }, env)
    return readConstraint(connection, same.id)
  }
  const edges = constraints.map((known) => ({
    before: known.beforeEventAssetId,
    after: known.afterEventAssetId,
  }))
  // An event set before itself is refused here too, as the search treats such a pair as a circle.
  const cycle = wouldCreateCycle(edges, { before, after })
  if (cycle) {
    // The circle begins and ends with the same event: with fire → feast and feast → flood listed
    // in that order, adding flood → fire gives fire → feast → flood → fire.
    const names = cycle.map((id) => nameOf(connection, id)).join(' → ')
    throw refusal('circular_order', `这些事件的先后顺序互相矛盾：${names}`, { names })
  }
  const id = env.uuid()
  statement(
    connection,
    `INSERT INTO event_order_constraints (
       id, project_id, before_event_asset_id, after_event_asset_id, note, created_at, updated_at
     ) VALUES (@id, @projectId, @before, @after, @note, @now, @now)`,
  ).run({ id, projectId, before, after, note, now: env.now() })
  recordEntityCreate(connection, 'event_order_constraints', id, env)
  return readConstraint(connection, id)
}

const readConstraint = (connection: Connection, id: string): OrderConstraint =>
  statement(connection, `${CONSTRAINTS} WHERE constraints.id = ?`).get(id) as OrderConstraint

export function deleteOrderConstraint(
  connection: Connection,
  id: string,
  env: Env = systemEnv,
): { ok: true } {
  tombstoneEntity(connection, 'event_order_constraints', id.trim(), env)
  return { ok: true }
}

/**
 * Deleted assets are read as well, and an id without a row stands for itself, so that the refusal
 * can still be worded.
 */
function nameOf(connection: Connection, assetId: string): string {
  const row = statement(connection, 'SELECT name FROM assets WHERE id = ?').get(assetId)
  return (row as { name: string } | undefined)?.name ?? assetId
}
