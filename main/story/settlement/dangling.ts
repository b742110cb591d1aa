/*
 * Finds the records of a chapter that point to something no longer usable, and counts what other
 * chapters have recorded about one event. The first job is driven by a table: each entry of
 * SOURCES pairs a kind of record and its note with a query, and listDanglingRecordReferences runs
 * them in turn and puts kind and note on the rows. The second is a single query of its own. Both
 * only read.
 */
import { placeOf } from '../../novel/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { VISIBLE_IN_PROJECT } from '../membership.ts'

// Records that speak of what is no longer there. Only those are told that a settlement of their chapter can mend; whatever
// else still names a deleted event is read by nobody.

export interface DanglingRecordReference {
  kind: 'awareness_change' | 'claim_stance' | 'plotline_effect' | 'state_delta'
  recordId: string
  /**
   * Only for a plotline effect is this asset itself gone. For the other kinds the asset still
   * exists undeleted, but its chapter is gone, it is no character any more, or it is outside the
   * project.
   */
  missingAssetId: string
  /** What the chapter's settlement does about it. */
  note: string
}

const MAX_DANGLING_REFERENCES = 20

/**
 * The order of the entries is their priority when the limit cuts the list. Each query must return
 * recordId and missingAssetId and end with its ORDER BY, because the LIMIT is appended to it. An
 * effect that names two missing events gives two rows with the same recordId. The awareness query
 * passes over events told in the chapter itself, which is why it compares the two chapter ids.
 */
const SOURCES = [
  {
    kind: 'plotline_effect',
    note: '所引事件已不存在，请在本章对账时清理该记录。',
    sql: `SELECT effects.id AS recordId, refs.value AS missingAssetId
      FROM visible_plotline_effects effects, json_each(effects.event_refs_json) refs
      WHERE effects.source_chapter_id = @chapterId AND effects.project_id = @projectId
        AND effects.deleted_at IS NULL
        AND NOT EXISTS (SELECT 1 FROM assets WHERE id = refs.value AND deleted_at IS NULL)
      ORDER BY effects.created_at, effects.id`,
  },
  {
    kind: 'awareness_change',
    note: '所引事件的来源章节已被删除，这条知情记录再也读不到；请在本章对账时 retract 它。',
    sql: `SELECT changes.id AS recordId, event.id AS missingAssetId
      FROM visible_event_awareness_changes changes
      JOIN assets event ON event.id = changes.event_asset_id AND event.deleted_at IS NULL
      JOIN asset_event_details details ON details.asset_id = event.id AND details.deleted_at IS NULL
      WHERE changes.source_chapter_id = @chapterId AND changes.project_id = @projectId
        AND changes.deleted_at IS NULL AND details.source_chapter_id <> @chapterId
        AND NOT EXISTS (SELECT 1 FROM chapters WHERE id = details.source_chapter_id AND deleted_at IS NULL)
      ORDER BY changes.created_at, changes.id`,
  },
  {
    kind: 'claim_stance',
    note: '这条立场的人物已不再是本作品的人物资产（改了类型或移出了作品）；请在本章对账时 retract 它。',
    sql: `SELECT changes.id AS recordId, assets.id AS missingAssetId
      FROM visible_claim_stance_changes changes
      JOIN assets ON assets.id = changes.character_asset_id AND assets.deleted_at IS NULL
      WHERE changes.source_chapter_id = @chapterId AND changes.project_id = @projectId
        AND changes.deleted_at IS NULL AND NOT (assets.type = 'character' AND ${VISIBLE_IN_PROJECT})
      ORDER BY changes.created_at, changes.id`,
  },
  {
    kind: 'state_delta',
    note: '这条状态的资产已移出本作品；请在本章对账时 retract 它，或把资产加回作品。',
    sql: `SELECT deltas.id AS recordId, assets.id AS missingAssetId
      FROM visible_asset_state_deltas deltas
      JOIN assets ON assets.id = deltas.asset_id AND assets.deleted_at IS NULL
      WHERE deltas.source_chapter_id = @chapterId AND deltas.project_id = @projectId
        AND deltas.deleted_at IS NULL AND NOT ${VISIBLE_IN_PROJECT}
      ORDER BY deltas.created_at, deltas.id`,
  },
] as const

export function listDanglingRecordReferences(
  connection: Connection,
  projectId: string,
  chapterId: string,
): DanglingRecordReference[] {
  // The limit works twice: in each query, so that none reads more than could be used, and on the
  // joined list. With 15 plotline effects and 10 awareness changes, all 15 effects and the first 5
  // awareness changes are returned.
  return SOURCES.flatMap(({ kind, note, sql }) => {
    const rows = statement(connection, `${sql} LIMIT ${MAX_DANGLING_REFERENCES}`).all({
      projectId,
      chapterId,
    })
    return (rows as { recordId: string; missingAssetId: string }[]).map((row) => ({ kind, ...row, note }))
  }).slice(0, MAX_DANGLING_REFERENCES)
}

/** How many records each other chapter has of an event. Its relations go with it, so they are not among them. */
export function listEventDependentsByChapter(
  connection: Connection,
  projectId: string,
  eventId: string,
  exceptChapterId: string,
): { orderIndex: number; records: number }[] {
  // UNION ALL keeps equal rows apart; a plain UNION would merge two records of the same chapter
  // into one. The event id is searched for with its JSON quotes, so ev1 does not match inside
  // "ev12". A chapter with two awareness changes and one effect gives records 3, and deleted
  // chapters drop out in the join.
  return statement(
    connection,
    `SELECT chapters.order_index AS orderIndex, count(*) AS records
     FROM (
       SELECT source_chapter_id FROM visible_event_awareness_changes
       WHERE project_id = @projectId AND event_asset_id = @eventId AND deleted_at IS NULL
       UNION ALL
       SELECT source_chapter_id FROM visible_plotline_effects
       WHERE project_id = @projectId AND deleted_at IS NULL
         AND instr(event_refs_json, json_quote(@eventId)) > 0
     ) records
     JOIN chapters ON chapters.id = records.source_chapter_id AND chapters.deleted_at IS NULL
     WHERE chapters.id <> @exceptChapterId
     GROUP BY chapters.id ORDER BY ${placeOf('chapters')}`,
  ).all({ projectId, eventId, exceptChapterId }) as { orderIndex: number; records: number }[]
}
