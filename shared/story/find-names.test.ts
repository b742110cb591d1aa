/*
 * Checks which passages the name finder marks where names overlap or differ in case or apostrophe.
 */
import { expect, test } from 'vitest'
import type { AssetNames } from './assets.ts'
import { createNameFinder } from './find-names.ts'

/**
 * Ids are row indexes, so the expected strings depend on this order.
 */
const assets: AssetNames[] = [
  ['沈渡', '渡'],
  ['沈渡口'],
  ['Will'],
  ['O’Brien', 'the old sailor'],
  ['old sailors’ home'],
].map((names, index) => ({ id: String(index), type: 'character', names }))

test.each([
  ['沈渡在沈渡口等。', ['0 沈渡', '1 沈渡口']],
  ['Will will go, said Willa. Will!', ['2 Will', '2 Will']],
  [
    "O'Brien is the old sailor of the old sailors’ home",
    ["3 O'Brien", '3 the old sailor', '4 old sailors’ home'],
  ],
])('%j speaks of %j', (text, expected) => {
  // Matches come longest first, not in reading order.
  const found = createNameFinder(assets)(text).toSorted((one, other) => one.start - other.start)
  // Slicing the given text proves the offsets fit its own spelling.
  expect(found.map(({ asset, start, end }) => `${asset.id} ${text.slice(start, end)}`)).toEqual(expected)
})
