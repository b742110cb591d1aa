import { EVENT_INVOLVED_RELATION_TYPE } from '../../../shared/story/index.ts'
import { type ChapterPlace } from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { readEventAwarenessAtOrder, readInvolvementAtOrder } from '../ledger/index.ts'

/** Taking part and knowing are two things: neither follows from the other. */
export interface EventParticipation {
  assetId: string
  role: 'involved' | 'aware'
}

/** Which of these assets have to do with which of these events before a chapter: those who know first. */
export function readParticipation(
  connection: Connection,
  projectId: string,
  before: ChapterPlace,
  { eventIds, assetIds }: { eventIds: readonly string[]; assetIds: readonly string[] },
): Map<string, EventParticipation[]> {
  const found = new Map(eventIds.map((id) => [id, [] as EventParticipation[]]))
  const aware = { eventAssetIds: eventIds, characterAssetIds: assetIds }
  for (const known of readEventAwarenessAtOrder(connection, projectId, before, aware)) {
    if (known.awareness !== 'aware') continue
    found.get(known.eventAssetId)?.push({ assetId: known.characterAssetId, role: 'aware' })
  }
  const wanted = new Set(assetIds)
  for (const relation of readInvolvementAtOrder(connection, projectId, eventIds, before)) {
    if (!wanted.has(relation.targetAssetId)) continue
    found.get(relation.sourceAssetId)?.push({ assetId: relation.targetAssetId, role: 'involved' })
  }
  for (const entries of found.values()) entries.sort(byRoleAndId)
  return found
}

/** From so many records on it is quicker to go back through the latest events and see who was there. */
const MANY = 400

/**
 * The events that these assets ever had to do with, when they are few: who appears once in a hundred chapters is not looked
 * for in all of them. Null when they are many.
 */
export function findEventsOfFew(
  connection: Connection,
  projectId: string,
  assetIds: readonly string[],
): string[] | null {
  const ids = connection
    .prepare(
      `SELECT source_asset_id FROM asset_relation_changes
       WHERE project_id = @projectId AND target_asset_id IN (SELECT value FROM json_each(@assetIds))
         AND relation_type = @type
       UNION ALL
       SELECT event_asset_id FROM visible_event_awareness_changes
       WHERE project_id = @projectId AND character_asset_id IN (SELECT value FROM json_each(@assetIds))
       LIMIT ${MANY}`,
    )
    .pluck()
    .all({ projectId, assetIds: JSON.stringify(assetIds), type: EVENT_INVOLVED_RELATION_TYPE }) as string[]
  return ids.length < MANY ? ids : null
}

const byRoleAndId = (one: EventParticipation, other: EventParticipation): number =>
  one.role === other.role ? (one.assetId < other.assetId ? -1 : 1) : one.role === 'aware' ? -1 : 1
