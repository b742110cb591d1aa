/*
 * Reads the events that chapters tell. An event is spread over two rows, one in assets with its
 * name and importance and one in asset_event_details with its summary, story time and source
 * chapter, and it counts only while both are undeleted. Its links come from readEventLinks, and
 * positions in the book come from the shared place helpers, so that looking back from a chapter
 * follows the same order as elsewhere.
 */
import { beforePlace, type ChapterPlace, isBefore, latestFirst, placeColumns } from '../../novel/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import type { ToldEvent } from '../events/index.ts'
import { type EventLink, readEventLinks } from './event-links.ts'

/** Something that happens in a chapter. */
export interface ChapterEvent extends Omit<ToldEvent, 'sourceChapter'> {
  links: EventLink[]
}

/** The events of a chapter in the order in which they were recorded, and when each was last touched, or a relation of it. */
export function listChapterEvents(
  connection: Connection,
  projectId: string,
  chapterId: string,
): (ChapterEvent & { updatedAt: number })[] {
  // The time is the latest of three: the asset, its details and the newest relation change that
  // starts at the event. A deleted relation counts with its time of deletion, so taking a link
  // back also moves the time: 100, 120 and a deletion at 150 give 150. The coalesce to 0 is needed
  // because SQLite's max with several arguments is null as soon as one of them is, which would
  // happen to an event without relations.
  const rows = statement(
    connection,
    `SELECT assets.id AS eventRef, assets.name, details.summary, details.canonical_detail AS canonicalDetail,
       nullif(trim(details.occurred_at_text), '') AS storyTimeText, details.occurred_at_sort AS storyTimeSort,
       assets.importance,
       max(assets.updated_at, details.updated_at, coalesce((
         SELECT max(coalesce(changes.deleted_at, changes.updated_at)) FROM asset_relation_changes changes
         WHERE changes.source_asset_id = assets.id AND changes.project_id = @projectId
       ), 0)) AS updatedAt
     FROM asset_event_details details
     JOIN assets ON assets.id = details.asset_id AND assets.type = 'event' AND assets.deleted_at IS NULL
     WHERE details.source_chapter_id = @chapterId AND details.deleted_at IS NULL
       AND assets.project_id = @projectId
     ORDER BY details.created_at, details.rowid`,
  ).all({ projectId, chapterId }) as (Omit<ChapterEvent, 'links'> & {
    updatedAt: number
  })[]
  // One query fetches the links for all events, which are then dealt out by eventRef. An event
  // without links gets an empty list.
  const ids = rows.map(({ eventRef }) => eventRef)
  const links = readEventLinks(connection, projectId, chapterId, ids)
  return rows.map((row) => ({
    ...row,
    links: links
      .filter(({ eventRef }) => eventRef === row.eventRef)
      .map(({ assetId, assetName, role, description }) => ({ assetId, assetName, role, description })),
  }))
}

/** Where in the book an event is told: nowhere when its chapter is gone. Undefined when the novel has no such event. */
export function findEventPlace(
  connection: Connection,
  projectId: string,
  eventId: string,
): { name: string; place: ChapterPlace | null } | undefined {
  // The chapter is joined with LEFT JOIN so that an event whose chapter is deleted still gives a
  // row; an inner join would make it look as if the event did not exist.
  const row = statement(
    connection,
    `SELECT assets.name, ${placeColumns('chapters')}
     FROM assets JOIN asset_event_details details ON details.asset_id = assets.id AND details.deleted_at IS NULL
     LEFT JOIN chapters ON chapters.id = details.source_chapter_id AND chapters.deleted_at IS NULL
     WHERE assets.id = ? AND assets.project_id = ? AND assets.type = 'event' AND assets.deleted_at IS NULL`,
  ).get(eventId, projectId) as ({ name: string } & ChapterPlace) | undefined
  if (!row) return undefined
  const { name, ...place } = row
  // The place columns are all null when no chapter was joined, whatever the cast says, and the id
  // is enough to tell.
  return { name, place: place.id === null ? null : place }
}

/** What earlier chapters tell, the latest first: events that a chapter may speak of again. */
export const listEarlierEvents = (
  connection: Connection,
  projectId: string,
  before: ChapterPlace,
  limit: number,
): { eventRef: string; name: string; chapterOrder: number }[] =>
  statement(
    connection,
    `SELECT assets.id AS eventRef, assets.name, chapters.order_index AS chapterOrder
     FROM chapters CROSS JOIN asset_event_details details
       ON details.source_chapter_id = chapters.id AND details.deleted_at IS NULL
     JOIN assets ON assets.id = details.asset_id AND assets.type = 'event' AND assets.deleted_at IS NULL
     WHERE chapters.project_id = @projectId AND chapters.deleted_at IS NULL AND ${isBefore('chapters')}
     ORDER BY ${latestFirst('chapters')}, details.created_at DESC, details.rowid DESC LIMIT @limit`,
  ).all({ projectId, ...beforePlace(before), limit }) as {
    /**
     * Rows run from the nearest earlier chapter backwards, and within a chapter from the event
     * recorded last, so the limit drops the oldest. CROSS JOIN stops SQLite from reordering the
     * first two tables, which keeps chapters as the outer loop.
     */
    eventRef: string
    name: string
    chapterOrder: number
  }[]
