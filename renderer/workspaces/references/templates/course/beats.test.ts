/*
 * Pins down the arithmetic of the course: shifting beats, finding those that begin too early, and
 * sharing out lanes.
 */
import { expect, test } from 'vitest'
import type { TemplateBeat } from '../../../../../shared/templates/index.ts'
import { moveBeat, placeBeats, tooLateFor } from './beats.ts'

const beat = (id: string, start: number, end: number, ...after: string[]): TemplateBeat => ({
  id,
  label: `The beat ${id}`,
  role: 'setup',
  start,
  end,
  after,
})

// The shift is clamped before rounding: 90 to 99 moved by 5 has room for 1 only, giving 91 to 100.
test.each([
  [beat('a', 10, 20), 5, [15, 25]],
  [beat('a', 10, 20), 0.26, [10.3, 20.3]],
  [beat('a', 90, 99), 5, [91, 100]],
  [beat('a', 0, 10), -5, [0, 10]],
])('%j moved by %d stands at %j', (moved, by, [start, end]) => {
  expect(moveBeat(moved, by)).toMatchObject({ start, end })
})

test('a beat that begins before the one it follows has ended is told of it', () => {
  const first = beat('a', 0, 40)
  expect(tooLateFor(beat('b', 35, 50, 'a'), [first])).toEqual([first])
  expect(tooLateFor(beat('b', 40, 50, 'a', 'gone'), [first])).toEqual([])
})

// Each label has 10 characters, so 130 of 600 pixels, about 21.7%. That pushes "b" at 10 out of
// lane 0, while "d" at 40 fits there again.
test('names that would touch go to lanes of their own, and one at the end is written before it', () => {
  const placed = placeBeats(
    [beat('c', 90, 95), beat('a', 0, 5), beat('b', 10, 15), beat('d', 40, 45)],
    [0, 100],
    600,
  )
  expect(placed.map(({ beat: { id }, lane, isAtEnd }) => [id, lane, isAtEnd])).toEqual([
    ['a', 0, false],
    ['b', 1, false],
    ['d', 0, false],
    ['c', 0, true],
  ])
})
