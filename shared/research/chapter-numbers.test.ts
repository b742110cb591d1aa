/*
 * Checks how chapters get the numbers that readers use, and how a name or number leads back to a
 * place. Lists of titles go through `chapterNumbers`, whose answers are compared place by place.
 * Later cases add lengths, gaps and numbers given beforehand, then go the other way with
 * `findPlaces` and `withChapterNames`. Ordinals count from 0 here, but places from 1.
 */
import { expect, test } from 'vitest'
import { chapterNumbers, findPlaces, withChapterNames } from './index.ts'

const bookOf = (...titles: string[]) => titles.map((title, ordinal) => ({ title, ordinal }))

test.each([
  ['a title page has no number', ['The Ferry', 'Chapter 1', 'Chapter 2', 'Epilogue'], [null, 1, 2, null]],
  [
    'nor have other pages, however many',
    ['The Ferry', 'Copyright', 'For Ann', 'Chapter 1', 'Chapter 2', 'Notes', 'Thanks'],
    [null, null, null, 1, 2, null, null],
  ],
  [
    'nor has one between chapters that are counted on',
    ['The Ferry', 'Salt', '1. The Lamp', 'Rain', '2. The Pier', 'Wind', '3. The Sea', 'Thanks'],
    [null, null, 1, null, 2, null, 3, null],
  ],
  ['titles without numbers are counted', ['The Lamp', 'Seven', 'The Pier'], [1, 2, 3]],
  ['nor has a prologue', ['Prologue: 1912', 'The Lamp', 'The Pier', 'Epilogue'], [null, 1, 2, null]],
  ['nor in Chinese', ['版权信息', '楔子', '灯塔', '番外一 海'], [null, null, 1, null]],
  ['nor in German', ['Inhalt', 'Der Sturm', 'Die See', 'Danksagung'], [null, 1, 2, null]],
  [
    'each part begins anew',
    ['Emma', 'Part One', 'Chapter 1', 'Chapter 2', 'Part Two', 'Chapter 1'],
    [null, null, 1, 2, null, 3],
  ],
  [
    'nor have the parts of an appendix',
    ['Chapter 1', 'Chapter 2', 'Appendix', '1. Terms', '2. Sources'],
    [1, 2, null, null, null],
  ],
  ['a serial counts one twice', ['第1章', '第2章', '第2章', '第3章'], [1, 2, null, 3]],
])('%s', (_, titles, numbers) => {
  // The row about parts that begin anew reads 1, 2, 1 from its titles. The fall back to 1 makes
  // the chapters count by place, less the three other pages: 5 + 1 - 3 = 3.
  const chapters = bookOf(...titles)
  expect(chapters.map(({ ordinal }) => chapterNumbers(chapters)(ordinal))).toEqual(numbers)
})

test('short pages in front are no chapters, and a short chapter is one', () => {
  const lengths = { Emma: 20, 'For Ann': 9, 'The Lamp': 9000, 'The Pier': 30, 'The Sea': 8000 }
  // The first page of 200 characters or more opens the story, here the one at ordinal 2. Behind it
  // length no longer matters, so the 30 characters of "The Pier" still count.
  const chapters = Object.entries(lengths).map(([title, charCount], ordinal) => ({
    title,
    charCount,
    ordinal,
  }))
  expect(chapters.map(({ ordinal }) => chapterNumbers(chapters)(ordinal))).toEqual([null, null, 1, 2, 3])
})

test('a chapter that was not read is counted from those that were', () => {
  const numberOf = chapterNumbers([
    { title: 'Chapter 3', ordinal: 4 },
    { title: 'Chapter 9', ordinal: 10 },
  ])
  // Ordinal 0 would be 3 + 0 - 4 = -1, which is no number. Ordinal 6 is counted on from the
  // nearest one before it: 3 + 6 - 4 = 5.
  expect([0, 2, 6, 12].map(numberOf)).toEqual([null, 1, 5, 11])
})

test('the second part alone is numbered as in the whole book', () => {
  // As every entry brings its number, the titles aren't read for one.
  const numberOf = chapterNumbers([
    { title: 'Chapter 1', ordinal: 12, number: 11 },
    { title: 'Chapter 2', ordinal: 13, number: 12 },
  ])
  expect([12, 13, 14].map(numberOf)).toEqual([11, 12, 13])
})

test('a chapter is found in its part, however that is written', () => {
  const places = findPlaces(bookOf('Volume I · Chapter I', 'Volume I · Chapter II', 'Volume II · Chapter I'))
  expect(['Volume II, chapter I', 'VOLUME I · CHAPTER I', 3].map(places)).toEqual([3, 1, 3])
})

test('a chapter is named as its readers do, and keeps its place', () => {
  const chapters = bookOf('The Ferry', 'Prologue', 'Chapter 1', 'Chapter 2')
  const places = findPlaces(chapters)
  expect([1, 'Chapter 2', 'Prologue', 9, 'Epilogue'].map(places)).toEqual([3, 4, 2, undefined, undefined])
  const analysis = {
    promises: [{ label: 'lamp', setup: 2, payoff: 3 }],
    rhythm: [{ label: 'storm', chapter: 4 }, { label: 'calm' }],
  }
  // Place 2 is ordinal 1, a prologue without a number, so its title stands in. Place 3 becomes
  // chapter 1.
  expect(withChapterNames(analysis, chapters)).toEqual({
    promises: [{ label: 'lamp', setup: 'Prologue', payoff: 1 }],
    rhythm: [{ label: 'storm', chapter: 2 }, { label: 'calm' }],
  })
})
