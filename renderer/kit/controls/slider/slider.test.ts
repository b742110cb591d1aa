/*
 * Checks the arithmetic under the slider without rendering it: snapping, placement in CSS lengths,
 * and the limits two thumbs set each other.
 */
import { expect, test } from 'vitest'
import { fractionAt, percentOf, positionOf, snapToStep, spanBetween } from './geometry.ts'
import { keyTarget, moveThumb, thumbBounds } from './values.ts'

// The grid starts at the minimum, a value halfway goes up even below zero, and a step of 0 leaves
// the value alone.
test.each([
  [0.30000000000000004, 0, 0.1, 0.3],
  [7, 0, 0, 7],
  [12, 10, 5, 10],
  [12.5, 10, 5, 15],
  [13, 10, 5, 15],
  [-7.5, -10, 5, -5],
])('%f on the grid from %f by %f is %f', (value, min, step, snapped) => {
  expect(snapToStep(value, min, step)).toBe(snapped)
})

test('the thumb stays on its track, and the pointer means what the thumb shows', () => {
  expect([0, 50, 100].map(positionOf)).toEqual(['calc(0% + 10px)', 'calc(50% + 0px)', 'calc(100% - 10px)'])
  // The centres lie at 20% + 6px and 60% - 2px, which are 40% - 8px apart.
  expect(spanBetween(20, 60)).toBe('calc(40% - 8px)')
  expect([10, 110, 210].map((offset) => fractionAt(offset, 220))).toEqual([0, 0.5, 1])
  expect([fractionAt(5, 10), fractionAt(5, 0)]).toEqual([0.5, 0])
  expect(percentOf(3, 3, 3)).toBe(0)
})

test('the thumbs of a range keep their distance and say how far they can go', () => {
  const scale = { min: 0, max: 50, step: 5, minStepsBetweenThumbs: 1 }
  expect(moveThumb([20, 30], 0, 50, scale)).toEqual([25, 30])
  expect(moveThumb([20, 30], 1, 0, scale)).toEqual([20, 25])
  expect(thumbBounds([20, 30], 0, scale)).toEqual({ min: 0, max: 25 })
  expect(thumbBounds([20, 30], 1, scale)).toEqual({ min: 25, max: 50 })
  // PageUp asks for 98, which snaps to 100 and is then cut to 50.
  expect(moveThumb([48], 0, keyTarget('PageUp', 48, scale)!, scale)).toEqual([50])
  expect(keyTarget('a', 48, scale)).toBeUndefined()
})
