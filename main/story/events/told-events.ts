import type { AssetImportance } from '../../../shared/story/index.ts'
import { beforePlace, type ChapterPlace, isBefore, latestFirst, placeBehind } from '../../novel/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { resolveChapterAnchor } from '../facts/index.ts'

/** An event that a chapter before the asked place tells. */
export interface ToldEvent {
  eventRef: string
  name: string
  summary: string
  canonicalDetail: string | null
  /** As the story says it. */
  storyTimeText: string | null
  storyTimeSort: number | null
  importance: AssetImportance
  sourceChapter: { chapterId: string; orderIndex: number; title: string }
}

/** The first place that doesn't count: that of the chapter that is asked about, or the one behind the last with text. */
export function resolveEventAnchorOrder(
  connection: Connection,
  projectId: string,
  asOfChapterId?: string | null,
): ChapterPlace {
  const { place, source } = resolveChapterAnchor(connection, projectId, asOfChapterId)
  return source === 'frontier' ? placeBehind(place) : place
}

/**
 * Goes back chapter by chapter, the latest first: of a long novel only as much is read as somebody takes. Until it has
 * ended the connection can't write.
 */
export function* walkBackThroughEvents(
  connection: Connection,
  projectId: string,
  before: ChapterPlace,
): Generator<ToldEvent> {
  // Not a shared statement: two walks may go on at the same time.
  const rows = connection.prepare(`${TOLD} ${LATEST_FIRST}`).iterate({ projectId, ...beforePlace(before) })
  for (const row of rows) yield eventFromRow(row as EventRow)
}

/** Those of these events that were told by then, the latest first. */
export const readToldEvents = (
  connection: Connection,
  projectId: string,
  before: ChapterPlace,
  eventIds: readonly string[],
): ToldEvent[] =>
  statement(
    connection,
    `${TOLD_AMONG} AND assets.id IN (SELECT value FROM json_each(@eventIds)) ${LATEST_FIRST}`,
  )
    .all({ projectId, ...beforePlace(before), eventIds: JSON.stringify(eventIds) })
    .map((row) => eventFromRow(row as EventRow))

type EventRow = Omit<ToldEvent, 'sourceChapter'> & {
  chapterId: string
  chapterOrder: number
  chapterTitle: string | null
}

const eventFromRow = ({ chapterId, chapterOrder, chapterTitle, ...row }: EventRow): ToldEvent => ({
  ...row,
  sourceChapter: { chapterId, orderIndex: chapterOrder, title: chapterTitle ?? '' },
})

const selectEvents = (sources: string) => `
  SELECT assets.id AS eventRef, assets.name, details.summary, details.canonical_detail AS canonicalDetail,
    nullif(trim(details.occurred_at_text), '') AS storyTimeText, details.occurred_at_sort AS storyTimeSort,
    assets.importance, chapters.id AS chapterId, chapters.order_index AS chapterOrder,
    chapters.title AS chapterTitle
  FROM ${sources}
  WHERE chapters.project_id = @projectId AND chapters.deleted_at IS NULL
    AND ${isBefore('chapters')}
    AND details.deleted_at IS NULL
    AND assets.project_id = @projectId AND assets.type = 'event' AND assets.deleted_at IS NULL`

const LATEST_FIRST = `ORDER BY ${latestFirst('chapters')}, details.created_at DESC, details.rowid DESC`

/** From the chapters to their events, which spares the sorting. */
const TOLD = selectEvents(`chapters
  CROSS JOIN asset_event_details details ON details.source_chapter_id = chapters.id
  CROSS JOIN assets ON assets.id = details.asset_id`)

/** From the events to their chapters. */
const TOLD_AMONG = selectEvents(`assets
  CROSS JOIN asset_event_details details ON details.asset_id = assets.id
  CROSS JOIN chapters ON chapters.id = details.source_chapter_id`)
