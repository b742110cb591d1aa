import type { EventPlace, StoryEra, TimelineEvent } from '../../../../shared/story/index.ts'

interface EraGroup {
  /** Absent for events that belong to none. */
  era: StoryEra | undefined
  events: TimelineEvent[]
}

/** Eras in their order, then the events of none; in each its events as they happened. They are given as they are told. */
export function groupEventsByEra(told: readonly TimelineEvent[], eras: readonly StoryEra[]): EraGroup[] {
  const inOrder = [...eras].sort((one, other) => one.order - other.order)
  const known = new Set(inOrder.map(({ id }) => id))
  const eraOf = ({ eventDetail: { eraId } }: TimelineEvent) =>
    eraId !== null && known.has(eraId) ? eraId : undefined
  return [...inOrder, undefined]
    .map((era) => ({ era, events: asTheyHappened(told.filter((event) => eraOf(event) === era?.id)) }))
    .filter((group) => group.events.length > 0)
}

/** Without a time, an event happened right after the one told before it; one that no chapter tells stands last. */
function asTheyHappened(told: readonly TimelineEvent[]): TimelineEvent[] {
  let time = -Infinity
  return told
    .map((event) => {
      const { occurredAtSort, sourceChapterId } = event.eventDetail
      time = occurredAtSort ?? (sourceChapterId === null ? Infinity : time)
      return { event, time }
    })
    .sort((one, other) => (one.time === other.time ? 0 : one.time - other.time))
    .map(({ event }) => event)
}

const DAY_MS = 86_400_000

/**
 * What must change for an event to stand where it was dropped among those of its era: behind `targetId` when it came
 * from before it, else in front of it. Other events keep their times wherever that is possible, since these may be
 * real dates; where no whole number is left between two, as few as it takes move with it.
 */
export function placeEvent(
  events: readonly TimelineEvent[],
  movedId: string,
  targetId: string,
  now: number,
): EventPlace[] {
  const from = events.findIndex(({ id }) => id === movedId)
  const to = events.findIndex(({ id }) => id === targetId)
  if (from < 0 || to < 0 || from === to) return []
  const moved = events[from]!
  const order = events.toSpliced(from, 1).toSpliced(to, 0, moved)

  // Without a time, an event goes with the one before it, and one that no chapter tells stands last. So a time is needed,
  // too, where another event comes before now, and by those last ones that the moved one goes behind.
  const followers = [events[from + 1], order[to + 1]]
  const needsTime = (event: TimelineEvent, place: number) =>
    event.eventDetail.sourceChapterId === null ? place < to : followers.includes(event)
  const dated = order
    .map((event) => ({ event, time: event === moved ? null : event.eventDetail.occurredAtSort }))
    .filter(({ event, time }, place) => event === moved || time !== null || needsTime(event, place))
  for (const one of dated) {
    if (one.time !== null) continue
    const known = dated.filter((other) => other === one || other.time !== null)
    const span = findRoom(known, known.indexOf(one))
    for (let at = span.first; at <= span.last; at++) known[at]!.time = timeAt(span, at - span.first, now)
  }
  return dated.flatMap(({ event, time }) =>
    time === event.eventDetail.occurredAtSort ? [] : [{ id: event.id, occurredAtSort: time! }],
  )
}

interface Span {
  first: number
  last: number
  /** Times that stay, on both sides of those that change. */
  after: number
  before: number
}

/** The shortest run of events around the one that needs a time that has as many numbers as events. */
function findRoom(order: readonly { time: number | null }[], place: number): Span {
  for (let more = 0; ; more++) {
    for (let ahead = 0; ahead <= more; ahead++) {
      const span = { first: place - ahead, last: place + more - ahead }
      if (span.first < 0 || span.last >= order.length) continue
      const after = order[span.first - 1]?.time ?? -Infinity
      const before = order[span.last + 1]?.time ?? Infinity
      if (before - after > span.last - span.first + 1) return { ...span, after, before }
    }
  }
}

function timeAt({ first, last, after, before }: Span, index: number, now: number): number {
  const count = last - first + 1
  if (after === -Infinity && before === Infinity) return now + index * DAY_MS
  if (after === -Infinity) return before - (count - index) * DAY_MS
  if (before === Infinity) return after + (index + 1) * DAY_MS
  return after + Math.round(((before - after) * (index + 1)) / (count + 1))
}
