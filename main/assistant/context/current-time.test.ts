/*
 * Checks that formatUtcOffset flips the sign of getTimezoneOffset and shows minutes only where the
 * hours aren't whole.
 */
import { expect, test } from 'vitest'
import { formatUtcOffset } from './current-time.ts'

test.each([
  [0, 'UTC+0'],
  [-480, 'UTC+8'],
  [-330, 'UTC+5:30'],
  [210, 'UTC-3:30'],
  [30, 'UTC-0:30'],
])('a clock that is %i minutes behind the world time shows %s', (minutes, shown) => {
  expect(formatUtcOffset({ getTimezoneOffset: () => minutes } as Date)).toBe(shown)
})
