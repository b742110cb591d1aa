/*
 * Checks in a table which books `findNewMatches` recognises in the author's reports.
 */
import { expect, test } from 'vitest'
import type { OfficialBook, PersonalReport } from '../../../shared/research/index.ts'
import { findNewMatches } from './official.ts'

const book = (bookId: string, title = 'Emma') => ({ bookId, title, author: 'Jane Austen' }) as OfficialBook
/**
 * Case, full stop and spacing differ from those of `book`, so a match also shows that they don't
 * count.
 */
const report = (bookId: string | null, bookTitle = 'EMMA.') =>
  ({ id: 'r', bookId, bookTitle, bookAuthor: 'Jane  Austen' }) as PersonalReport

// Two entries with the id 'a' are editions of one book and match; 'a' and 'b' under one name leave
// it open, so nothing is answered.
test.each([
  ['a book that nobody has recognised yet', [book('a')], report(null), ['a']],
  ['one that is known under an id that is gone', [book('a')], report('gone'), ['a']],
  ['one that is recognised already', [book('a'), book('b', 'Other')], report('b'), []],
  ['a book of which there are two editions', [book('a'), book('a')], report(null), ['a']],
  ['two books of one name', [book('a'), book('b')], report(null), []],
  ['a book that is missing there', [book('a')], report(null, 'Emma’s sister'), []],
])('%s', (_what, books, own, expected) => {
  expect(findNewMatches(books, [own]).map(({ bookId }) => bookId)).toEqual(expected)
})
