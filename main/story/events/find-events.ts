/*
 * Searches the events told before a chapter and returns one page of them. Candidates come from a
 * short list tied to the wanted assets or from a walk back through the novel; they pass the word
 * query first, then, in batches, the check of who took part. Reading stops once a match beyond the
 * page is found.
 */
import { cutText } from '../../../shared/text/index.ts'
import { type ChapterPlace } from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { distinctIds } from '../given-text.ts'
import { holdsWords } from '../names.ts'
import { type EventParticipation, findEventsOfFew, readParticipation } from './participation.ts'
import { readToldEvents, type ToldEvent, walkBackThroughEvents } from './told-events.ts'

export type { EventParticipation } from './participation.ts'

export const MAX_FOUND_EVENTS = 50
const FOUND_EVENTS = 10
const SUMMARY_LENGTH = 160
/** So many events are asked at once who had to do with them. */
const BATCH = 32

export interface FoundEvent extends Pick<
  ToldEvent,
  'eventRef' | 'name' | 'summary' | 'storyTimeText' | 'importance' | 'sourceChapter'
> {
  /** Only where somebody was asked for. */
  participation?: EventParticipation[]
}

interface FoundEvents {
  items: FoundEvent[]
  hasMore: boolean
  nextOffset: number | null
}

/** What was told before a chapter, the latest first: with all words of a query, and with any of these assets. */
export function searchEvents(
  connection: Connection,
  projectId: string,
  before: ChapterPlace,
  search: { query?: string; participantAssetIds?: readonly string[]; limit?: number; offset?: number } = {},
): FoundEvents {
  const { query, participantAssetIds = [], limit = FOUND_EVENTS, offset = 0 } = search
  const assetIds = distinctIds(participantAssetIds)
  const found: FoundEvent[] = []
  // One more than the page needs: offset 10 and limit 10 want 21. The 21st only proves that there
  // is more, and the next offset is 20.
  const wanted = offset + limit + 1
  let batch: ToldEvent[] = []
  const take = () => {
    const eventIds = batch.map(({ eventRef }) => eventRef)
    const participants =
      assetIds.length > 0 && readParticipation(connection, projectId, before, { eventIds, assetIds })
    for (const event of batch) {
      const participation = participants ? participants.get(event.eventRef) : undefined
      // Undefined means nobody was asked for and lets the event pass; an empty list drops it.
      // `readParticipation` must therefore give an empty list, not a missing entry, where none
      // took part.
      if (participation?.length !== 0) found.push(toFoundEvent(event, participation))
    }
    batch = []
  }
  // Null, also when no asset was asked for, leads to the walk through the novel.
  const few = assetIds.length ? findEventsOfFew(connection, projectId, assetIds) : null
  const told = few
    ? readToldEvents(connection, projectId, before, few)
    : walkBackThroughEvents(connection, projectId, before)
  for (const event of told) {
    if (!holdsWords([event.name, event.summary, event.canonicalDetail ?? ''], query)) continue
    if (batch.push(event) < BATCH) continue
    take()
    if (found.length >= wanted) break
  }
  // Handles the last batch of fewer than 32; after a `break` the batch is empty and adds nothing.
  take()
  const hasMore = found.length >= wanted
  return {
    items: found.slice(offset, offset + limit),
    hasMore,
    nextOffset: hasMore ? offset + limit : null,
  }
}

/** An event as lists have it. */
export function toFoundEvent(event: ToldEvent, participation?: EventParticipation[]): FoundEvent {
  // A summary of exactly 160 characters stays whole; a longer one is cut and ends in an ellipsis.
  const { eventRef, name, summary, storyTimeText, importance, sourceChapter } = event
  return {
    eventRef,
    name,
    summary: summary.length > SUMMARY_LENGTH ? `${cutText(summary, SUMMARY_LENGTH)}…` : summary,
    storyTimeText,
    importance,
    sourceChapter,
    ...(participation && { participation }),
  }
}
