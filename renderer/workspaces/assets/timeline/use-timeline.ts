import { useMemo, useRef, useState } from 'react'
import type { EventPlace, TimelineEvent } from '../../../../shared/story/index.ts'
import { quillVane, requireSignedInAccount, useAction, useRead } from '../../../shell/index.ts'
import { groupEventsByEra, placeEvent } from './event-order.ts'

export type OrderBy = 'chronology' | 'reveal'

/** As many as one answer holds. */
const PAGE_LENGTH = 500

/** As the chapters tell them. */
async function readTimeline(projectId: string): Promise<TimelineEvent[]> {
  const events: TimelineEvent[] = []
  for (;;) {
    const page = { limit: PAGE_LENGTH, offset: events.length }
    const next = await quillVane.listTimelineEvents({ projectId, orderBy: 'reveal', ...page })
    events.push(...next)
    if (next.length < PAGE_LENGTH) return events
  }
}

/** A novel's events by their eras, and a way to move one among those of its era, which shows at once. */
export function useTimeline(projectId: string, orderBy: OrderBy) {
  const timeline = useRead(`timeline:${projectId}`, () => readTimeline(projectId), {
    shows: ['assets', 'outline', 'ledger'],
    projectId,
  })
  const eras = useRead(`eras:${projectId}`, () => quillVane.listStoryEras({ projectId }), {
    shows: ['novels'],
    projectId,
  })

  /** What is not in the answer yet; of two places of an event the later one counts. */
  const [arranged, setArranged] = useState<readonly EventPlace[]>([])
  const unanswered = useRef(0)
  const arranging = useAction(async (places: EventPlace[]) => {
    await quillVane.arrangeTimelineEvents({ places })
    await timeline.refresh()
  }, 'assets.timeline.moveFailed')

  const groups = useMemo(() => {
    const places = new Map(arranged.map(({ id, occurredAtSort }) => [id, occurredAtSort]))
    const events = (timeline.value ?? []).map((event) => {
      const occurredAtSort = places.get(event.id)
      return occurredAtSort === undefined
        ? event
        : { ...event, eventDetail: { ...event.eventDetail, occurredAtSort } }
    })
    return orderBy === 'chronology'
      ? groupEventsByEra(events, eras.value ?? [])
      : [{ era: undefined, events }]
  }, [timeline.value, arranged, eras.value, orderBy])

  /** Puts an event where another one stands. */
  const move = async (movedId: string, wantedId: string) => {
    const group = groups.find(({ events }) => events.some(({ id }) => id === movedId))
    const places = placeEvent(group?.events ?? [], movedId, wantedId, Date.now())
    if (places.length === 0 || !requireSignedInAccount()) return
    setArranged((earlier) => [...earlier, ...places])
    unanswered.current++
    await arranging.run(places)
    // By now the answer has them all; after a failure the event goes back.
    if (--unanswered.current === 0) setArranged([])
  }

  return {
    eras,
    groups,
    // Without their eras, events would first stand in another order.
    isRead: timeline.value !== undefined && (eras.value !== undefined || eras.error !== undefined),
    hasFailed: timeline.error !== undefined,
    refresh: timeline.refresh,
    move,
    moveError: arranging.error,
  }
}
