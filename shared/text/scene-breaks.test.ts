/*
 * Checks where keepSceneBreaks leaves blank lines when a new text replaces an old one. The rows
 * vary how the new text is spaced, how much of its wording stays, and what is known of the book
 * around it.
 */
import { expect, test } from 'vitest'
import { keepSceneBreaks } from './scene-breaks.ts'

const OLD = 'Mei waited at the pier.\nNobody came.\n\nThe next day she left.\nHobb saw her go.'
/**
 * Reworded, but near enough to be known again: at the break "Nobody came." counts 1 and the
 * paragraph below it 2 × 4 / 11, about 0.73, together well above the 0.6 that is needed.
 */
const NEW = 'Mei waited on the pier.\nNobody came.\n\nThe next day she was gone.\nHobb saw her go.'

// Where nothing is alike, the break keeps its relative place: before paragraph 2 of 4 in the old
// text, so before 3 of 6 in the new one, counted from 0. With `whole` equal to the old text and a
// single line break between paragraphs, it goes instead.
test.each([
  { case: 'without any blank line', written: NEW.replace('\n\n', '\n'), text: NEW },
  { case: 'with a blank line everywhere', written: NEW.replace(/\n+/g, '\n\n'), text: NEW },
  {
    case: 'with one paragraph more',
    written: `It rained.\n\n${NEW.replace(/\n+/g, '\n\n')}`,
    text: `It rained.\n${NEW}`,
  },
  {
    case: 'with other scenes',
    written: 'Snow.\n\nMei left.\nHobb slept.',
    text: 'Snow.\n\nMei left.\nHobb slept.',
  },
  {
    case: 'with a scene of one paragraph more',
    written: 'Hobb saw her go.\n\nSnow fell.',
    old: 'Hobb saw her go.',
    whole: OLD,
    text: 'Hobb saw her go.\n\nSnow fell.',
  },
  {
    case: 'of one scene',
    written: 'Snow fell.\nOwls called.\nAll slept.',
    whole: OLD,
    text: 'Snow fell.\nOwls called.\nAll slept.',
  },
  {
    case: 'in other words',
    written:
      'At the pier stood Mei.\n\nFor hours.\n\nAll alone.\n\nShe left the day after.\n\nOnly Hobb was up.',
    whole: OLD,
    text: 'At the pier stood Mei.\nFor hours.\nAll alone.\n\nShe left the day after.\nOnly Hobb was up.',
  },
  {
    case: 'without the first scene',
    written: 'The next day she left.\n\nHobb saw her go.\n\nHe waved.',
    whole: OLD,
    text: 'The next day she left.\nHobb saw her go.\nHe waved.',
  },
  {
    case: 'for a passage that is told quite differently',
    written: 'Snow fell.\n\nOwls called.\n\nDogs barked.\n\nCats slept.\n\nAll froze.\n\nAll thawed.',
    text: 'Snow fell.\nOwls called.\nDogs barked.\n\nCats slept.\nAll froze.\nAll thawed.',
  },
  {
    case: 'in a book with a blank line between all paragraphs',
    written: 'One.\nTwo.',
    old: 'Three.',
    whole: 'Three.\n\nFour.\n\nFive.',
    text: 'One.\n\nTwo.',
  },
])('a new text $case ends its scenes where the old one did', ({ written, old = OLD, whole, text }) => {
  // A row without `old` replaces OLD; one without `whole` leaves it undefined, and the usual gap
  // is then measured in the old text itself.
  expect(keepSceneBreaks(written, old, whole)).toBe(text)
})
