/*
 * Checks the input of asset requests and passes it on to the functions that read or change assets.
 * Zod schemas set the limits, and registration binds each request name to its schema and handler.
 * Reads go through one wrapper and writes through another that opens a write transaction. Where a
 * write can replace or drop a cover, the old picture is dealt with outside that transaction, using
 * the cover the transaction reported.
 */
import { z } from 'zod'
import { MEDIA_SCHEME } from '../../../shared/media/index.ts'
import {
  ASSET_IMPORTANCES,
  ASSET_LINK_TYPES,
  ASSET_SCOPES,
  ASSET_TEXTS,
  ASSET_TYPES,
  type AssetDetail,
  type AssetRequests,
  type AssetType,
  type UpdateAssetInput,
} from '../../../shared/story/index.ts'
import { answer, refusal, surfacingLedgerRefusals } from '../../ipc/index.ts'
import { presentAssetId, removePreviousOwnedCover, runCoverCommit } from '../../novel/index.ts'
import type { Connection, DatabaseAccessor } from '../../runtime/index.ts'
import { commitStagedAssetCover } from '../../shell/index.ts'
import { deleteAsset } from './delete-asset.ts'
import { getAsset } from './get-asset.ts'
import { getAssetRelationshipGraph } from './relationship-graph.ts'
import { findAssets, listAssets } from './summaries.ts'
import { listTimelineEvents } from './timeline-events.ts'
import { createAsset, findCover, updateAsset } from './write-asset.ts'

/**
 * Bounds the length only: an empty string passes, so a handler that needs a real id must ask for
 * more, as the cover commit does.
 */
const id = z.string().max(200)
const name = z.string().max(500)
/** A synced row may not pass 1 MiB, and a character can take three bytes. */
const longText = z.string().max(100_000)
/**
 * Nullish lets a detail text be left out or be null.
 */
const detailText = z.string().max(10_000).nullish()
const type = z.enum(ASSET_TYPES)

type InputOf<K extends keyof AssetRequests> = z.ZodType<AssetRequests[K]['input']>

/**
 * Builds the schema for one asset type: its text fields come from ASSET_TEXTS, and others adds
 * fields that are not plain text, winning where a key is in both. The cast is needed because
 * Object.fromEntries forgets which keys it was given.
 */
function detailOf<T extends AssetType, S extends z.ZodRawShape>(ofType: T, others: S) {
  const texts = Object.fromEntries(ASSET_TEXTS[ofType].map((text) => [text, detailText])) as Record<
    (typeof ASSET_TEXTS)[T][number],
    typeof detailText
  >
  return z.object({ type: z.literal(ofType), detail: z.object({ ...texts, ...others }).nullish() })
}

/**
 * The type field picks the branch, so a detail is checked against the fields of its own type. Only
 * events carry more than texts.
 */
const typedDetail = z.discriminatedUnion('type', [
  detailOf('character', {}),
  detailOf('location', {}),
  detailOf('item', {}),
  detailOf('faction', {}),
  detailOf('rule', {}),
  detailOf('custom', {}),
  detailOf('event', {
    occurredAtSort: z.int().nullish(),
    eraId: id.nullish(),
    sourceChapterId: id.nullish(),
  }),
])

/**
 * Shared by create and update, and all optional, so an update can name just what it touches. A
 * cover must be a media URL of the app's own scheme; a web address or a file path is refused.
 */
const fields = {
  tags: z.array(z.string().max(200)).max(200).optional(),
  aliases: z.array(z.string().max(200)).max(200).optional(),
  metadata: z.record(z.string(), z.string()).optional(),
  coreSetting: longText.optional(),
  scope: z.enum(ASSET_SCOPES).optional(),
  importance: z.literal(ASSET_IMPORTANCES).optional(),
  coverImage: z.string().max(2000).startsWith(`${MEDIA_SCHEME}://`).nullish(),
  typedDetail: typedDetail.optional(),
  linkedProjectId: id.nullish(),
  linkType: z.enum(ASSET_LINK_TYPES).optional(),
}

/**
 * Name and type are required here, while an update may omit them. The satisfies clause makes the
 * compiler compare the schema with the shared request type.
 */
const createInput = z.object({
  ...fields,
  projectId: id.nullish(),
  name,
  type,
  initialRelations: z
    .array(z.object({ targetAssetId: id, relationType: name, label: name.optional() }))
    .max(200)
    .optional(),
}) satisfies InputOf<'assetCreate'>

/**
 * The two long texts together reach 200,000 characters, or 600,000 bytes at three each, which
 * stays under 1 MiB (1,048,576 bytes).
 */
const updateInput = z.object({
  ...fields,
  id,
  name: name.optional(),
  type: type.optional(),
  supplementarySettings: longText.optional(),
  removeCover: z.boolean().optional(),
  leaveProjectId: id.optional(),
}) satisfies InputOf<'assetUpdate'>

/**
 * With prefault, a call without input is parsed as an empty object, so it lists without filters.
 */
const listInput = z
  .object({ projectId: id.optional(), type: type.optional(), query: name.optional() })
  .prefault({}) satisfies InputOf<'assetList'>

const graphInput = z.object({
  centerAssetId: id,
  projectId: id.optional(),
  depth: z.number().optional(),
  assetTypes: z.array(type).optional(),
  relationTypes: z.array(name).optional(),
}) satisfies InputOf<'assetGraphGet'>

const timelineInput = z.object({
  projectId: id,
  orderBy: z.enum(['chronology', 'reveal']).optional(),
  limit: z.int().optional(),
  offset: z.int().min(0).optional(),
}) satisfies InputOf<'assetTimelineList'>

/**
 * The sort value is required here, though an event's detail may leave it out.
 */
const arrangeInput = z.object({
  places: z.array(z.object({ id, occurredAtSort: z.int() })),
}) satisfies InputOf<'assetTimelineArrange'>

/**
 * Call this once the accessor can be passed on; the database itself is fetched anew at each
 * request, not at registration.
 */
export function registerAssetRecordHandlers(getDatabase: DatabaseAccessor): void {
  const read = <T>(task: (connection: Connection) => T): T => getDatabase().read(task)
  // The task runs inside the transaction, so anything that must stand or fall together belongs in
  // one call.
  const write = <T>(task: (connection: Connection) => T) =>
    surfacingLedgerRefusals(() => getDatabase().writeTransaction(task))

  answer('assetList', listInput, (input) => read((connection) => listAssets(connection, input)))
  // Takes the same filters as the list but answers with ids alone.
  answer('assetFind', listInput, (input) =>
    read((connection) => findAssets(connection, input).map((asset) => asset.id)),
  )
  // The || turns an empty projectId into null as well, which widens the answer to every novel.
  answer('assetGet', z.object({ id, projectId: id.optional() }), ({ id: assetId, projectId }) =>
    read((connection) => getAsset(connection, presentAssetId(connection, assetId), projectId || null)),
  )
  answer('assetGraphGet', graphInput, (input) =>
    read((connection) => getAssetRelationshipGraph(connection, input)),
  )
  answer('assetTimelineList', timelineInput, (input) =>
    read((connection) => listTimelineEvents(connection, input)),
  )
  // All places are set in one write, in the order given. Each update carries only the sort value
  // of its event, and an empty list changes nothing.
  answer('assetTimelineArrange', arrangeInput, async ({ places }) => {
    await write((connection) => {
      for (const { id: eventId, occurredAtSort } of places) {
        updateAsset(connection, { id: eventId, typedDetail: { type: 'event', detail: { occurredAtSort } } })
      }
    })
    return { ok: true as const }
  })
  answer('assetCreate', createInput, (input) => write((connection) => createAsset(connection, input)))

  // A picture goes after the write that no longer shows it.
  answer('assetUpdate', updateInput, async (input) => {
    const { asset, previousCover } = await write((connection) => replaceAsset(connection, input))
    // Reached only if the write succeeded; a failed one throws above and leaves the old picture in
    // place. The cover now shown is passed along with the previous one.
    await removePreviousOwnedCover(getDatabase(), previousCover, asset.coverImage ?? null)
    return asset
  })
  answer('assetDelete', z.object({ id }), async ({ id: assetId }) => {
    // Deleting and looking up the cover share one transaction, and its result is the picture to
    // clear away.
    const previousCover = await write((connection) => {
      deleteAsset(connection, assetId)
      return findCover(connection, assetId)
    })
    // Null, because a deleted asset shows no cover that would have to be kept.
    await removePreviousOwnedCover(getDatabase(), previousCover, null)
    return { ok: true as const }
  })
  // The id is trimmed before its length is checked, so blanks alone are refused. The token must be
  // exactly 32 lowercase hex digits, and strictObject rejects extra keys.
  answer(
    'mediaCommitAssetCover',
    z.strictObject({ assetId: id.trim().min(1), stagedToken: z.string().regex(/^[0-9a-f]{32}$/) }),
    async ({ assetId, stagedToken }) => {
      const database = getDatabase()
      // The commit has two halves: localCommit handles the staged picture, and replacePointer
      // writes the resulting cover to the asset and returns the one it replaced.
      const { overQuota } = await runCoverCommit(database, {
        stagedToken,
        localCommit: () => commitStagedAssetCover(assetId, stagedToken),
        replacePointer: (connection, coverImage) =>
          replaceAsset(connection, { id: assetId, coverImage }).previousCover,
      })
      // Read afresh after the commit, so the answer carries the new cover. An asset that cannot be
      // found by then is refused as gone.
      const asset = database.read((connection) => getAsset(connection, assetId))
      if (!asset) throw refusal('gone', `Asset does not exist: ${assetId}`)
      return { ...asset, overQuota }
    },
  )
}

function replaceAsset(
  connection: Connection,
  input: UpdateAssetInput,
): { asset: AssetDetail; previousCover: string | null } {
  // Must come before the update, after which the row may already hold the new cover. Callers run
  // this inside a write transaction, so both steps see the same state.
  const previousCover = findCover(connection, input.id)
  return { asset: updateAsset(connection, input), previousCover }
}
