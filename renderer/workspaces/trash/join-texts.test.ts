/*
 * Runs joinTexts over pairs of texts and compares the joined text and the isPlain flag. The rows
 * go from additions that merge cleanly to rewritten and moved paragraphs, where both versions stay
 * and isPlain turns false.
 */
import { expect, test } from 'vitest'
import { joinTexts } from './join-texts.ts'

// In the last row 'One' stands twice in the result but once in either text, so isPlain is false
// though nothing was rewritten.
test.each([
  ['each has added a paragraph of its own', 'New\nOne\nTwo', 'One\nTwo\nLast', 'New\nOne\nTwo\nLast', true],
  ['only one has a blank line', 'One\n\nTwo', 'One\nTwo', 'One\n\nTwo', true],
  [
    'a line stands in both texts twice',
    'One\n-\nTwo\n-',
    'One\n-\nTwo\n-\nLast',
    'One\n-\nTwo\n-\nLast',
    true,
  ],
  ['one has rewritten a paragraph', 'One\nTwo', 'One\nTwo, at last', 'One\nTwo\nTwo, at last', false],
  [
    'both have rewritten two paragraphs',
    'Wren lights the lamp.\nOld Ash never sighs.',
    'Wren lights the lamp late.\nOld Ash never sighs here.',
    'Wren lights the lamp.\nWren lights the lamp late.\nOld Ash never sighs.\nOld Ash never sighs here.',
    false,
  ],
  ['blank lines part them', 'One\n\nTwo', 'One\n\nTwo, at last', 'One\n\nTwo\n\nTwo, at last', false],
  ['one has moved a paragraph', 'One\nTwo\nLast', 'Two\nLast\nOne', 'One\nTwo\nLast\nOne', false],
])('where %s, both stand together', (_, mine, theirs, text, isPlain) => {
  expect(joinTexts(mine, theirs)).toEqual({ text, isPlain })
})
