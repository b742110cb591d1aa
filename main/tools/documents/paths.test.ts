/*
 * Checks that canonical paths survive parsing and rebuilding unchanged, and that other spellings
 * are refused.
 */
import { expect, test } from 'vitest'
import { documentPath, parseDocumentPath } from './paths.ts'

test.each([
  ['app://projects/', 'app', ['projects'], true],
  ['app://projects/%E4%B8%AD/a%20b%23.md', 'app', ['projects', '中', 'a b#.md'], false],
  [`draft://${'x'.repeat(2040)}`, 'draft', ['x'.repeat(2040)], false],
] as const)('%s is the only path of its document', (path, scheme, segments, directory) => {
  expect(parseDocumentPath(path)).toEqual({ scheme, segments, directory })
  expect(documentPath(scheme, segments, directory)).toBe(path)
})

// `%41` is a needlessly encoded "A", `%e4` has lower-case digits, and `%E4%B8` breaks off within a
// character.
test.each([
  'app://',
  'app:///',
  'APP://projects/',
  'file://projects/',
  'app://projects/?x',
  'app://projects/#x',
  'app://projects//x',
  'app://projects/x//',
  'app://projects/../x',
  'app://projects/%2e%2e/x',
  'app://projects/a%2Fb',
  'app://projects/a%5Cb',
  'app://projects/%00',
  'app://projects/%41',
  'app://projects/%e4%b8%ad/',
  'app://projects/中/',
  'app://projects/%E4%B8/',
  `draft://${'x'.repeat(2041)}`,
])('%s is no path of a document', (path) => {
  expect(() => parseDocumentPath(path)).toThrow(expect.objectContaining({ code: 'INVALID_PATH' }))
})
