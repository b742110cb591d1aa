/*
 * Creates and changes assets, each time in one transaction with their memberships, typed details
 * and, for a new asset, its relations and activity entry. Who owns an asset stands in its own row,
 * while the novels it takes part in are rows of their own, and both are settled together here. An
 * update first moves the asset between novels, since owner and scope of its row depend on the
 * outcome, then writes the row and the details. Last, an event may be untied from its chapter,
 * which needs the new owner and the saved details.
 */
import {
  ASSET_IMPORTANCES,
  type AssetDetail,
  type AssetScope,
  type AssetType,
  type CreateAssetInput,
  type UpdateAssetInput,
} from '../../../shared/story/index.ts'
import { refusal } from '../../ipc/index.ts'
import { logActivity, requireText } from '../../novel/index.ts'
import { type Connection, type Env, runInTransaction, statement, systemEnv } from '../../runtime/index.ts'
import { findChapterAnchorRow, requireLiveProject } from '../facts/index.ts'
import { recordRelationChange } from '../ledger/index.ts'
import { reviseRow, saveRow } from '../synced-row.ts'
import { toTagsJson } from '../tags.ts'
import { getAsset } from './get-asset.ts'
import {
  findLinkType,
  findOwner,
  hasOtherNovels,
  joinProject,
  leaveAllProjects,
  leaveProject,
} from './memberships.ts'
import { parseMetadata, toMetadataJson, withAliases } from './metadata.ts'
import { assetTypeFromRow, importanceFromRow } from './summaries.ts'
import { getTypedDetail, saveTypedDetail } from './typed-details.ts'

const KIND_IN_ACTIVITY: Partial<Record<AssetType, string>> = { character: 'Character', location: 'Location' }

export function createAsset(
  connection: Connection,
  input: CreateAssetInput,
  { id: givenId }: { id?: string } = {},
  env: Env = systemEnv,
): AssetDetail {
  return runInTransaction(connection, () => {
    const { linkedProjectId, initialRelations = [], type } = input
    const givenProjectId = toProjectId(connection, input.projectId)
    // The linked novel comes before the given one as the novel to join, to log under and to hold
    // the initial relations.
    const joined = toProjectId(connection, linkedProjectId) ?? givenProjectId
    const name = requireText(input.name, 'Asset name is required.')
    if (input.scope === 'project' && !joined) throw new Error('Scope "project" requires a linkedProjectId.')
    if (input.linkType === 'owned' && !joined) {
      throw new Error('linkType "owned" requires a linkedProjectId or projectId.')
    }
    if (initialRelations.length > 0 && !joined) {
      throw new Error('Initial relations require a projectId or linkedProjectId.')
    }
    const { linkType = 'owned' } = input
    const importance = checkImportance(input.importance ?? 3)
    // A novel that is merely linked owns the asset only if the link is "owned". With just a
    // `linkedProjectId` and another link type, the owner is null and the scope defaults to
    // "global".
    const owner = givenProjectId ?? (linkType === 'owned' ? joined : null)
    const scope = input.scope ?? (owner ? 'project' : 'global')

    const id = givenId ?? env.uuid()
    const values = {
      project_id: owner,
      type,
      name,
      core_setting: input.coreSetting?.trim() ?? '',
      metadata_json: toMetadataJson(withAliases(input.metadata ?? {}, input.aliases)),
      tags_json: toTagsJson(input.tags ?? []),
      scope,
      importance,
      cover_image: input.coverImage ?? null,
    }
    saveRow(connection, 'assets', id, { values }, env)
    if (joined) joinProject(connection, { id, scope }, { projectId: joined, linkType }, env)
    saveTypedDetail(connection, { id, type, importance }, input.typedDetail, env)
    for (const { targetAssetId, relationType, label } of initialRelations) {
      // A label that is not blank replaces the relation type: "ally" with the label " mentor " is
      // stored as "mentor". `joined` is set here, since initial relations without a novel were
      // refused above.
      const relation = { sourceAssetId: id, targetAssetId, relationType: label?.trim() || relationType }
      recordRelationChange(connection, joined!, { action: 'set', ...relation }, env)
    }
    const detail = `${name} (${KIND_IN_ACTIVITY[type] ?? 'Other setting'})`
    logActivity(
      connection,
      { projectId: joined, activityType: 'add_asset', title: 'Added a new asset', detail },
      env,
    )
    return getAsset(connection, id)!
  })
}

/**
 * Answers null both for an unknown asset and for one without a cover. Deleted assets are not
 * excluded.
 */
export const findCover = (connection: Connection, id: string): string | null => {
  const row = statement(connection, 'SELECT cover_image AS url FROM assets WHERE id = ?').get(id.trim())
  return (row as { url: string | null } | undefined)?.url ?? null
}

interface StoredAsset {
  id: string
  projectId: string | null
  type: string
  name: string
  scope: AssetScope | null
  importance: number | null
  metadataJson: string | null
}

export function updateAsset(
  connection: Connection,
  input: UpdateAssetInput,
  env: Env = systemEnv,
): AssetDetail {
  return runInTransaction(connection, () => {
    const id = requireText(input.id, 'Asset id is required.')
    const stored = statement(
      connection,
      `SELECT id, project_id AS projectId, type, name, scope, importance, metadata_json AS metadataJson
       FROM assets WHERE id = ? AND deleted_at IS NULL`,
    ).get(id) as StoredAsset | undefined
    if (!stored) throw refusal('gone', `Asset does not exist: ${id}`)
    const name = requireText(input.name ?? stored.name, 'Asset name is required.')
    // An unknown stored importance is read as 3 and written back so; only a given one can fail the
    // check.
    const importance = checkImportance(input.importance ?? importanceFromRow(stored.importance))
    const type = input.type ?? assetTypeFromRow(stored.type)
    const { tags, aliases, coreSetting, supplementarySettings, coverImage, removeCover } = input

    // New aliases alone are merged into the stored notes, which would otherwise be lost, as the
    // whole column is rewritten. Given metadata replaces all notes, and stored aliases with them.
    const metadata = input.metadata ?? (aliases && parseMetadata(stored.metadataJson))
    const { owner, scope } = moveBetweenProjects(connection, stored, input, env)
    // Owner, scope, name and importance are written each time; the other columns only when the
    // input speaks of them. A given cover wins over `removeCover`.
    reviseRow(
      connection,
      'assets',
      id,
      {
        project_id: owner,
        scope,
        name,
        importance,
        ...(input.type && { type }),
        ...(tags && { tags_json: toTagsJson(tags) }),
        ...(metadata && { metadata_json: toMetadataJson(withAliases(metadata, aliases)) }),
        ...(coreSetting !== undefined && { core_setting: coreSetting.trim() }),
        ...(supplementarySettings !== undefined && { supplementary_settings: supplementarySettings.trim() }),
        ...((coverImage || removeCover) && { cover_image: coverImage ?? null }),
      },
      env,
    )
    const asset = { id, type, importance }
    // Importance and type count too: an event's row repeats the importance of the asset, and an
    // asset that becomes an event needs such a row.
    if (input.typedDetail || input.type || input.importance) {
      saveTypedDetail(connection, asset, input.typedDetail, env)
    }
    // Has to follow the saving of details, so that it judges the chapter that is stored now.
    if (input.type || stored.projectId !== owner) releaseFromChapter(connection, asset, owner, env)
    return getAsset(connection, id)!
  })
}

/** Leaves first, then joins. An asset that nobody owns any more is there for all novels. */
function moveBetweenProjects(
  connection: Connection,
  stored: StoredAsset,
  { leaveProjectId, linkedProjectId, linkType: givenLinkType, scope: givenScope }: UpdateAssetInput,
  env: Env,
): { owner: string | null; scope: AssetScope } {
  const { id, projectId: home } = stored
  // Leaving comes before the lookups below, which must see only the memberships that remain. For
  // `linkedProjectId`, null means leaving all novels and undefined means no change.
  if (leaveProjectId) leaveProject(connection, id, leaveProjectId, env)
  if (linkedProjectId === null) leaveAllProjects(connection, id, env)
  const leavesHome = linkedProjectId === null || leaveProjectId === home
  const joined = toProjectId(connection, linkedProjectId)
  // Joining again without a link type keeps the stored one; a new membership is "owned".
  const linkType = givenLinkType ?? (joined ? findLinkType(connection, id, joined) : null) ?? 'owned'
  // The present home stays owner unless it is left, even when another novel joins as "owned".
  // After leaving home A, an asset that B also owns goes to B; if no novel owns it, the joined one
  // may.
  const owner =
    (leavesHome ? null : home) ?? findOwner(connection, id) ?? (linkType === 'owned' ? joined : null)
  const scopeOfOwner = owner ? 'project' : 'global'
  // Once a novel is left and only the owner's remains, a stored "global" no longer holds and the
  // scope becomes "project".
  const isOnlyHomeNow =
    leaveProjectId !== undefined && owner !== null && !hasOtherNovels(connection, id, owner)
  const keptScope = isOnlyHomeNow ? scopeOfOwner : stored.scope
  // A given scope counts only while the owner stays the same. When the owner changes, the scope
  // follows from the new one: none gives "global".
  const scope = owner === home ? (givenScope ?? keptScope ?? scopeOfOwner) : scopeOfOwner
  // Comes last because the membership row stores the scope too.
  if (joined) joinProject(connection, { id, scope }, { projectId: joined, linkType }, env)
  return { owner, scope }
}

/**
 * An event goes with the chapter that tells of it. One that has left that chapter's novel stays, and so does one that was
 * something else while the chapter was deleted.
 */
function releaseFromChapter(
  connection: Connection,
  asset: Parameters<typeof saveTypedDetail>[1],
  owner: string | null,
  env: Env,
): void {
  const { type, detail } = getTypedDetail(connection, asset.id, asset.type)
  if (type !== 'event' || !detail.sourceChapterId) return
  // Without an owner there is no novel to look in, so the chapter is let go as well.
  if (owner && findChapterAnchorRow(connection, owner, detail.sourceChapterId)) return
  saveTypedDetail(connection, asset, { type, detail: { sourceChapterId: null } }, env)
}

/**
 * Null and undefined both become null, so a caller to whom they differ must look at the raw input.
 */
function toProjectId(connection: Connection, given: string | null | undefined): string | null {
  return given == null ? null : requireLiveProject(connection, given)
}

function checkImportance<T extends number>(importance: T): T {
  if (!ASSET_IMPORTANCES.some((known) => known === importance)) {
    throw new Error('Importance must be 1, 3, or 5.')
  }
  return importance
}
