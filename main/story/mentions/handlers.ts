/*
 * Answers the page's requests about names and mentions of assets. Each input passes its schema
 * before the database is touched; linking an asset runs in a write transaction, while listing and
 * matching only read.
 */
import { z } from 'zod'
import { ASSET_TYPES, type AssetRequests } from '../../../shared/story/index.ts'
import { answer, surfacingLedgerRefusals } from '../../ipc/index.ts'
import type { DatabaseAccessor } from '../../runtime/index.ts'
import { listAssetNames } from './asset-names.ts'
import { matchAssetsForText } from './match-text.ts'
import { createAssetMention } from './mentions.ts'

const id = z.string().max(200)
const place = z.int().min(0).nullish()

/**
 * Ties each schema to the shared request type, so that the two cannot drift apart without a type
 * error.
 */
type InputOf<K extends keyof AssetRequests> = z.ZodType<AssetRequests[K]['input']>

const mentionInput = z.object({
  projectId: id,
  chapterId: id,
  assetId: id,
  mentionText: z.string().max(10_000).nullish(),
  textRangeStart: place,
  textRangeEnd: place,
}) satisfies InputOf<'assetMentionCreate'>

/**
 * The limit has no bounds here because `matchAssetsForText` brings it into its own range.
 */
const matchInput = z.object({
  projectId: id,
  text: z.string(),
  chapterId: id.optional(),
  limit: z.int().optional(),
  ignoredAssetIds: z.array(id).optional(),
  assetTypes: z.array(z.enum(ASSET_TYPES)).optional(),
}) satisfies InputOf<'assetMatchText'>

export function registerMentionHandlers(getDatabase: DatabaseAccessor): void {
  // The source is set here and is not part of the input, so a page cannot choose it.
  answer('assetMentionCreate', mentionInput, (mention) =>
    surfacingLedgerRefusals(() =>
      getDatabase().writeTransaction((connection) =>
        createAssetMention(connection, { ...mention, source: 'manual' }),
      ),
    ),
  )
  answer('assetNameList', z.object({ projectId: id }), ({ projectId }) =>
    getDatabase().read((connection) => listAssetNames(connection, projectId)),
  )
  answer('assetMatchText', matchInput, (input) =>
    getDatabase().read((connection) => matchAssetsForText(connection, input)),
  )
}
