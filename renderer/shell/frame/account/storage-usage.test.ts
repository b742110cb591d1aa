/*
 * Pins the byte texts, and the level, percentage and remainder of storage at their edges.
 */
import { expect, test } from 'vitest'
import { formatBytes } from '../../i18n/format-bytes.ts'
import { storageLevel, storageLine } from './storage-usage.ts'

test.each([
  [-5, '0 B'],
  [1023, '1023 B'],
  [1536, '2 KB'],
  [1.5 * 1024 ** 2, '1.5 MB'],
  [3 * 1024 ** 5, '3072.0 TB'],
])('%d bytes are %s', (bytes, text) => {
  expect(formatBytes(bytes, 'en-US')).toBe(text)
})

// With a limit of 0, 5 used bytes leave -5, which `formatBytes` shows as `0 B`. NaN counts as 0
// used, so all 100 remain.
test.each([
  [79, 100, 'ok', 79, '21 B'],
  [80, 100, 'warn', 80, '20 B'],
  [150, 100, 'full', 100, '0 B'],
  [5, 0, 'ok', 0, '0 B'],
  [Number.NaN, 100, 'ok', 0, '100 B'],
])('%d of %d is %s', (used, limit, level, percent, remainingLabel) => {
  expect(storageLevel(used, limit)).toBe(level)
  expect(storageLine(used, limit, 'en-US')).toMatchObject({ percent, remainingLabel })
})
