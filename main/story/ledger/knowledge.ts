/*
 * Lets the author list, add, change and delete what a character holds to be so, on top of claims
 * and stances. An entry has no row of its own: it is a stance joined with its claim's text and its
 * chapter's order. Writing therefore finds or creates the claim first, then records the stance
 * that points to it, and reads the entry back through the same joins.
 */
import {
  type ClaimStance,
  isClaimStance,
  type KnowledgeEntry,
  type LedgerRequests,
} from '../../../shared/story/index.ts'
import { refusal } from '../../ipc/index.ts'
import { placeOf } from '../../novel/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import { rewordClaim, upsertClaim } from './claims.ts'
import { recordClaimStance, retractClaimStance } from './stances.ts'

// What a character knows, as the author edits it: the same stances that the chapters give, one record at a time.

interface EntryRow extends Omit<KnowledgeEntry, 'stance'> {
  /**
   * Left out of the returned entry, but needed to change or retract it, since those requests carry
   * only the entry's id.
   */
  projectId: string
  stance: string
}

/**
 * The left join keeps stances that have no chapter. The last condition drops those whose chapter
 * is deleted, which would otherwise look as if they had none.
 */
const ENTRIES = `
  SELECT stances.id, stances.project_id AS projectId, stances.character_asset_id AS knowerAssetId,
    stances.claim_id AS claimRef, claims.claim_text AS fact, stances.stance,
    stances.source_chapter_id AS learnedChapterId, chapters.order_index AS learnedChapterOrder,
    stances.created_at AS createdAt
  FROM visible_claim_stance_changes stances
  JOIN visible_story_claims claims ON claims.id = stances.claim_id AND claims.deleted_at IS NULL
  LEFT JOIN chapters ON chapters.id = stances.source_chapter_id AND chapters.deleted_at IS NULL
  WHERE stances.deleted_at IS NULL AND (stances.source_chapter_id IS NULL OR chapters.id IS NOT NULL)`

/** Everything that was ever recorded, not only what holds now. */
export function listKnowledge(
  connection: Connection,
  { assetId, projectId }: LedgerRequests['knowledgeList']['input'],
): KnowledgeEntry[] {
  const rows = statement(
    connection,
    `${ENTRIES} AND stances.character_asset_id = @assetId
       AND (@projectId IS NULL OR stances.project_id = @projectId)
     ORDER BY ${placeOf('chapters')}, stances.created_at, stances.id`,
  ).all({ assetId, projectId: projectId ?? null }) as EntryRow[]
  return rows.map(entryFromRow)
}

export function createKnowledge(
  connection: Connection,
  input: LedgerRequests['knowledgeCreate']['input'],
  env: Env = systemEnv,
): KnowledgeEntry {
  const { claim } = upsertClaim(connection, input.projectId, input.fact, env)
  const { id } = recordClaimStance(
    connection,
    input.projectId,
    {
      characterAssetId: input.knowerAssetId,
      claimId: claim.id,
      stance: input.stance,
      sourceChapterId: input.learnedChapterId,
    },
    env,
  )
  return entryFromRow(readEntry(connection, id))
}

/** Another fact or chapter makes another record: the entry then has a new id. */
export function updateKnowledge(
  connection: Connection,
  { id, fact, stance, learnedChapterId }: LedgerRequests['knowledgeUpdate']['input'],
  env: Env = systemEnv,
): KnowledgeEntry {
  const stored = readEntry(connection, id)
  const { projectId, knowerAssetId } = stored
  // A blank text keeps the stored fact instead of clearing it.
  const text = fact?.trim() || stored.fact
  const { claim } = upsertClaim(connection, projectId, text, env)
  // A known claim comes back in its earlier wording, so the new one is put on it here. Changing
  // "The gate is shut" to "the gate is shut." finds the same claim and rewords it.
  rewordClaim(connection, claim, text, env)
  // Omitting the chapter keeps the stored one, while null or blanks take it away.
  const sourceChapterId =
    learnedChapterId === undefined ? stored.learnedChapterId : learnedChapterId?.trim() || null
  // Retracts the old stance when the claim or chapter changes, or it would stay beside the new
  // one. A change of stance alone skips this.
  if (claim.id !== stored.claimRef || sourceChapterId !== stored.learnedChapterId) {
    retractClaimStance(connection, projectId, stored.id, env)
  }
  const next = {
    characterAssetId: knowerAssetId,
    claimId: claim.id,
    stance: stance ?? readStance(stored.stance),
    sourceChapterId,
  }
  return entryFromRow(readEntry(connection, recordClaimStance(connection, projectId, next, env).id))
}

export function deleteKnowledge(connection: Connection, id: string, env: Env = systemEnv): { ok: true } {
  const entry = readEntry(connection, id)
  retractClaimStance(connection, entry.projectId, entry.id, env)
  return { ok: true }
}

/**
 * Also refuses an entry that was retracted, or whose claim or chapter is deleted, because the
 * joins no longer find it.
 */
function readEntry(connection: Connection, id: string): EntryRow {
  const row = statement(connection, `${ENTRIES} AND stances.id = ?`).get(id.trim()) as EntryRow | undefined
  if (!row) throw refusal('gone', `Knowledge entry not found: ${id.trim()}`)
  return row
}

const entryFromRow = (row: EntryRow): KnowledgeEntry => ({
  id: row.id,
  knowerAssetId: row.knowerAssetId,
  claimRef: row.claimRef,
  fact: row.fact,
  stance: readStance(row.stance),
  learnedChapterId: row.learnedChapterId,
  learnedChapterOrder: row.learnedChapterOrder,
  createdAt: row.createdAt,
})

/**
 * A stored value outside the known stances reads as 'believes', and an update that gives no stance
 * then saves that.
 */
const readStance = (stored: string): ClaimStance => (isClaimStance(stored) ? stored : 'believes')
