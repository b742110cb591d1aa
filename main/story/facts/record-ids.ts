import {
  deriveAwarenessChangeId,
  deriveClaimId,
  derivePlotlineEffectId,
  deriveRelationChangeId,
  deriveStanceChangeId,
  deriveStateDeltaId,
} from '../../novel/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import type { EntityTable } from '../../sync/outbox/index.ts'

// The id under which a record says something, or will: a new one is named by what it says. Earlier versions gave other
// ids, and a record keeps its own when an event of which it speaks comes back from the trash under a new one. So a record
// is looked for by what it says.

type SourceChapter = string | null

export const stateDeltaId = (
  connection: Connection,
  projectId: string,
  source_chapter_id: SourceChapter,
  asset_id: string,
  facet: string,
): string =>
  idOf(
    connection,
    'asset_state_deltas',
    { project_id: projectId, source_chapter_id, asset_id, facet },
    deriveStateDeltaId(projectId, source_chapter_id, asset_id, facet),
  )

export const stanceChangeId = (
  connection: Connection,
  projectId: string,
  source_chapter_id: SourceChapter,
  character_asset_id: string,
  claim_id: string,
): string =>
  idOf(
    connection,
    'claim_stance_changes',
    { project_id: projectId, source_chapter_id, character_asset_id, claim_id },
    deriveStanceChangeId(projectId, source_chapter_id, character_asset_id, claim_id),
  )

/** Of the claim that says this. */
export function claimId(connection: Connection, projectId: string, normalizedText: string): string {
  const newId = deriveClaimId(projectId, normalizedText)
  const isThere = statement(connection, 'SELECT 1 FROM story_claims WHERE id = ? AND deleted_at IS NULL')
  if (isThere.get(newId)) return newId
  const found = statement(
    connection,
    `SELECT id FROM story_claims WHERE project_id = ? AND normalized_text = ? AND deleted_at IS NULL LIMIT 1`,
  )
    .pluck()
    .get(projectId, normalizedText) as string | undefined
  return found ?? newId
}

export const awarenessChangeId = (
  connection: Connection,
  projectId: string,
  source_chapter_id: string,
  character_asset_id: string,
  event_asset_id: string,
): string =>
  idOf(
    connection,
    'event_awareness_changes',
    { project_id: projectId, source_chapter_id, character_asset_id, event_asset_id },
    deriveAwarenessChangeId(projectId, source_chapter_id, character_asset_id, event_asset_id),
  )

export const relationChangeId = (
  connection: Connection,
  projectId: string,
  relation_ref: string,
  source_chapter_id: SourceChapter,
): string =>
  idOf(
    connection,
    'asset_relation_changes',
    { project_id: projectId, relation_ref, source_chapter_id },
    deriveRelationChangeId(projectId, relation_ref, source_chapter_id),
  )

export const plotlineEffectId = (
  connection: Connection,
  projectId: string,
  plotline_id: string,
  source_chapter_id: string,
): string =>
  idOf(
    connection,
    'plotline_effects',
    { project_id: projectId, plotline_id, source_chapter_id },
    derivePlotlineEffectId(projectId, plotline_id, source_chapter_id),
  )

function idOf(
  connection: Connection,
  table: EntityTable,
  about: Record<string, string | null> & { source_chapter_id: SourceChapter },
  newId: string,
): string {
  const isThere = statement(connection, `SELECT 1 FROM ${table} WHERE id = ? AND deleted_at IS NULL`)
  if (isThere.get(newId)) return newId
  // A main character has a record of some states in every chapter, and one chapter has few of them all: the plus keeps
  // SQLite from the index of whatever is less telling.
  const isTold = about.source_chapter_id !== null
  const conditions = Object.keys(about).map((column) =>
    isTold === (column === 'source_chapter_id') ? `${column} IS @${column}` : `+${column} IS @${column}`,
  )
  const found = statement(
    connection,
    `SELECT id FROM ${table} WHERE ${conditions.join(' AND ')} AND deleted_at IS NULL LIMIT 1`,
  )
    .pluck()
    .get(about) as string | undefined
  return found ?? newId
}
