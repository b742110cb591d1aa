/*
 * Records which stance a character takes on a claim from a chapter on, and works out what
 * characters think just before a given chapter. Recording checks the novel, character, claim,
 * stance and chapter before it writes to `claim_stance_changes`; reading goes through
 * `visible_claim_stance_changes`. The two folding reads share one path: `foldCharacterClaims`
 * gives its query to `foldMinds` and shapes what still holds, and the sorted variant orders that
 * result. The list for a single chapter skips the fold and returns the changes as recorded there.
 */
import { type ClaimStance, isClaimStance, MAX_SUPPORTING_QUOTE_CHARS } from '../../../shared/story/index.ts'
import { refusal } from '../../ipc/index.ts'
import { type ChapterPlace, requireText } from '../../novel/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import {
  type LedgerRow,
  requireStoredNovel,
  requireSourceChapter,
  retractLedgerRow,
  stanceChangeId,
} from '../facts/index.ts'
import { optionalText } from '../given-text.ts'
import { findProjectCharacter } from '../membership.ts'
import { saveRow } from '../synced-row.ts'
import { getClaim } from './claims.ts'
import { foldMinds } from './minds.ts'

/** From a chapter on, a character holds a claim true, possible or false, or no longer knows of it. */
interface ClaimStanceChange {
  id: string
  projectId: string
  characterAssetId: string
  claimId: string
  stance: ClaimStance
  supportingQuote: string | null
  sourceChapterId: string | null
  createdAt: number
  updatedAt: number
}

/**
 * The outcome of a fold and not a record: it carries the claim's text but no change id, so it
 * cannot be used to retract anything.
 */
export interface FoldedClaimStance {
  characterAssetId: string
  claimId: string
  claimText: string
  stance: ClaimStance
  /** Null for what the character has always thought. */
  sourceChapterId: string | null
  /**
   * Null without a source chapter, and also when the fold returned no place for that chapter.
   */
  sourceChapterOrderIndex: number | null
}

/**
 * A query that uses these columns must name its table `stances`. The aliases have to match the
 * fields of `ClaimStanceChange`, because rows are cast to it and not mapped.
 */
const COLUMNS = `
  stances.id, stances.project_id AS projectId, stances.character_asset_id AS characterAssetId,
  stances.claim_id AS claimId, stances.stance, stances.supporting_quote AS supportingQuote,
  stances.source_chapter_id AS sourceChapterId, stances.created_at AS createdAt, stances.updated_at AS updatedAt`

/** Live changes of live characters about live claims. */
const LIVE_STANCES = `
  FROM visible_claim_stance_changes stances
  JOIN visible_story_claims claims ON claims.id = stances.claim_id AND claims.deleted_at IS NULL
  JOIN assets ON assets.id = stances.character_asset_id AND assets.deleted_at IS NULL
  WHERE stances.deleted_at IS NULL AND stances.project_id = @projectId`

export function recordClaimStance(
  connection: Connection,
  givenProjectId: string,
  input: {
    characterAssetId: string
    claimId: string
    stance: ClaimStance
    supportingQuote?: string | null
    sourceChapterId?: string | null
  },
  env: Env = systemEnv,
): ClaimStanceChange {
  const projectId = requireStoredNovel(connection, givenProjectId)
  const characterAssetId = requireText(input.characterAssetId, 'Character asset id is required.')
  // Stricter than belonging to the project: the asset has to be found as a character.
  if (!findProjectCharacter(connection, projectId, characterAssetId)) {
    throw refusal('gone', `Claim stances belong to characters in the project: ${characterAssetId}`)
  }
  const claimId = requireText(input.claimId, 'Claim id is required.')
  if (!getClaim(connection, projectId, claimId)) {
    throw refusal('gone', `Claim does not exist in the project: ${claimId}`)
  }
  const { stance } = input
  // The type binds callers at compile time alone, so the value is tested again before it can reach
  // the table. `String` keeps the message working for whatever was passed.
  if (!isClaimStance(stance)) throw new Error(`Unknown claim stance: ${String(stance)}`)
  const sourceChapterId = requireSourceChapter(connection, projectId, input.sourceChapterId)
  // The chapter comes before the character and the claim. Both of these are ids in text form, so
  // swapping them would pass the type check and yield another id.
  const id = stanceChangeId(connection, projectId, sourceChapterId, characterAssetId, claimId)
  // Who, what and where make up the identity; stance and quote are the values that go with it.
  saveRow(
    connection,
    'claim_stance_changes',
    id,
    {
      identity: {
        project_id: projectId,
        character_asset_id: characterAssetId,
        claim_id: claimId,
        source_chapter_id: sourceChapterId,
      },
      values: { stance, supporting_quote: optionalText(input.supportingQuote, MAX_SUPPORTING_QUOTE_CHARS) },
    },
    env,
  )
  // Needs none of the joins of `LIVE_STANCES`, since character and claim were looked up above. The
  // alias is there for `COLUMNS`.
  return statement(
    connection,
    `SELECT ${COLUMNS} FROM visible_claim_stance_changes stances WHERE id = ?`,
  ).get(id) as ClaimStanceChange
}

export function retractClaimStance(
  connection: Connection,
  projectId: string,
  changeId: string,
  env: Env = systemEnv,
): void {
  // The project id is not checked here; it goes on as given, together with the id and the message.
  const id = requireText(changeId, 'Change id is required.')
  const message = 'Claim stance record does not exist'
  retractLedgerRow(connection, 'claim_stance_changes', { projectId, id, message }, env)
}

/**
 * Either list may be left out; it then reaches `foldMinds` as undefined.
 */
interface WantedStances {
  characterAssetIds?: readonly string[]
  claimIds?: readonly string[]
}

/** What characters think before a chapter, in no order that anyone may rely on. */
export function foldCharacterClaims(
  connection: Connection,
  projectId: string,
  before: ChapterPlace,
  { characterAssetIds: characterAssetId, claimIds: claimId }: WantedStances = {},
): FoldedClaimStance[] {
  // The lists are renamed to the row fields they restrict, and 'claimId' names such a field too,
  // so these names must match the aliases in the query. The chapter order is left out of the row
  // type because the query does not select it; it comes from `places`.
  const { holding, places } = foldMinds<Omit<FoldedClaimStance, 'sourceChapterOrderIndex'> & LedgerRow>(
    connection,
    { projectId, before },
    `SELECT stances.id, stances.character_asset_id AS characterAssetId, stances.claim_id AS claimId,
       claims.claim_text AS claimText, stances.stance, stances.source_chapter_id AS sourceChapterId,
       stances.created_at AS createdAt ${LIVE_STANCES}`,
    'claimId',
    { characterAssetId, claimId },
  )
  // Copied field by field so that `id` and `createdAt`, selected for the fold, stay out of the
  // result. The `??` matters for the order: an `orderIndex` of 0 stays 0, where `||` would make it
  // null.
  return holding.map((row) => ({
    characterAssetId: row.characterAssetId,
    claimId: row.claimId,
    claimText: row.claimText,
    stance: row.stance,
    sourceChapterId: row.sourceChapterId,
    sourceChapterOrderIndex: places.get(row.sourceChapterId ?? '')?.orderIndex ?? null,
  }))
}

/** The same by character and claim. */
export const readCharacterClaimsAtOrder = (
  connection: Connection,
  projectId: string,
  before: ChapterPlace,
  wanted?: WantedStances,
): FoldedClaimStance[] =>
  foldCharacterClaims(connection, projectId, before, wanted).sort(
    (one, other) =>
      one.characterAssetId.localeCompare(other.characterAssetId) ||
      one.claimText.localeCompare(other.claimText),
  )

/** What one chapter itself says about who thinks what. */
export function listChapterClaimStances(
  connection: Connection,
  projectId: string,
  chapterId: string,
): (ClaimStanceChange & { claimText: string; characterName: string })[] {
  // A change without a source chapter never matches, since in SQL null equals nothing. The id
  // comes last in the order to settle ties between equal names and texts.
  return statement(
    connection,
    `SELECT ${COLUMNS}, claims.claim_text AS claimText, assets.name AS characterName ${LIVE_STANCES}
       AND stances.source_chapter_id = @chapterId
     ORDER BY characterName, claimText, stances.id`,
  ).all({ projectId, chapterId }) as (ClaimStanceChange & { claimText: string; characterName: string })[]
}
