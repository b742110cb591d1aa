/*
 * Checks the sums and ranges that `createRowHeights` computes, without any page.
 */
import { expect, test } from 'vitest'
import { createRowHeights } from './row-heights.ts'

// The height 0 is skipped. Then 40 and 60 set the average to 50, and the later 80 no longer moves
// it.
test('rows not seen yet count as high as the first that were', () => {
  const heights = createRowHeights(30)
  expect(heights.heightOf({ from: 0, to: 100 })).toBe(3000)
  const isNew = [
    heights.note([[0, 0]]),
    heights.note([
      [0, 40],
      [1, 60],
    ]),
    heights.note([[2, 80]]),
  ]
  expect(isNew).toEqual([false, true, false])
  expect(heights.heightOf({ from: 0, to: 5 })).toBe(40 + 60 + 80 + 50 + 50)
})

// From 30 to 61, row 0 ends exactly at 30 and is out, while row 2 begins at 60 and is in.
test.each([
  [
    { start: 0, end: 100 },
    { from: 0, to: 4 },
  ],
  [
    { start: 30, end: 61 },
    { from: 1, to: 3 },
  ],
  [
    { start: -500, end: -400 },
    { from: 0, to: 1 },
  ],
  [
    { start: 290, end: 5000 },
    { from: 9, to: 10 },
  ],
  [
    { start: 9000, end: 9100 },
    { from: 9, to: 10 },
  ],
])('of ten rows of 30 px, %o shows %o', (stretch, rows) => {
  expect(createRowHeights(30).rowsIn(stretch, 10)).toEqual(rows)
})
