import { expect, test } from 'vitest'
import { chapterNumbers, withChapterPlaces } from './index.ts'

const bookOf = (...titles: string[]) => titles.map((title, ordinal) => ({ title, ordinal }))

test.each([
  ['a title page has no number', ['The Ferry', 'Chapter 1', 'Chapter 2', 'Epilogue'], [null, 1, 2, null]],
  [
    'nor have other pages, however many',
    ['The Ferry', 'Copyright', 'For Ann', 'Chapter 1', 'Chapter 2', 'Notes', 'Thanks'],
    [null, null, null, 1, 2, null, null],
  ],
  ['titles without numbers are counted', ['The Lamp', 'Seven', 'The Pier'], [1, 2, 3]],
  ['each part begins anew', ['Emma', 'Chapter 1', 'Chapter 2', 'Chapter 1'], [null, 1, 2, 3]],
])('%s', (_, titles, numbers) => {
  const chapters = bookOf(...titles)
  expect(chapters.map(({ ordinal }) => chapterNumbers(chapters)(ordinal))).toEqual(numbers)
})

test('a chapter that was not read is counted from those that were', () => {
  const numberOf = chapterNumbers([
    { title: 'Chapter 3', ordinal: 4 },
    { title: 'Chapter 9', ordinal: 10 },
  ])
  expect([0, 2, 6, 12].map(numberOf)).toEqual([null, 1, 5, 11])
})

test('what a report says of chapter 2 stands at its place behind the title page', () => {
  const analysis = {
    promises: [
      { label: 'lamp', setup: 1, payoff: 2 },
      { label: 'goat', setup: 1, payoff: 9 },
    ],
    rhythm: [
      { label: 'storm', chapter: 2 },
      { label: 'calm', chapter: 9 },
    ],
  }
  expect(withChapterPlaces(analysis, bookOf('The Ferry', 'Chapter 1', 'Chapter 2'))).toEqual({
    promises: [{ label: 'lamp', setup: 2, payoff: 3 }],
    rhythm: [{ label: 'storm', chapter: 3 }, { label: 'calm' }],
  })
})
