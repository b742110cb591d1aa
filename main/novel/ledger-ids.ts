import { createHash } from 'node:crypto'

// A row of the story ledger is named by what it says, never at random: two devices that record the same thing of
// the same chapter write the same row, and a restored chapter gets back the rows that settling it anew would give.
// These rules can never change, or devices stop agreeing.

/** The chapter that a fact was recorded from; null for what holds from the beginning. */
type SourceChapter = string | null

export const deriveStateDeltaId = (
  projectId: string,
  chapterId: SourceChapter,
  assetId: string,
  facet: string,
): string => digest('asset_state_deltas', projectId, chapterId, assetId, facet)

export const deriveStanceChangeId = (
  projectId: string,
  chapterId: SourceChapter,
  characterAssetId: string,
  claimId: string,
): string => digest('claim_stance_changes', projectId, chapterId, characterAssetId, claimId)

export const deriveAwarenessChangeId = (
  projectId: string,
  chapterId: string,
  characterAssetId: string,
  eventAssetId: string,
): string => digest('event_awareness_changes', projectId, chapterId, characterAssetId, eventAssetId)

export const deriveRelationChangeId = (
  projectId: string,
  relationRef: string,
  chapterId: SourceChapter,
): string => digest('asset_relation_changes', projectId, relationRef, chapterId)

export const derivePlotlineEffectId = (projectId: string, plotlineId: string, chapterId: string): string =>
  digest('plotline_effects', projectId, plotlineId, chapterId)

/** The one relation that says who took part in an event. */
export const deriveEventLinkRelationRef = (
  projectId: string,
  sourceAssetId: string,
  targetAssetId: string,
  relationType: string,
): string => digest('event_link', projectId, sourceAssetId, targetAssetId, relationType)

export const deriveClaimId = (projectId: string, normalizedText: string): string =>
  digest('story_claims', projectId, normalizedText)

/** What something is called that has come back from the trash, or `within` a chapter that has. */
export function deriveCopyId(id: string, within: string | null = null): string {
  const hex = digest('copy', id, within)
  return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-8${hex.slice(13, 16)}-8${hex.slice(17, 20)}-${hex.slice(20, 32)}`
}

/** A list in JSON keeps its parts apart, whatever characters they hold. */
function digest(...parts: (string | null)[]): string {
  return createHash('sha256').update(JSON.stringify(parts)).digest('hex')
}

/** Joiners, soft hyphens and marks of direction, which nobody sees. */
const UNSEEN = /\p{Cf}/gu
/** The tilde counts as a sign of arithmetic, but Chinese sentences end with it. */
const PUNCTUATION_OR_BLANK = /[\p{P}\p{Z}\p{Cc}~]+/gu
/**
 * Thai, Lao, Tibetan, Burmese, Khmer, Chinese, Japanese and Yi set no blanks between words. Written as ranges:
 * what a script holds grows with Unicode, and with it the answer of a newer program.
 */
const UNSPACED =
  '\\u0e00-\\u109f\\u1780-\\u17ff\\u3005-\\u3007\\u3040-\\u312f\\u31a0-\\u31bf\\u31f0-\\u31ff\\u3400-\\u4dbf' +
  '\\u4e00-\\ua4cf\\uf900-\\ufaff\\u{20000}-\\u{3ffff}'
const IDLE_BLANK = new RegExp(`(?<=[${UNSPACED}]) | (?=[${UNSPACED}])`, 'gu')

/** Two claims with the same normalised text are one; it is empty when the text says nothing. */
export function normalizeClaimText(text: string): string {
  return text
    .replace(UNSEEN, '')
    .normalize('NFKC')
    .toLowerCase()
    .replace(PUNCTUATION_OR_BLANK, ' ')
    .trim()
    .replace(IDLE_BLANK, '')
}
