/*
 * Gathers up to twelve past events as reminders for a chapter. Events with a participant from the
 * scene come first; only where they leave room are the events cited by the given plotlines read
 * and added behind them. Both kinds pass through the same reduction to a hint.
 */
import { type ChapterPlace } from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { type FoundEvent, readToldEvents, searchEvents, toFoundEvent } from '../events/index.ts'
import { selectPlotlineEffects } from '../plotlines/index.ts'

/** What a chapter should not forget: events of those who are in it, then events on which a running plotline rests. */
export interface EventHint extends Pick<FoundEvent, 'eventRef' | 'name' | 'summary' | 'sourceChapter'> {
  /** Who of the scene took part. */
  involvedAssetIds: string[]
}

const MAX_EVENT_HINTS = 12

export function readEventHints(
  connection: Connection,
  projectId: string,
  before: ChapterPlace,
  { assetIds, plotlineIds }: { assetIds: readonly string[]; plotlineIds: readonly string[] },
): EventHint[] {
  const search = { participantAssetIds: assetIds, limit: MAX_EVENT_HINTS }
  const hints = assetIds.length ? searchEvents(connection, projectId, before, search).items.map(toHint) : []
  if (hints.length === MAX_EVENT_HINTS) return hints
  // An event can have a participant in the scene and also be cited by a plotline; without this set
  // it would be listed twice.
  const known = new Set(hints.map(({ eventRef }) => eventRef))
  const cited = selectPlotlineEffects(connection, projectId, { before, plotlineIds })
    .flatMap(({ eventRefs }) => eventRefs)
    .filter((ref) => !known.has(ref))
  const others = readToldEvents(connection, projectId, before, cited).map((event) =>
    toHint(toFoundEvent(event)),
  )
  return [...hints, ...others].slice(0, MAX_EVENT_HINTS)
}

/**
 * Those who merely know of an event are left out, so an event found through such a character can
 * have an empty list here.
 */
const toHint = ({ eventRef, name, summary, sourceChapter, participation = [] }: FoundEvent): EventHint => ({
  eventRef,
  name,
  summary,
  sourceChapter,
  involvedAssetIds: participation.filter(({ role }) => role === 'involved').map(({ assetId }) => assetId),
})
