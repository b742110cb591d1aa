import { EVENT_INVOLVED_RELATION_TYPE } from '../../../shared/story/index.ts'
import type { Connection } from '../../runtime/index.ts'
import {
  deriveAwarenessChangeId,
  deriveCopyId,
  deriveEventLinkRelationRef,
  derivePlotlineEffectId,
  deriveRelationChangeId,
  deriveStanceChangeId,
  deriveStateDeltaId,
} from '../ledger-ids.ts'
import { OWNED_TABLES, type OwnedTable, type RecoveryGraph, type StoredRow } from './owned-graph.ts'
import { RecoveryRefusal } from './refusal.ts'

/** Old ids and the new ones that stand for them; whatever is not in here keeps its id. */
export type IdentityMap = Map<string, string>

/** Columns that may name the chapter or another row that comes back with it. */
const ID_REFERENCES = [
  'source_chapter_id',
  'asset_id',
  'source_asset_id',
  'target_asset_id',
  'event_asset_id',
  'relation_ref',
  'opened_effect_id',
  'paid_off_effect_id',
]

/** Columns that name what the chapter only spoke about, and where that is. */
const EXTERNAL_REFERENCES = {
  asset_id: 'assets',
  source_asset_id: 'assets',
  target_asset_id: 'assets',
  character_asset_id: 'assets',
  event_asset_id: 'assets',
  claim_id: 'story_claims',
  plotline_id: 'plotlines',
} as const

/**
 * The facts of a deleted chapter as those of a new one. They get the ids that settling the new chapter would
 * give them, so that doing so later changes these rows instead of adding others.
 */
export function remapRecoveryGraph(
  graph: RecoveryGraph,
  projectId: string,
  chapter: { from: string; to: string },
  identities: IdentityMap = new Map(),
): RecoveryGraph {
  identities.set(chapter.from, chapter.to)
  reserveIdentities(graph, identities, chapter.to)
  renameParticipations(graph, projectId, identities)
  const remapped = Object.fromEntries(
    OWNED_TABLES.map((table) => [
      table,
      graph[table].map((row) => {
        const copy = { ...withNewReferences(row, identities), ...freshEnvelope(row) }
        const id = NAMING[table]?.(projectId, chapter.to, copy as Record<string, string>)
        if (id !== undefined) {
          copy.id = id
          identities.set(row.id as string, id)
        }
        return copy
      }),
    ]),
  ) as RecoveryGraph
  // The ids of effects are complete only now: a promise may be paid off by a later one.
  for (const [index, promise] of graph.plotline_promises.entries()) {
    Object.assign(remapped.plotline_promises[index] as StoredRow, {
      opened_effect_id: newId(promise.opened_effect_id, identities),
      paid_off_effect_id: newId(promise.paid_off_effect_id, identities),
    })
  }
  return remapped
}

/** Gives every row of a chapter's graph a new id, unless it has one. */
export function reserveIdentities(graph: RecoveryGraph, identities: IdentityMap, chapterId: string): void {
  for (const { id } of Object.values(graph).flat()) {
    if (typeof id === 'string' && id && !identities.has(id)) identities.set(id, deriveCopyId(id, chapterId))
  }
}

const newId = (id: unknown, identities: IdentityMap): unknown =>
  typeof id === 'string' ? (identities.get(id) ?? id) : id

function withNewReferences(row: StoredRow, identities: IdentityMap): StoredRow {
  const copy: StoredRow = { ...row }
  for (const column of ['id', ...ID_REFERENCES]) {
    if (column in copy) copy[column] = newId(copy[column], identities)
  }
  if (row.event_refs_json) {
    const events = JSON.parse(row.event_refs_json as string) as string[]
    copy.event_refs_json = JSON.stringify(events.map((id) => newId(id, identities)))
  }
  return copy
}

/** The tables whose rows are named by what they say. */
const NAMING: Partial<
  Record<OwnedTable, (projectId: string, chapterId: string, row: Record<string, string>) => string>
> = {
  asset_relation_changes: (projectId, chapterId, row) =>
    deriveRelationChangeId(projectId, row.relation_ref as string, chapterId),
  asset_state_deltas: (projectId, chapterId, row) =>
    deriveStateDeltaId(projectId, chapterId, row.asset_id as string, row.facet as string),
  claim_stance_changes: (projectId, chapterId, row) =>
    deriveStanceChangeId(projectId, chapterId, row.character_asset_id as string, row.claim_id as string),
  event_awareness_changes: (projectId, chapterId, row) =>
    deriveAwarenessChangeId(
      projectId,
      chapterId,
      row.character_asset_id as string,
      row.event_asset_id as string,
    ),
  plotline_effects: (projectId, chapterId, row) =>
    derivePlotlineEffectId(projectId, row.plotline_id as string, chapterId),
}

/**
 * Who took part in an event is one relation, named by both: with a new id of the event it is another one. What an author has
 * noted between the two has a name of its own, and keeps it.
 */
function renameParticipations(graph: RecoveryGraph, projectId: string, identities: IdentityMap): void {
  for (const row of graph.asset_relation_changes as Record<string, string>[]) {
    const { relation_ref: ref = '', source_asset_id: event = '', target_asset_id: other = '' } = row
    const refOf = (id: string) =>
      deriveEventLinkRelationRef(projectId, id, other, EVENT_INVOLVED_RELATION_TYPE)
    const renamed = identities.get(event)
    if (renamed !== undefined && ref === refOf(event)) identities.set(ref, refOf(renamed))
  }
}

/** A restored row is a new one to every other device. */
export const freshEnvelope = (row: StoredRow): StoredRow => ({
  version: 1,
  deleted_at: null,
  content_hash: null,
  updated_by_device_id: null,
  ...('last_synced_at' in row && { last_synced_at: null }),
})

/**
 * Refuses a fact that names something that was deleted after its chapter: it could neither be shown nor settled again. What
 * was gone before then it had named in vain already, and an event may come back later, with the chapter that told of it.
 */
export function assertRecoveryReferences(connection: Connection, row: StoredRow, capturedAt: number): void {
  const missing = findMissingReference(connection, row, capturedAt)
  if (missing)
    throw new RecoveryRefusal(
      'facts',
      `Recovery reference missing: ${missing}. The local recovery copy has been retained.`,
    )
}

export function findMissingReference(
  connection: Connection,
  row: StoredRow,
  capturedAt: number,
): string | undefined {
  for (const [column, named] of Object.entries(EXTERNAL_REFERENCES)) {
    const id = row[column]
    if (typeof id !== 'string' || !id) continue
    const mayBeGone = named === 'assets' ? "deleted_at < ? OR type = 'event'" : 'deleted_at < ?'
    const find = `SELECT 1 FROM ${named} WHERE id = ? AND (deleted_at IS NULL OR ${mayBeGone})`
    if (!connection.prepare(find).get(id, capturedAt)) return `${named}/${id}`
  }
  return undefined
}
