/*
 * Checks which sentence is chosen when the quoted words occur twice: the clicked place counts
 * while the words stand there, otherwise the first occurrence does.
 */
import { expect, test } from 'vitest'
import { sentencesAround } from './finding-rewrite.tsx'

const PROSE = 'Rain. “Later,” said Wren.\nShe rowed. “No,” said Wren. Fog.'

test.each([
  ['where they were clicked', { line: 1, start: 17, end: 26 }, '“No,” said Wren.'],
  [
    'where they stand first, once something else stands there',
    { line: 1, start: 2, end: 11 },
    '“Later,” said Wren.',
  ],
  ['where they stand first, from the report', undefined, '“Later,” said Wren.'],
])('words of an issue that stand twice are written anew %s', (_where, place, expected) => {
  expect(sentencesAround(PROSE, 'said Wren', place)?.text.trim()).toBe(expected)
})
