/*
 * Checks which places findText reports in a line and when fitCapital changes a replacement.
 */
import { expect, test } from 'vitest'
import { findText, fitCapital } from './find-text.ts'

test.each([
  ['lamp', 'Lamp, lamps, LAMP', ['Lamp', 'lamp', 'LAMP']],
  ['Will', 'Will will go. WILL he?', ['Will']],
  ["don't", 'I don’t.', ['don’t']],
  ['aa', 'aaaaa', ['aa', 'aa']],
  ['é', 'cafe\u0301 é', ['e\u0301', 'é']],
  ['灯', '灯塔上的灯', ['灯', '灯']],
  ['', 'nothing', []],
])('%j is found in %j', (text, line, expected) => {
  // The places refer to the line as given, so an é made of two characters is cut out whole.
  const found = findText(line, { text, isWholeWords: false })
  expect(found.map(({ start, end }) => line.slice(start, end))).toEqual(expected)
})

test('whole words are those of scripts that have words', () => {
  const find = (line: string, text: string) => findText(line, { text, isWholeWords: true }).length
  // The Al in "also" is no whole word, whereas 灯 counts even inside 灯塔.
  expect([find('Al also saw Al.', 'Al'), find('灯塔', '灯')]).toEqual([2, 1])
})

test.each([
  ['lantern', 'Lamp', 'lamp', 'Lantern'],
  ['lantern', 'lamp', 'lamp', 'lantern'],
  ['tom', 'Will', 'Will', 'tom'],
])('%j takes the place of %j, found by %j, as %j', (replacement, found, query, expected) => {
  expect(fitCapital(replacement, found, query)).toBe(expected)
})
