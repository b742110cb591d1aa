/*
 * Checks the offset past a double break: the third "Anna" stands at 23 in the prose, but at 24 in
 * the plain text.
 */
import { expect, test } from 'vitest'
import { notePassage } from './note-passage.ts'

test('of words that stand there several times, the selected ones are noted', () => {
  const plainText = 'Anna rowed.\n\nAnna sang.\nAnna slept.'
  const { noteOf } = notePassage(plainText, { text: 'Anna slept', place: { line: 2, start: 0, end: 10 } })
  const { textRangeStart, textRangeEnd } = noteOf(0, 4)
  expect([textRangeStart, plainText.slice(textRangeStart, textRangeEnd)]).toEqual([24, 'Anna'])
})
