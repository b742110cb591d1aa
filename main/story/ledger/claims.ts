import { MAX_CLAIM_TEXT_CHARS, MAX_VISIBLE_CLAIMS } from '../../../shared/story/index.ts'
import { refusal } from '../../ipc/index.ts'
import {
  beforePlace,
  type ChapterPlace,
  isBefore,
  latestFirst,
  normalizeClaimText,
} from '../../novel/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import { claimId, requireStoredNovel } from '../facts/index.ts'
import { reviseRow, saveRow } from '../synced-row.ts'

/**
 * One statement about the story, true or false, which any number of characters may believe. Texts that differ only
 * in capitals, blanks and punctuation are the same claim.
 */
export interface Claim {
  id: string
  projectId: string
  text: string
  normalizedText: string
  createdAt: number
  updatedAt: number
}

export function getClaim(connection: Connection, projectId: string, claimId: string): Claim | null {
  const claim = statement(
    connection,
    `SELECT id, project_id AS projectId, claim_text AS text, normalized_text AS normalizedText,
       created_at AS createdAt, updated_at AS updatedAt
     FROM visible_story_claims WHERE id = ? AND project_id = ? AND deleted_at IS NULL`,
  ).get(claimId.trim(), projectId.trim()) as Claim | undefined
  return claim ?? null
}

/** The claim that says this. One that is there already is reused as it stands, in its first wording. */
export function upsertClaim(
  connection: Connection,
  givenProjectId: string,
  givenText: string,
  env: Env = systemEnv,
): { claim: Claim; reused: boolean } {
  const projectId = requireStoredNovel(connection, givenProjectId)
  const { text, normalizedText } = checkClaimText(givenText)
  const id = claimId(connection, projectId, normalizedText)
  const known = getClaim(connection, projectId, id)
  if (known) return { claim: known, reused: true }
  saveRow(
    connection,
    'story_claims',
    id,
    { identity: { project_id: projectId, claim_text: text, normalized_text: normalizedText }, values: {} },
    env,
  )
  return { claim: getClaim(connection, projectId, id)!, reused: false }
}

/** Gives a claim the author's own wording, for everyone who holds it. */
export function rewordClaim(connection: Connection, claim: Claim, text: string, env: Env = systemEnv): void {
  if (claim.text !== text) reviseRow(connection, 'story_claims', claim.id, { claim_text: text }, env)
}

function checkClaimText(given: string): { text: string; normalizedText: string } {
  const text = given.trim()
  if (!text) throw refusal('needs_words', '命题内容不能为空。')
  if (text.length > MAX_CLAIM_TEXT_CHARS) {
    throw refusal(
      'too_long',
      `命题过长（上限 ${MAX_CLAIM_TEXT_CHARS} 字）：一条命题是一句判断，不是一段描述。`,
      { limit: MAX_CLAIM_TEXT_CHARS },
    )
  }
  const normalizedText = normalizeClaimText(text)
  if (!normalizedText) throw refusal('needs_words', '命题内容不能只有标点或空白。')
  return { text, normalizedText }
}

/** What somebody has taken a stance on before a chapter, latest first: the claims that its settlement may reuse. */
export function readVisibleClaimsAtOrder(
  connection: Connection,
  projectId: string,
  before: ChapterPlace,
  limit = MAX_VISIBLE_CLAIMS,
): { claimRef: string; claimText: string }[] {
  const wanted = Math.max(1, Math.trunc(limit))
  const found = new Map<string, string>()
  // Walks back chapter by chapter: most of a long novel need not be read.
  for (const source of [EARLIER_STANCES, TIMELESS_STANCES]) {
    const rows = connection.prepare(source).iterate({ projectId, ...beforePlace(before) })
    for (const { claimRef, claimText } of rows as Iterable<{ claimRef: string; claimText: string }>) {
      if (!found.has(claimRef)) found.set(claimRef, claimText)
      if (found.size === wanted) break
    }
    if (found.size === wanted) break
  }
  return [...found].map(([claimRef, claimText]) => ({ claimRef, claimText }))
}

const CLAIMS_OF_STANCES = `
  JOIN visible_story_claims claims ON claims.id = stances.claim_id AND claims.deleted_at IS NULL
  WHERE stances.project_id = @projectId AND stances.deleted_at IS NULL`

const EARLIER_STANCES = `
  SELECT claims.id AS claimRef, claims.claim_text AS claimText
  FROM chapters CROSS JOIN visible_claim_stance_changes stances ON stances.source_chapter_id = chapters.id
  ${CLAIMS_OF_STANCES}
    AND chapters.project_id = @projectId AND chapters.deleted_at IS NULL AND ${isBefore('chapters')}
  ORDER BY ${latestFirst('chapters')}, claimText`

const TIMELESS_STANCES = `
  SELECT claims.id AS claimRef, claims.claim_text AS claimText
  FROM visible_claim_stance_changes stances ${CLAIMS_OF_STANCES} AND stances.source_chapter_id IS NULL
  ORDER BY claimText`
