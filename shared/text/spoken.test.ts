/*
 * Checks the blanks that betweenTexts sets around dictated words, first towards the text before
 * them, then towards the text behind.
 */
import { expect, test } from 'vitest'
import { betweenTexts } from './spoken.ts'

// A straight quotation mark opens after a blank, so nothing is set behind it; after a point it
// closes, and a blank follows.
test.each([
  ['', ' Hello. ', 'Hello.'],
  ['Hello.', 'How are you?', ' How are you?'],
  ['Hello. ', 'How are you?', 'How are you?'],
  ['你好。', '怎么样', '怎么样'],
  ['信上说：“', '别来。', '别来。'],
  ['안녕하세요.', '저는', ' 저는'],
  ['Hello.', '  ', ''],
  ['She said, “', 'Come.', 'Come.'],
  ['She said, "', 'Come.', 'Come.'],
  ['"Come." (', 'He came.', 'He came.'],
  ['"Come."', 'He came.', ' He came.'],
])('behind “%s” comes “%s” as “%s”', (before, spoken, written) => {
  expect(betweenTexts(before, spoken)).toBe(written)
})

// With nothing before the words, just the blank behind them can differ.
test.each([
  ['came', 'slowly', 'came '],
  ['came', ' slowly', 'came'],
  ['came', '.', 'came'],
  ['退了', '下去', '退了'],
])('“%s” before “%s” is written as “%s”', (spoken, after, written) => {
  expect(betweenTexts('', spoken, after)).toBe(written)
})
