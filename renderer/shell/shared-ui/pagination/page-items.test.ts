/*
 * Checks the pager's row at both ends, in the middle and on either side of the limit of seven
 * pages.
 */
import { expect, test } from 'vitest'
import { pageItems } from './page-items.ts'

// With 8 pages the row for page 4 still has seven slots: 1, gap, 3, 4, 5, gap, 8.
test.each([
  [1, 1, '1'],
  [4, 7, '1 2 3 4 5 6 7'],
  [1, 10, '1 2 3 4 5 gap 10'],
  [4, 10, '1 gap 3 4 5 gap 10'],
  [6, 10, '1 gap 5 6 7 gap 10'],
  [10, 10, '1 gap 6 7 8 9 10'],
  [4, 8, '1 gap 3 4 5 gap 8'],
])('page %i of %i', (page, total, items) => {
  expect(pageItems(page, total).join(' ')).toBe(items)
})
