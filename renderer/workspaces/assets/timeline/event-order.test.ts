import fc from 'fast-check'
import { expect, test } from 'vitest'
import type { TimelineEvent } from '../../../../shared/story/index.ts'
import { groupEventsByEra, placeEvent } from './event-order.ts'

const event = (id: string, occurredAtSort: number | null, eraId: string | null = null) =>
  ({ id, eventDetail: { occurredAtSort, eraId } }) as TimelineEvent
const ids = (events: readonly TimelineEvent[]) => events.map(({ id }) => id).join('')
const inOrder = (events: readonly TimelineEvent[]) => groupEventsByEra(events, [])[0]!.events
const after = (events: readonly TimelineEvent[], places: ReturnType<typeof placeEvent>) =>
  inOrder(
    events.map((one) =>
      event(one.id, places.find(({ id }) => id === one.id)?.occurredAtSort ?? one.eventDetail.occurredAtSort),
    ),
  )

const DAY = 86_400_000
const NOW = 1_000_000

test.each([
  ['to the front, a day earlier', [100, 200, 300], 'ca', { c: 100 - DAY }],
  ['into the middle of the room there is', [100, 200, 300], 'ab', { a: 250 }],
  ['to the end, a day later', [100, 200, 300], 'ac', { a: 300 + DAY }],
  ['between two that follow at once: the next one makes room', [10, 11, 500, 900], 'db', { d: 173, b: 337 }],
  [
    'behind one without a time, which gets one',
    [10, null, null],
    'ac',
    { b: NOW, c: NOW + DAY, a: NOW + 2 * DAY },
  ],
])('an event goes %s', (_title, keys, [moved, target], changed) => {
  const events = keys.map((key, index) => event('abcd'[index]!, key))
  const places = placeEvent(events, moved!, target!, NOW)
  expect(Object.fromEntries(places.map(({ id, occurredAtSort }) => [id, occurredAtSort]))).toEqual(changed)
})

test('an event always lands where it was dropped, and as many others as can keep their times', () => {
  const key = fc.option(fc.integer({ min: 0, max: 12 }), { nil: null })
  fc.assert(
    fc.property(
      fc.array(key, { minLength: 2, maxLength: 12 }),
      fc.nat(11),
      fc.nat(11),
      (keys, one, other) => {
        const events = inOrder(keys.map((time, index) => event(String.fromCharCode(97 + index), time)))
        const [from, to] = [one % keys.length, other % keys.length]
        const places = placeEvent(events, events[from]!.id, events[to]!.id, NOW)
        const wanted = events.toSpliced(from, 1).toSpliced(to, 0, events[from]!)
        expect(ids(after(events, places))).toBe(ids(wanted))
        const [previous, next] = [wanted[to - 1], wanted[to + 1]].map(
          (neighbour) => neighbour?.eventDetail.occurredAtSort,
        )
        if (from !== to && typeof previous === 'number' && typeof next === 'number' && next - previous > 1) {
          expect(places).toHaveLength(1)
        }
      },
    ),
  )
})

test('events stand under their eras, and under none when theirs is gone', () => {
  const eras = [
    { id: 'late', name: 'Late', order: 1 },
    { id: 'early', name: 'Early', order: 0 },
    { id: 'empty', name: 'Empty', order: 2 },
  ]
  const groups = groupEventsByEra(
    [
      event('a', 1, 'gone'),
      event('b', null, 'early'),
      event('c', 5, 'early'),
      event('d', 0, 'late'),
      event('e', 5, 'early'),
    ],
    eras,
  )
  expect(groups.map(({ era, events }) => [era?.name, ids(events)])).toEqual([
    ['Early', 'ceb'],
    ['Late', 'd'],
    [undefined, 'a'],
  ])
})
