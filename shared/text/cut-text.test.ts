/*
 * Pins that `cutText` keeps within its limit of UTF-16 units and never splits an emoji or accented
 * letter.
 */
import { expect, test } from 'vitest'
import { cutText } from './cut-text.ts'

test.each([
  ['abc', 3, 'abc'],
  ['abcd', 3, 'abc'],
  ['ab🗡️', 3, 'ab'],
  ['ab👩‍🚀 leaves', 4, 'ab'],
  ['ab👩‍🚀 leaves', 7, 'ab👩‍🚀'],
  ['cafe\u0301s', 4, 'caf'],
])('%j has at most %i units as %j', (text, limit, cut) => {
  expect(cutText(text, limit)).toBe(cut)
})
