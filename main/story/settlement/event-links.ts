/*
 * Reads and rewrites the links of an event, which are kept in two kinds of record: relation
 * changes for taking part and awareness changes for knowing. readEventLinks brings both into one
 * shape, and writeEventLinks compares that with the wanted links, first retracting what is no
 * longer wanted and then recording what is new or described differently. Asset and role together
 * identify a link; its description is only content.
 */
import { EVENT_INVOLVED_RELATION_TYPE } from '../../../shared/story/index.ts'
import { deriveEventLinkRelationRef } from '../../novel/index.ts'
import { type Connection, type Env, statement } from '../../runtime/index.ts'
import {
  recordEventAwareness,
  recordRelationChange,
  retractEventAwareness,
  retractRelationRef,
} from '../ledger/index.ts'

/**
 * What an event ties together: who and what took part in it, and who knew of it at once. Taking part is a relation, knowing
 * an awareness of the event's own chapter; neither follows from the other.
 */
export interface EventLink {
  assetId: string
  assetName: string
  role: 'involved' | 'aware'
  /**
   * For the role aware this is stored as the supporting quote of the awareness.
   */
  description: string | null
}

interface StoredLink extends EventLink {
  /** The relation, or the awareness, that makes it. */
  recordRef: string
  eventRef: string
}

/** The links of a chapter's events, those who took part first. */
export function readEventLinks(
  connection: Connection,
  projectId: string,
  chapterId: string,
  eventIds: readonly string[],
): StoredLink[] {
  // The ids travel as one JSON array, so the SQL stays the same for any number of them, and an
  // empty list matches nothing.
  const wanted = {
    projectId,
    chapterId,
    eventIds: JSON.stringify(eventIds),
    type: EVENT_INVOLVED_RELATION_TYPE,
  }
  const involved = statement(
    connection,
    `SELECT changes.relation_ref AS recordRef, changes.source_asset_id AS eventRef, assets.id AS assetId,
       assets.name AS assetName, 'involved' AS role, changes.description
     FROM asset_relation_changes changes
     JOIN assets ON assets.id = changes.target_asset_id AND assets.deleted_at IS NULL
     WHERE changes.source_chapter_id = @chapterId AND changes.project_id = @projectId
       AND changes.relation_type = @type AND changes.action = 'set' AND changes.deleted_at IS NULL
       AND changes.source_asset_id IN (SELECT value FROM json_each(@eventIds))
     ORDER BY assetName, recordRef`,
  ).all(wanted)
  const aware = statement(
    connection,
    `SELECT changes.id AS recordRef, changes.event_asset_id AS eventRef, assets.id AS assetId,
       assets.name AS assetName, 'aware' AS role, changes.supporting_quote AS description
     FROM visible_event_awareness_changes changes
     JOIN assets ON assets.id = changes.character_asset_id AND assets.deleted_at IS NULL
     WHERE changes.source_chapter_id = @chapterId AND changes.project_id = @projectId
       AND changes.awareness = 'aware' AND changes.deleted_at IS NULL
       AND changes.event_asset_id IN (SELECT value FROM json_each(@eventIds))
     ORDER BY assetName, recordRef`,
  ).all(wanted)
  // Each half is sorted by asset name and then by record, so the order is stable between reads.
  return [...involved, ...aware] as StoredLink[]
}

/**
 * Leaves the description out, so that a link with a new description is updated rather than
 * retracted.
 */
const isSame = (one: EventLink, other: EventLink): boolean =>
  one.assetId === other.assetId && one.role === other.role

/** Makes these the event's links; none takes all of them back. One that is there already is left alone. */
export function writeEventLinks(
  connection: Connection,
  projectId: string,
  { eventId, chapterId, links }: { eventId: string; chapterId: string; links: readonly EventLink[] },
  env: Env,
): void {
  const stored = readEventLinks(connection, projectId, chapterId, [eventId])
  // With a involved and b aware stored, and a involved under a new description and c aware wanted,
  // this loop retracts b; the next one records a again and adds c.
  for (const link of stored) {
    if (links.some((wanted) => isSame(wanted, link))) continue
    // recordRef is the id of an awareness change in one case and a relation ref in the other, so
    // the role has to choose the matching function.
    const retract = link.role === 'aware' ? retractEventAwareness : retractRelationRef
    retract(connection, projectId, link.recordRef, env)
  }
  for (const { assetId, role, description } of links) {
    const known = stored.find((link) => link.assetId === assetId && link.role === role)
    // The comparison is strict: null and an empty string count as different and lead to a new
    // record.
    if (known && known.description === description) continue
    if (role === 'aware') {
      const witness = { characterAssetId: assetId, eventAssetId: eventId, awareness: 'aware' } as const
      const change = { ...witness, supportingQuote: description, sourceChapterId: chapterId }
      recordEventAwareness(connection, projectId, change, env)
      continue
    }
    // The event is the source and the participant the target, which is the direction
    // readEventLinks looks for.
    const ends = {
      sourceAssetId: eventId,
      targetAssetId: assetId,
      relationType: EVENT_INVOLVED_RELATION_TYPE,
    }
    // A known link keeps its ref, so a new description goes to the same relation instead of
    // starting a second one.
    const relationRef =
      known?.recordRef ?? deriveEventLinkRelationRef(projectId, eventId, assetId, ends.relationType)
    recordRelationChange(
      connection,
      projectId,
      { action: 'set', relationRef, derivedRef: true, ...ends, description, sourceChapterId: chapterId },
      env,
    )
  }
}
