/*
 * Reads and writes the stored side of a plotline. Reads share one SELECT that leaves out deleted
 * rows, and fromRow turns its columns into the shape that callers get. Writes run in a transaction
 * together with their outbox record, and create and update then read the row back, so the caller
 * sees what was really stored. Update and delete take the version that the caller last saw and
 * answer with a conflict when the row has moved on. Delete must take back promises before effects,
 * and both before the plotline itself.
 */
import type {
  CreatePlotlineInput,
  Plotline,
  PlotlineDeleteResult,
  PlotlineUpdateResult,
  UpdatePlotlineInput,
} from '../../../shared/story/index.ts'
import { refusal } from '../../ipc/index.ts'
import { requireText } from '../../novel/index.ts'
import {
  atOneMoment,
  type Connection,
  type Env,
  runInTransaction,
  statement,
  systemEnv,
} from '../../runtime/index.ts'
import { recordEntityCreate, recordEntityUpdate, tombstoneEntity } from '../../sync/outbox/index.ts'
import { optionalText } from '../given-text.ts'
import { parseTags, toTagsJson } from '../tags.ts'
import { unlinkAllAssets } from './asset-links.ts'
import { retractPlotlineEffect } from './effects.ts'
import { retractPlotlinePromise } from './promises.ts'

// A plotline is a thread of the story: what it is for and where it should end. How far it has come is read from
// what the chapters did to it.

type PlotlineRow = Omit<Plotline, 'tags' | 'abandoned'> & {
  /**
   * Tags are kept as one JSON text in a single column; fromRow parses them and toTagsJson writes
   * them.
   */
  tagsJson: string | null
  /**
   * A number in the database, where only 1 means abandoned: 0 and null both read as false.
   */
  abandoned: number | null
}

/**
 * Ends inside its WHERE clause, so that callers narrow it by appending "AND ...". A missing
 * priority reads as 0.
 */
const PLOTLINES = `
  SELECT id, project_id AS projectId, name, coalesce(priority, 0) AS priority, tags_json AS tagsJson,
    intent_summary AS intentSummary,
    expected_resolution_outline_node_id AS expectedResolutionOutlineNodeId,
    reveal_not_before_outline_node_id AS revealNotBeforeOutlineNodeId, agent_guidance AS agentGuidance,
    abandoned, created_at AS createdAt, updated_at AS updatedAt, version
  FROM plotlines WHERE deleted_at IS NULL`

const fromRow = ({ tagsJson, abandoned, ...row }: PlotlineRow): Plotline => ({
  ...row,
  tags: parseTags(tagsJson),
  abandoned: abandoned === 1,
})

/**
 * An id that is unknown and one whose plotline was deleted both give null; callers can't tell them
 * apart.
 */
export function findPlotline(connection: Connection, plotlineId: string): Plotline | null {
  const row = statement(connection, `${PLOTLINES} AND id = ?`).get(plotlineId.trim()) as
    | PlotlineRow
    | undefined
  return row ? fromRow(row) : null
}

/** The most important first. */
export function listPlotlines(connection: Connection, projectId: string): Plotline[] {
  // Here priority is the column of the result, after coalesce, so a row without one sorts as 0:
  // priorities 2, null and -1 come out in that order. The id settles ties and keeps the order the
  // same between calls.
  const rows = statement(connection, `${PLOTLINES} AND project_id = ? ORDER BY priority DESC, id`)
  return (rows.all(projectId.trim()) as PlotlineRow[]).map(fromRow)
}

export function createPlotline(
  connection: Connection,
  input: CreatePlotlineInput,
  env: Env = systemEnv,
): Plotline {
  const projectId = requireText(input.projectId, '该工具需要在某本小说内使用。')
  // All input is checked while this object is built, so a blank name or an outline node of another
  // project throws before the transaction begins and nothing is written.
  const row = {
    id: env.uuid(),
    projectId,
    name: requireText(input.name, '情节线名称 name 不能为空。'),
    priority: input.priority ?? 0,
    tagsJson: toTagsJson(input.tags ?? []),
    intentSummary: optionalText(input.intentSummary),
    expectedResolution: requireOutlineNode(connection, projectId, input.expectedResolutionOutlineNodeId),
    revealNotBefore: requireOutlineNode(connection, projectId, input.revealNotBeforeOutlineNodeId),
    agentGuidance: optionalText(input.agentGuidance),
    now: env.now(),
  }
  // The row and its outbox record are written together or not at all; a plotline without the
  // record would be missing from what sync is told.
  return runInTransaction(connection, () => {
    statement(
      connection,
      `INSERT INTO plotlines (
         id, project_id, name, priority, tags_json, intent_summary, expected_resolution_outline_node_id,
         reveal_not_before_outline_node_id, agent_guidance, abandoned, created_at, updated_at
       ) VALUES (
         @id, @projectId, @name, @priority, @tagsJson, @intentSummary, @expectedResolution, @revealNotBefore,
         @agentGuidance, 0, @now, @now
       )`,
    ).run(row)
    recordEntityCreate(connection, 'plotlines', row.id, env)
    // The INSERT gives no version, so the row is read back for it. It was just written in this
    // same transaction, hence the assertion that it exists.
    return findPlotline(connection, row.id)!
  })
}

/** Nobody writes over a change that they have not seen: they get the plotline as it is now instead. */
export function updatePlotline(
  connection: Connection,
  input: UpdatePlotlineInput,
  env: Env = systemEnv,
): PlotlineUpdateResult {
  // The version is compared and the row written in one transaction, so that no other change slips
  // in between the two.
  return runInTransaction(connection, () => {
    const stored = findPlotline(connection, input.id)
    if (!stored) throw refusal('gone', `情节线不存在或已删除：${input.id.trim()}`)
    // If the caller read version 3 and the row is at 4 by now, nothing is written and the row at 4
    // goes back to them.
    if (stored.version !== input.expectedVersion) return { status: 'conflict', current: stored }
    // Undefined keeps the stored node, while null or a blank id clears it. A kept node is not
    // checked again, so a plotline can still be edited after its node was deleted.
    const nodeFor = (given: string | null | undefined, kept: string | null) =>
      given === undefined ? kept : requireOutlineNode(connection, stored.projectId, given)
    const textFor = (given: string | null | undefined, kept: string | null) =>
      given === undefined ? kept : optionalText(given)
    // Every column is written each time, with stored values filling in for absent fields. A blank
    // name keeps the old one here, whereas on create it is refused.
    statement(
      connection,
      `UPDATE plotlines SET
         name = @name, priority = @priority, tags_json = @tagsJson, intent_summary = @intentSummary,
         expected_resolution_outline_node_id = @expectedResolution,
         reveal_not_before_outline_node_id = @revealNotBefore, agent_guidance = @agentGuidance,
         abandoned = @abandoned, updated_at = @now
       WHERE id = @id`,
    ).run({
      id: stored.id,
      name: input.name?.trim() || stored.name,
      priority: input.priority ?? stored.priority,
      tagsJson: toTagsJson(input.tags ?? stored.tags),
      intentSummary: textFor(input.intentSummary, stored.intentSummary),
      expectedResolution: nodeFor(
        input.expectedResolutionOutlineNodeId,
        stored.expectedResolutionOutlineNodeId,
      ),
      revealNotBefore: nodeFor(input.revealNotBeforeOutlineNodeId, stored.revealNotBeforeOutlineNodeId),
      agentGuidance: textFor(input.agentGuidance, stored.agentGuidance),
      abandoned: Number(input.abandoned ?? stored.abandoned),
      now: env.now(),
    })
    recordEntityUpdate(connection, 'plotlines', stored.id, env)
    return { status: 'applied', plotline: findPlotline(connection, stored.id)! }
  })
}

/** Deletes the line with all that chapters did to it. What it paid off for other lines is owed again. */
export function deletePlotline(
  connection: Connection,
  plotlineId: string,
  expectedVersion: number,
  givenEnv: Env = systemEnv,
): PlotlineDeleteResult {
  const env = atOneMoment(givenEnv)
  return runInTransaction(connection, () => {
    const stored = findPlotline(connection, plotlineId)
    // A plotline that is already gone counts as deleted, whatever version was expected, so the
    // same delete can be repeated.
    if (!stored) return { status: 'applied' }
    if (stored.version !== expectedVersion) return { status: 'conflict', current: stored }
    const { id, projectId } = stored
    // A view's name can't be a bound parameter, so it goes into the SQL text; only the two
    // literals below are passed. The ids are gathered in full before the loops start to change
    // rows.
    const idsIn = (view: string) =>
      statement(connection, `SELECT id FROM ${view} WHERE plotline_id = ? AND deleted_at IS NULL`)
        .all(id)
        .map((row) => (row as { id: string }).id)
    // First, so that each still says what paid it off, should the line come back.
    for (const promise of idsIn('visible_plotline_promises')) {
      retractPlotlinePromise(connection, projectId, promise, env)
    }
    // These effects may have paid off promises of other plotlines, which the loop above did not
    // touch because it picks promises by their own plotline.
    for (const effect of idsIn('visible_plotline_effects')) {
      retractPlotlineEffect(connection, projectId, effect, env)
    }
    unlinkAllAssets(connection, id, env)
    tombstoneEntity(connection, 'plotlines', id, env)
    return { status: 'applied' }
  })
}

/**
 * Undefined, null and blank all mean "no node" and give null. Any other id must name an outline
 * node that is not deleted and belongs to the same project, or this throws.
 */
function requireOutlineNode(
  connection: Connection,
  projectId: string,
  givenId: string | null | undefined,
): string | null {
  const id = givenId?.trim()
  if (!id) return null
  const node = statement(
    connection,
    'SELECT project_id AS projectId FROM outline_nodes WHERE id = ? AND deleted_at IS NULL',
  ).get(id) as { projectId: string } | undefined
  if (!node) throw new Error(`大纲节点不存在或已删除：${id}`)
  if (node.projectId !== projectId) throw new Error('大纲节点不属于当前作品。')
  return id
}
