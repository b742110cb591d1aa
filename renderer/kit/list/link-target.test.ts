/*
 * Pins the `rel` of a link: unchanged unless the target is `_blank`, else the caller's tokens in
 * their order, then the missing ones.
 */
import { expect, test } from 'vitest'
import { computeTargetAndRel } from './link-target.ts'

test.each([
  [undefined, undefined, undefined],
  ['_self', 'author', 'author'],
  ['_blank', undefined, 'noopener noreferrer'],
  ['_blank', ' author  noreferrer ', 'author noreferrer noopener'],
  ['_blank', 'noreferrer noopener', 'noreferrer noopener'],
])('a link to %s with rel "%s" has rel "%s"', (target, given, rel) => {
  expect(computeTargetAndRel(target, given)).toEqual({ target, rel })
})
