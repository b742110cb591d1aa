/*
 * Checks how column widths resolve into CSS and a least table width, and how widths are guessed
 * from sample data.
 */
import { expect, test } from 'vitest'
import { pixel, proportional, resolveColumnWidths } from './columns.ts'
import { generateColumns } from './generate-columns.ts'

test('fixed columns keep their width and the others share the rest', () => {
  const { styles, tableMinWidth } = resolveColumnWidths([
    { key: 'a', width: pixel(100) },
    { key: 'b', width: pixel(50) },
    { key: 'c' },
    { key: 'd' },
  ])
  // Columns without a width take one share each and have no floor, so `c` and `d` get 1 / 2 and no
  // `minWidth`.
  expect(Object.fromEntries(styles)).toEqual({
    a: { width: '100px', minWidth: '100px' },
    b: { width: '50px', minWidth: '50px' },
    c: { width: '50%' },
    d: { width: '50%' },
  })
  expect(tableMinWidth).toBe(150)
})

test('a table is never narrower than lets every share reach its floor', () => {
  const { styles, tableMinWidth } = resolveColumnWidths([
    { key: 'a', width: proportional(1, { minWidth: 60 }) },
    { key: 'b', width: proportional(3, { minWidth: 90 }) },
    { key: 'c', width: pixel(10) },
  ])
  expect(styles.get('b')).toEqual({ width: '75%', minWidth: '90px' })
  // There are 4 shares: `a` needs 60 * 4 / 1 = 240 and `b` needs 90 * 4 / 3 = 120. The larger,
  // 240, plus the fixed 10 gives 250.
  expect(tableMinWidth).toBe(250)
  expect(() => proportional(0)).toThrow(RangeError)
})

// Text lengths 6, 7 and 16 fall on either side of the limits 6 and 15. An object has no text, so
// the four letters of the header decide.
test.each([
  ['abcdef', 1],
  ['abc def', 2],
  ['abcdefghi abcdef', 3],
  [{ not: 'shown' }, 1],
])('a field that holds %j gets a share of %i', (name, share) => {
  expect(generateColumns([{ name }])).toMatchObject([
    { key: 'name', header: 'Name', width: { value: share } },
  ])
})

test('the longest word of the first items sets the floor, whatever the header', () => {
  const items = [{ name: 'a' }, { name: 'a\tvery'.padEnd(22, 'y') }]
  const floors = [items, [{ name: 'a' }], []].map((data) =>
    generateColumns(data).map(({ width }) => (width?.type === 'proportional' ? width.minWidth : undefined)),
  )
  // The tab breaks the word, leaving 22 - 2 = 20 letters.
  expect(floors).toEqual([[20 * 8], [60], []])
  // Only the first five items are sampled, so the long sixth one changes nothing.
  const late = generateColumns([
    ...Array.from({ length: 5 }, () => ({ name: 'a' })),
    { name: 'b'.repeat(30) },
  ])
  expect(late).toMatchObject([{ width: { value: 1, minWidth: 60 } }])
})
