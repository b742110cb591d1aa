/*
 * Checks that a search matches a chapter's title or its number, also one written in Chinese
 * numerals.
 */
import { expect, test } from 'vitest'
import { filterChapters } from './arrange-chapters.ts'

const titles = ['序章', '第八百一十二章 归来', '1812', 'The Storm']
/**
 * "The Storm" has no number in its title and is found by its place, 4; the second chapter counts
 * as 812, not 2.
 */
const loose = titles.map((title, at) => ({ id: title, title, orderIndex: at + 1, wordCount: 0 }))

test.each([
  ['812', ['第八百一十二章 归来', '1812']],
  ['第812章', ['第八百一十二章 归来']],
  ['4', ['The Storm']],
  ['2', ['1812']],
  ['storm', ['The Storm']],
])('a search for "%s" finds chapters by their words and by their number', (query, found) => {
  expect(filterChapters({ loose, volumes: [] }, query).loose.map(({ title }) => title)).toEqual(found)
})
