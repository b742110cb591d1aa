import type { EventPlace, StoryEra, TimelineEvent } from '../../../../shared/story/index.ts'

interface EraGroup {
  /** Absent for events that belong to none. */
  era: StoryEra | undefined
  events: TimelineEvent[]
}

const keyOf = ({ eventDetail }: TimelineEvent) => eventDetail.occurredAtSort ?? Infinity

/** Eras in their order, then the events of none; in each its events by their time, those without one last. */
export function groupEventsByEra(events: readonly TimelineEvent[], eras: readonly StoryEra[]): EraGroup[] {
  const inOrder = [...eras].sort((one, other) => one.order - other.order)
  const known = new Set(inOrder.map(({ id }) => id))
  const eraOf = ({ eventDetail: { eraId } }: TimelineEvent) =>
    eraId !== null && known.has(eraId) ? eraId : undefined
  return [...inOrder, undefined]
    .map((era) => ({
      era,
      events: events
        .filter((event) => eraOf(event) === era?.id)
        // The difference of two that have no time is no number.
        .sort((one, other) => (keyOf(one) === keyOf(other) ? 0 : keyOf(one) - keyOf(other))),
    }))
    .filter((group) => group.events.length > 0)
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
  const order = events.toSpliced(from, 1).toSpliced(to, 0, events[from]!)

  // An event without a time stands behind all that have one, so that whatever comes before the moved one needs a time.
  let first = to
  while (first > 0 && keyOf(order[first - 1]!) === Infinity) first--
  const span = findRoom(order, first, to)
  return order.slice(span.first, span.last + 1).map(({ id }, index) => ({
    id,
    occurredAtSort: timeAt(span, index, now),
  }))
}

interface Span {
  first: number
  last: number
  /** Times that stay, on both sides of those that change. */
  after: number
  before: number
}

/** The shortest run of events around the moved one that has as many numbers as events. */
function findRoom(order: readonly TimelineEvent[], first: number, last: number): Span {
  for (let more = 0; ; more++) {
    for (let ahead = 0; ahead <= more; ahead++) {
      const span = { first: first - ahead, last: last + more - ahead }
      if (span.first < 0 || span.last >= order.length) continue
      const after = span.first > 0 ? keyOf(order[span.first - 1]!) : -Infinity
      const next = order[span.last + 1]
      const before = next ? keyOf(next) : Infinity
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
