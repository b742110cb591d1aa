/*
 * Checks which passages count as copied from a text that was read, and how such texts are kept by
 * session. The table and the paragraph test share one `ReadTexts`, filled before they run and only
 * queried afterwards. The last test goes through the session store instead.
 */
import { expect, test } from 'vitest'
import { WITHHELD_NOTICE } from '../../../shared/research/index.ts'
import { dropHeldValues, readTextsOf, rememberReadText } from './held-values.ts'
import { ReadTexts } from './read-texts.ts'

const BOOK = `Emma Woodhouse, handsome, clever, and rich, with a comfortable home and happy disposition, seemed to unite some
of the best blessings of existence; and had lived nearly twenty-one years in the world with very little to distress or vex her.`
const CHINESE = '船靠岸的时候，没有一个人看他。码头上的人都在看天，云从海那边压过来，像一床没有晾干的被子。'

const read = new ReadTexts()
read.add(BOOK, ['The Astonishing and Regrettable History of the Woodhouse Family of Highbury'])
// Here the title is part of a text that was read, so only its registration above keeps it from
// counting as a copy.
read.add(`The Astonishing and Regrettable History of the Woodhouse Family of Highbury\n${CHINESE}`)

// A copy weighs at least 40, a Chinese character counting twice: “handsome, clever, and rich” has
// 21 letters, the quoted “of the best … had lived” exactly 40.
test.each([
  ['a copied sentence', 'She “seemed to unite some of the best blessings of existence”, he says.', true],
  ['the same without its marks', 'with a comfortable home\nAND happy disposition seemed', true],
  ['a few words', 'He calls her handsome, clever, and rich.', false],
  ['a Chinese sentence', '作者写道：没有一个人看他。码头上的人都在看天，云从海那边压过来。', true],
  ['a few Chinese words', '他写“没有一个人看他”，就停了。', false],
  [
    'a long title',
    'I read The Astonishing and Regrettable History of the Woodhouse Family of Highbury.',
    false,
  ],
  [
    'a short quotation with its source',
    `> of the best blessings of existence; and had lived\n>\n> — Chapter 1`,
    false,
  ],
  ['one without', '> of the best blessings of existence; and had lived', true],
  ['a long one', `> ${BOOK.replace('\n', ' ')}\n>\n> — Chapter 1`, true],
])('%s', (_name, text, isCopied) => {
  expect(read.areIn({ analysis: { plot: [`A promise.\n\n${text}`] } })).toBe(isCopied)
})

test('only the paragraph that copies is withheld', () => {
  const copy = BOOK.slice(0, 120)
  // Both halves are copied, but neighbours share one notice and the break between them goes.
  expect(read.withoutCopies(`One.\n\n${copy}\n\n${BOOK.slice(120)}\n\nTwo.`)).toBe(
    `One.\n\n${WITHHELD_NOTICE}\n\nTwo.`,
  )
})

test('what no longer fits into memory may not be read', () => {
  const place = { sessionId: 's', runId: 'r' }
  expect(rememberReadText(place, BOOK)).toBe(true)
  expect(rememberReadText(place, 'Rain. '.repeat(1_000_000))).toBe(false)
  // The refusal leaves the earlier text in place.
  expect(readTextsOf('s')!.areIn(BOOK)).toBe(true)
  dropHeldValues('s')
  expect(readTextsOf('s')).toBeUndefined()
})
