/*
 * Tests how events are sorted within their eras and which times change when one is dropped
 * elsewhere. Fixed cases pin exact numbers, while a property test tries random mixtures of times,
 * missing times and events without a chapter. The helpers build events with just the fields that
 * sorting reads, and apply the returned places before sorting again, so results are judged by the
 * order one would see.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import type { TimelineEvent } from '../../../../shared/story/index.ts'
import { groupEventsByEra, placeEvent } from './event-order.ts'

const event = (
  id: string,
  occurredAtSort: number | null,
  {
    eraId = null,
    sourceChapterId = 'chapter',
  }: { eraId?: string | null; sourceChapterId?: string | null } = {},
) => ({ id, eventDetail: { occurredAtSort, eraId, sourceChapterId } }) as TimelineEvent
const ids = (events: readonly TimelineEvent[]) => events.map(({ id }) => id).join('')
/**
 * Without eras all events fall into a single group. The list must not be empty, since empty groups
 * are left out and there would be no first one.
 */
const inOrder = (told: readonly TimelineEvent[]) => groupEventsByEra(told, [])[0]!.events
/**
 * Keeps the order in which the events are told, because those without a time take their place from
 * it.
 */
const after = (told: readonly TimelineEvent[], places: ReturnType<typeof placeEvent>) =>
  inOrder(
    told.map(({ id, eventDetail: { occurredAtSort, sourceChapterId } }) =>
      event(id, places.find((place) => place.id === id)?.occurredAtSort ?? occurredAtSort, {
        sourceChapterId,
      }),
    ),
  )

const DAY = 86_400_000
/**
 * Passed in place of the clock, so that the expected times are fixed.
 */
const NOW = 1_000_000

// In the fourth case d lands between 10 and 11, where no whole number is free. So b moves too, and
// both are spread between 10 and 500: 10 + 490/3 gives 173 and 10 + 2 × 490/3 gives 337, rounded.
test.each([
  ['to the front, a day earlier', [100, 200, 300], 'ca', { c: 100 - DAY }],
  ['into the middle of the room there is', [100, 200, 300], 'ab', { a: 250 }],
  ['to the end, a day later', [100, 200, 300], 'ac', { a: 300 + DAY }],
  ['between two that follow at once: the next one makes room', [10, 11, 500, 900], 'db', { d: 173, b: 337 }],
  [
    'ahead of one without a time: that and the one behind get times, not those before and after them',
    [null, null, null, null, null, null],
    'dc',
    { d: NOW, c: NOW + DAY, e: NOW + 2 * DAY },
  ],
])('an event goes %s', (_title, keys, [moved, target], changed) => {
  // Each event is named by its position, so 'ca' drops the third event on the first.
  const events = keys.map((key, index) => event('abcdef'[index]!, key))
  const places = placeEvent(events, moved!, target!, NOW)
  // Compares the whole set of changes, so an event that changes needlessly fails the test as well.
  expect(Object.fromEntries(places.map(({ id, occurredAtSort }) => [id, occurredAtSort]))).toEqual(changed)
})

test('an event always lands where it was dropped, and as many others as can keep their times', () => {
  // The narrow range makes equal and adjacent times frequent, and these are the cases in which
  // others have to move.
  const keys = fc.array(fc.option(fc.integer({ min: 0, max: 12 }), { nil: null }), { maxLength: 8 })
  fc.assert(
    fc.property(keys, keys, fc.nat(15), fc.nat(15), (ofChapters, byHand, one, other) => {
      const told = [...ofChapters, ...byHand].map((time, index) =>
        event(String.fromCharCode(97 + index), time, {
          sourceChapterId: index < ofChapters.length ? 'chapter' : null,
        }),
      )
      fc.pre(told.length > 1)
      const events = inOrder(told)
      // Brings any number into the list: 15 among six events means place 3. Both may be equal, and
      // then nothing should change.
      const [from, to] = [one % told.length, other % told.length]
      const places = placeEvent(events, events[from]!.id, events[to]!.id, NOW)
      const wanted = events.toSpliced(from, 1).toSpliced(to, 0, events[from]!)
      expect(ids(after(told, places))).toBe(ids(wanted))
      // The two neighbours at the new place, and the event that stood right behind the old one.
      const [previous, next, follower] = [wanted[to - 1], wanted[to + 1], events[from + 1]].map(
        (neighbour) => neighbour?.eventDetail.occurredAtSort,
      )
      if (from === to || typeof previous !== 'number' || typeof next !== 'number') return
      // A gap above 1 has a free whole number, so the moved event alone should change. A follower
      // without a time is the exception: it hung on the moved event and now needs a time of its
      // own.
      if (next - previous > 1 && follower !== null) expect(places).toHaveLength(1)
    }),
  )
})

test('without a time an event stands behind the one told before it, and last when no chapter tells it', () => {
  // Here a has nothing before it and comes first, e takes over the 9 of d, and c the 5 of b. Equal
  // times keep the order told, which gives b, c, d, e.
  const told = [event('a', null), event('d', 9), event('e', null), event('b', 5), event('c', null)]
  const byHand = event('f', null, { sourceChapterId: null })
  expect(ids(inOrder([...told, byHand]))).toBe('abcdef')
})

test('events stand under their eras, and under none when theirs is gone', () => {
  // Listed out of order on purpose; 'empty' has no events and must not show up as a group.
  const eras = [
    { id: 'late', name: 'Late', order: 1 },
    { id: 'early', name: 'Early', order: 0 },
    { id: 'empty', name: 'Empty', order: 2 },
  ]
  const groups = groupEventsByEra(
    [
      event('a', 1, { eraId: 'gone' }),
      event('b', null, { eraId: 'early' }),
      event('c', 5, { eraId: 'early' }),
      event('d', 0, { eraId: 'late' }),
      event('e', 5, { eraId: 'early' }),
    ],
    eras,
  )
  expect(groups.map(({ era, events }) => [era?.name, ids(events)])).toEqual([
    ['Early', 'bce'],
    ['Late', 'd'],
    [undefined, 'a'],
  ])
})
