/*
 * Reads up to ten events together with who took part and who knew of them, as things stood before
 * a chapter. The told events come first, because they settle which of the asked ids are visible;
 * only those ids are then used to fetch involvement and awareness, once for all events. The rows
 * are shared out to their events in memory. Asked ids that no chapter before the place tells come
 * back in notVisible.
 */
import { type ChapterPlace } from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { distinctIds } from '../given-text.ts'
import { readEventAwarenessAtOrder, readInvolvementAtOrder } from '../ledger/index.ts'
import { findProjectAsset } from '../membership.ts'
import { readToldEvents, type ToldEvent } from './told-events.ts'

export const MAX_READ_EVENTS = 10
/**
 * Holds for each event separately and is applied after sorting, so the links kept are the first
 * thirty by name.
 */
const MAX_LINKS = 30

/** Who or what took part, or the other event in which this one did. */
interface EventLink {
  linkRef: string
  assetId: string
  assetName: string
  assetType: string
  role: 'involved'
  description: string | null
  direction: 'event_to_asset' | 'asset_to_event'
}

export interface ReadEvent extends ToldEvent {
  links: EventLink[]
  awareCharacters: { assetId: string; name: string; sourceChapterOrderIndex: number }[]
}

/** All that was known of these events before a chapter, in the order of the book. */
export function readEvents(
  connection: Connection,
  projectId: string,
  before: ChapterPlace,
  eventRefs: readonly string[],
): { events: ReadEvent[]; notVisible: string[] } {
  // Blank and repeated ids are gone before the cut and use up none of the ten places. An id past
  // the tenth appears in neither result.
  const wanted = distinctIds(eventRefs).slice(0, MAX_READ_EVENTS)
  const told = readToldEvents(connection, projectId, before, wanted).reverse()
  const eventAssetIds = told.map(({ eventRef }) => eventRef)
  const relations = readInvolvementAtOrder(connection, projectId, eventAssetIds, before)
  const known = readEventAwarenessAtOrder(connection, projectId, before, { eventAssetIds })
  // A relation between two asked events is listed under both: for A to B, A gets event_to_asset
  // and B gets asset_to_event.
  const linksOf = (eventRef: string): EventLink[] =>
    relations
      .flatMap(({ relationRef, sourceAssetId, targetAssetId, description }): EventLink[] => {
        if (sourceAssetId !== eventRef && targetAssetId !== eventRef) return []
        const isSource = sourceAssetId === eventRef
        const asset = findProjectAsset(connection, projectId, isSource ? targetAssetId : sourceAssetId)
        if (!asset) return []
        return [
          {
            linkRef: relationRef,
            assetId: asset.id,
            assetName: asset.name,
            assetType: asset.type,
            role: 'involved',
            description,
            direction: isSource ? 'event_to_asset' : 'asset_to_event',
          },
        ]
      })
      .sort((one, other) => compare(one.assetName, other.assetName) || compare(one.linkRef, other.linkRef))
      .slice(0, MAX_LINKS)
  return {
    events: told.map((event) => ({
      ...event,
      links: linksOf(event.eventRef),
      awareCharacters: known
        .filter(({ eventAssetId, awareness }) => eventAssetId === event.eventRef && awareness === 'aware')
        .map(({ characterAssetId: assetId, characterName: name, sourceChapterOrderIndex }) => ({
          assetId,
          name,
          sourceChapterOrderIndex,
        }))
        .sort(
          (one, other) =>
            one.sourceChapterOrderIndex - other.sourceChapterOrderIndex || compare(one.name, other.name),
        ),
    })),
    notVisible: wanted.filter((ref) => !eventAssetIds.includes(ref)),
  }
}

/**
 * Zero for equal texts lets the callers' || go on to the next sort key.
 */
const compare = (one: string, other: string): number => (one < other ? -1 : Number(one > other))
