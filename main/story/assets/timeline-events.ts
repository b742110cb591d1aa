import type { AssetRequests, EventDetail, TimelineEvent } from '../../../shared/story/index.ts'
import { placeOf, requireText } from '../../novel/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { ASSET_COLUMNS, type AssetRow, LISTED_SETTING, toSummaries } from './summaries.ts'
import { EVENT_FIELDS, toEventDetail } from './typed-details.ts'

const EVENTS = 100
const MAX_EVENTS = 500

/** Chapter by chapter, and in each as it was settled: whoever settles several events at once writes them in their order. */
const AS_TOLD = `live.id IS NULL, ${placeOf('live')}, asset_event_details.created_at, asset_event_details.rowid`
const ORDERS = {
  chronology: `occurredAtSort NULLS LAST, asset_event_details.chronology_order NULLS LAST, ${AS_TOLD}`,
  reveal: AS_TOLD,
}

/** The novel's own events: as they happened, or as its chapters tell them. Without a time, they happened as they are told. */
export function listTimelineEvents(
  connection: Connection,
  input: AssetRequests['assetTimelineList']['input'],
): TimelineEvent[] {
  const projectId = requireText(input.projectId, 'Project id is required.')
  const limit = Math.min(Math.max(input.limit ?? EVENTS, 1), MAX_EVENTS)
  const rows = statement(
    connection,
    `SELECT ${ASSET_COLUMNS}, ${LISTED_SETTING}, ${EVENT_FIELDS} FROM assets
     LEFT JOIN asset_event_details
       ON asset_event_details.asset_id = assets.id AND asset_event_details.deleted_at IS NULL
     LEFT JOIN chapters AS live ON live.id = asset_event_details.source_chapter_id
       AND live.project_id = @projectId AND live.deleted_at IS NULL
     WHERE assets.project_id = @projectId AND assets.type = 'event' AND assets.deleted_at IS NULL
     ORDER BY ${ORDERS[input.orderBy ?? 'chronology']}, assets.id LIMIT @limit OFFSET @offset`,
  ).all({ projectId, limit, offset: input.offset ?? 0 }) as (AssetRow & EventDetail)[]
  return toSummaries(connection, rows, projectId).map((summary, index) => ({
    ...summary,
    eventDetail: toEventDetail(rows[index]!),
  }))
}
