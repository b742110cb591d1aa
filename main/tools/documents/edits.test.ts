/*
 * Tries applyDocumentEdits on one short text, for edits that fit and for those that must throw.
 */
import { expect, test } from 'vitest'
import { applyDocumentEdits } from './edits.ts'

/**
 * "No " stands in it twice and "No sheep." nowhere; the overlapping pair shares the second "No".
 */
const TEXT = 'No dreams.\nNo prologue.\nRain is never a metaphor.'
const edit = (oldText: string, newText: string) => ({ oldText, newText })

test('passages are replaced where they stand, whatever the order of the edits', () => {
  // The later passage comes first, and the other edit shortens the text before it.
  const edits = [edit('Rain is', 'Fog is'), edit('No dreams.\n', '')]
  expect(applyDocumentEdits(TEXT, edits)).toBe('No prologue.\nFog is never a metaphor.')
})

test.each([
  ['missing', [edit('No sheep.', '')], 'ANCHOR_NOT_FOUND'],
  ['there twice', [edit('No ', 'Some ')], 'ANCHOR_AMBIGUOUS'],
  ['overlapping', [edit('No dreams.\nNo', ''), edit('No prologue', '')], 'OVERLAPPING_EDITS'],
])('a passage that is %s changes nothing', (_what, edits, code) => {
  expect(() => applyDocumentEdits(TEXT, edits)).toThrow(expect.objectContaining({ code }))
})
