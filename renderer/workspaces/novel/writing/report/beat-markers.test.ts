import { expect, test } from 'vitest'
import { layoutBeatMarkers } from './beat-markers.ts'

test.each([
  [[0, 0.5, 1], 120, [10, 60, 110]],
  // Beats of one paragraph stand side by side, in their order.
  [[0.5, 0.5], 120, [60, 80]],
  [[1, 0.98], 120, [110, 90]],
  [[0.9, 0.9, 0.9, 0], 120, [70, 90, 110, 10]],
  // More than the track has room for are spread evenly.
  [[0, 0, 0, 0, 1], 60, [10, 20, 30, 40, 50]],
  [[0, 1], 20, [10, 10]],
  [[0.5], 0, []],
])('beats at %j on %i px stand at %j', (ratios, width, centers) => {
  const placed = layoutBeatMarkers(ratios, width, 20)
  expect(placed.toSorted((one, other) => one.index - other.index).map(({ center }) => center)).toEqual(
    centers,
  )
})
