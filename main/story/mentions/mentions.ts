/*
 * Links assets to the chapters that mention them, and keeps links made by hand apart from those
 * the assistant declares. Reconciling resolves the given ids, goes over the assistant's stored
 * links of the chapter, and then creates what is lacking through the same function that makes
 * manual links. A creation, rename or removal is handed to the outbox in the transaction that
 * makes it. Removed links carry a deletion mark, so the queries here filter by the shared LIVE
 * condition.
 */
import type { AssetSummary, CreateAssetMentionInput } from '../../../shared/story/index.ts'
import { refusal } from '../../ipc/index.ts'
import { type Connection, type Env, runInTransaction, statement, systemEnv } from '../../runtime/index.ts'
import { recordEntityCreate, recordEntityUpdate, tombstoneEntity } from '../../sync/outbox/index.ts'
import { readAssetSummaries } from '../assets/index.ts'
import { requireSourceChapter } from '../facts/index.ts'
import { distinctIds } from '../given-text.ts'
import { findProjectAsset } from '../membership.ts'

/** The author has marked the words, or the assistant says that the asset is in the chapter. */
type MentionSource = 'manual' | 'continuity_agent'

const LIVE = 'project_id = @projectId AND chapter_id = @chapterId AND deleted_at IS NULL'

/** The same words of the same chapter are linked once. */
export function createAssetMention(
  connection: Connection,
  input: CreateAssetMentionInput & { source: MentionSource },
  env: Env = systemEnv,
): { id: string; created: boolean } {
  // The keys are the parameter names of both statements below. What is left out becomes null,
  // which the lookup can compare.
  const mention = {
    projectId: input.projectId.trim(),
    chapterId: input.chapterId.trim(),
    assetId: input.assetId.trim(),
    text: input.mentionText ?? null,
    start: input.textRangeStart ?? null,
    end: input.textRangeEnd ?? null,
  }
  return runInTransaction(connection, () => {
    // IS treats two nulls as equal where = would not, so a mention without a range is found again;
    // coalesce does the same for the text. The source is not compared, so a mention from either
    // source counts as known.
    const known = statement(
      connection,
      `SELECT id FROM asset_mentions WHERE ${LIVE} AND asset_id = @assetId
         AND coalesce(mention_text, '') = coalesce(@text, '')
         AND text_range_start IS @start AND text_range_end IS @end`,
    ).get(mention) as { id: string } | undefined
    // This comes before the checks, so a link that exists is answered without looking at the asset
    // or the chapter again.
    if (known) return { id: known.id, created: false }
    if (!findProjectAsset(connection, mention.projectId, mention.assetId)) {
      throw refusal('gone', `Asset does not belong to the project: ${mention.assetId}`)
    }
    // Must precede the insert: a chapter that does not exist throws here, and no mention is
    // written.
    requireSourceChapter(connection, mention.projectId, mention.chapterId)
    const id = env.uuid()
    statement(
      connection,
      `INSERT INTO asset_mentions (
         id, project_id, asset_id, chapter_id, mention_text, text_range_start, text_range_end, source, created_at
       ) VALUES (@id, @projectId, @assetId, @chapterId, @text, @start, @end, @source, @now)`,
    ).run({ ...mention, id, source: input.source, now: env.now() })
    recordEntityCreate(connection, 'asset_mentions', id, env)
    return { id, created: true }
  })
}

/** Which of these ids name an asset that the novel may speak of. */
export function resolveMentionableAssets(
  connection: Connection,
  projectId: string,
  assetIds: readonly string[],
): { known: { id: string; name: string }[]; unknownIds: string[] } {
  // Duplicates go first, so an id shows up once at most, either as known or as unknown, in the
  // order given.
  const ids = distinctIds(assetIds)
  const known = ids
    .map((id) => findProjectAsset(connection, projectId, id))
    .filter((asset) => asset !== null)
    .map(({ id, name }) => ({ id, name }))
  const knownIds = new Set(known.map(({ id }) => id))
  return { known, unknownIds: ids.filter((id) => !knownIds.has(id)) }
}

/**
 * Makes the assistant's mentions of a chapter exactly these assets, one each: an asset that has got another name keeps
 * its mention. What the author marked stays.
 */
export function reconcileChapterAssetMentions(
  connection: Connection,
  input: { projectId: string; chapterId: string; assetIds: readonly string[] },
  env: Env = systemEnv,
): { declared: number; unlinked: number; unknownIds: string[] } {
  const { projectId, chapterId } = input
  // createAssetMention opens a transaction of its own inside this one, so runInTransaction has to
  // allow nesting.
  return runInTransaction(connection, () => {
    const { known, unknownIds } = resolveMentionableAssets(connection, projectId, input.assetIds)
    const names = new Map(known.map(({ id, name }) => [id, name]))
    // Reads the assistant's rows alone, so the loop cannot touch a manual link. The oldest comes
    // first and is therefore the one kept among duplicates.
    const stored = statement(
      connection,
      `SELECT id, asset_id AS assetId, mention_text AS text FROM asset_mentions
       WHERE ${LIVE} AND source = 'continuity_agent' ORDER BY created_at, id`,
    ).all({ projectId, chapterId }) as { id: string; assetId: string; text: string | null }[]
    const declared = new Set<string>()
    let unlinked = 0
    for (const { id, assetId, text } of stored) {
      const name = names.get(assetId)
      // A surplus link of a declared asset is removed but not counted, since the asset stays
      // linked. With Ada, Ada and Bo stored and only Ada given, two rows go and `unlinked` is 1.
      if (name === undefined || declared.has(assetId)) {
        tombstoneEntity(connection, 'asset_mentions', id, env)
        if (name === undefined) unlinked++
        continue
      }
      declared.add(assetId)
      if (text !== name) renameMention(connection, id, name, env)
    }
    for (const { id: assetId, name } of known) {
      // Only assets without a kept row get here. If the author has linked the same name without a
      // range, createAssetMention finds that mention and adds none.
      if (declared.has(assetId)) continue
      const mention = {
        projectId,
        chapterId,
        assetId,
        mentionText: name,
        source: 'continuity_agent',
      } as const
      createAssetMention(connection, mention, env)
    }
    // `declared` counts the known assets, not the rows written by this call.
    return { declared: known.length, unlinked, unknownIds }
  })
}

/**
 * Changes the text alone, so the mention keeps its id and its source.
 */
function renameMention(connection: Connection, id: string, name: string, env: Env): void {
  statement(connection, 'UPDATE asset_mentions SET mention_text = ? WHERE id = ?').run(name, id)
  recordEntityUpdate(connection, 'asset_mentions', id, env)
}

const MENTIONED = 20

/** The most important first. */
export function listMentionedAssetsForChapter(
  connection: Connection,
  projectId: string,
  chapterId: string,
): AssetSummary[] {
  // The subquery yields an asset once however often the chapter mentions it. Ties go to the latest
  // update and then to the id, so the cut at 20 is the same on each call.
  const ids = statement(
    connection,
    `SELECT id FROM assets
     WHERE id IN (SELECT asset_id FROM asset_mentions WHERE ${LIVE}) AND deleted_at IS NULL
     ORDER BY importance DESC, updated_at DESC, id LIMIT ${MENTIONED}`,
  ).all({ projectId, chapterId }) as { id: string }[]
  return readAssetSummaries(
    connection,
    ids.map(({ id }) => id),
    projectId,
  )
}
