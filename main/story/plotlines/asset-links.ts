/*
 * Stores which assets take part in a plotline, and lists the links by asset or by project. The two
 * ids together form the id of a link, so linking a pair again addresses the same row and unlinking
 * needs no lookup. Linking first checks both ends and then saves the row. The listings join the
 * plotline and the asset anew, so a stored link shows only while both are live and in the same
 * novel.
 */
import type { PlotlineAssetLink } from '../../../shared/story/index.ts'
import { refusal } from '../../ipc/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import { tombstoneEntity } from '../../sync/outbox/index.ts'
import { optionalText } from '../given-text.ts'
import { saveRow } from '../synced-row.ts'

// Who and what takes part in a plotline. Events do so through the chapters that tell of them.

const entityId = (plotlineId: string, assetId: string): string => `${plotlineId}:${assetId}`

export function linkPlotlineAsset(
  connection: Connection,
  givenPlotlineId: string,
  givenAssetId: string,
  linkRole: string | null = null,
  env: Env = systemEnv,
): void {
  // Trimmed before the check and before the id is built, so ' p1 ' and 'p1' lead to one link; with
  // asset 'a7' its id is 'p1:a7'.
  const link = { plotlineId: givenPlotlineId.trim(), assetId: givenAssetId.trim() }
  // The project is read from the plotline and not taken from the caller, so a link cannot be filed
  // under another novel.
  const projectId = checkEnds(connection, link)
  saveRow(
    connection,
    'plotline_asset_links',
    entityId(link.plotlineId, link.assetId),
    { identity: { project_id: projectId }, values: { link_role: optionalText(linkRole) } },
    env,
  )
}

/** Answers the novel to which both belong. */
function checkEnds(
  connection: Connection,
  { plotlineId, assetId }: { plotlineId: string; assetId: string },
): string {
  // Table and columns become part of the SQL, so they must be literals as in the two calls below;
  // only the id is bound.
  const find = (table: string, columns: string, id: string) =>
    statement(connection, `SELECT ${columns} FROM ${table} WHERE id = ? AND deleted_at IS NULL`).get(id)
  const plotline = find('plotlines', 'project_id AS projectId', plotlineId) as
    | { projectId: string }
    | undefined
  if (!plotline) throw refusal('gone', '目标情节线不存在或已删除。')
  const asset = find('assets', 'project_id AS projectId, type', assetId) as
    | { projectId: string | null; type: string }
    | undefined
  if (!asset) throw refusal('gone', '目标资产不存在或已删除。')
  // An asset that belongs to no project has null here and is turned down as well, even if it is
  // global.
  if (asset.projectId !== plotline.projectId) throw new Error('资产与情节线不在同一作品。')
  // Comes last, so an event of another novel is reported as being in another novel.
  if (asset.type === 'event') {
    throw new Error('事件资产不通过资产链接挂到情节线——请把它写进该章效果的事件引用。')
  }
  return plotline.projectId
}

/** Nothing happens when the two are not linked. */
export const unlinkPlotlineAsset = (
  connection: Connection,
  plotlineId: string,
  assetId: string,
  env: Env = systemEnv,
): void =>
  tombstoneEntity(connection, 'plotline_asset_links', entityId(plotlineId.trim(), assetId.trim()), env)

/**
 * Removes the links one by one, so each gets its own tombstone. It opens no transaction, so a
 * caller that wants all or nothing has to bring one.
 */
export function unlinkAllAssets(connection: Connection, plotlineId: string, env: Env): void {
  // The list is read in full before the first removal, so the loop does not write under a running
  // query.
  const links = statement(
    connection,
    `SELECT asset_id AS assetId FROM visible_plotline_asset_links
     WHERE plotline_id = ? AND deleted_at IS NULL`,
  ).all(plotlineId) as { assetId: string }[]
  for (const { assetId } of links) unlinkPlotlineAsset(connection, plotlineId, assetId, env)
}

/** Whoever has left the novel takes part no more, until they come back. */
const OWN_ASSETS = `
  JOIN assets ON assets.id = links.asset_id AND assets.project_id = plotlines.project_id
    AND assets.deleted_at IS NULL`

/**
 * The shared join refers to `links` and `plotlines`, so both listings must use these names and
 * join plotlines before it. An asset that has left the plotline's novel gets an empty list.
 */
export const listPlotlinesForAsset = (
  connection: Connection,
  assetId: string,
): { plotlineId: string; plotlineName: string }[] =>
  statement(
    connection,
    `SELECT plotlines.id AS plotlineId, plotlines.name AS plotlineName
     FROM visible_plotline_asset_links links
     JOIN plotlines ON plotlines.id = links.plotline_id AND plotlines.deleted_at IS NULL
     ${OWN_ASSETS}
     WHERE links.asset_id = ? AND links.deleted_at IS NULL
     ORDER BY plotlines.priority DESC, plotlines.name`,
  ).all(assetId) as { plotlineId: string; plotlineName: string }[]

/**
 * Filters by the project stored with the link, while the join still demands that asset and
 * plotline agree on theirs now.
 */
export const listPlotlineAssetLinksForProject = (
  connection: Connection,
  projectId: string,
): PlotlineAssetLink[] =>
  statement(
    connection,
    `SELECT links.plotline_id AS plotlineId, assets.id AS assetId, assets.name AS assetName,
       assets.type AS assetType, links.link_role AS linkRole
     FROM visible_plotline_asset_links links
     JOIN plotlines ON plotlines.id = links.plotline_id AND plotlines.deleted_at IS NULL
     ${OWN_ASSETS}
     WHERE links.project_id = ? AND links.deleted_at IS NULL
     ORDER BY assets.importance DESC, assets.name`,
  ).all(projectId) as PlotlineAssetLink[]
