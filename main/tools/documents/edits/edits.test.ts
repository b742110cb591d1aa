/*
 * Pins down how passages are located, replaced and refused, and what is offered for one that is
 * missing. The tables run through `apply`, which sets a limit of 1000 characters and no `mend`, so
 * a result depends on the text and its edits alone. The last test calls `closestAnchor` directly
 * and checks its similarity against a second count.
 */
import { expect, test } from 'vitest'
import { closestAnchor } from './closest.ts'
import { applyDocumentEdits } from './edits.ts'

const edit = (oldText: string, newText: string) => ({ oldText, newText })
const apply = (text: string, ...edits: ReturnType<typeof edit>[]) =>
  applyDocumentEdits(text, edits, { maxChars: 1000 })

test('passages are replaced where they stand, whatever the order of the edits', () => {
  // Sent in the reverse of their order in the text. The deleted first line takes its break along,
  // since nothing stands before it that a gap could part from the rest.
  const edits = [edit('Rain is', 'Fog is'), edit('No dreams.\n', ''), edit('No prologue.', 'No map.')]
  expect(apply('No dreams.\nNo prologue.\nRain is never a metaphor.', ...edits)).toMatchObject({
    text: 'No map.\nFog is never a metaphor.',
    matchedBy: ['exact', 'exact', 'exact'],
  })
})

// Columns after the name: text, `oldText`, `newText`, result, and the first level that finds the
// passage. Undone escapes are looked up from `line-endings` on, so they report that level even
// where only a quote was escaped.
test.each([
  ['line breaks and blanks before them', 'a b \r\nc d', 'b\nc', 'x\ny', 'a x \r\ny d', 'line-endings'],
  ['white space', 'one  two\n\n　　three', 'two three', 'x', 'one  x', 'whitespace'],
  ['signs', '她说：“走吧……”——没有回头。', '她说:"走吧..."--没有回头', '她走了', '她走了。', 'punctuation'],
  ['blank lines around it', 'One.', '\n\nOne.\n', '\nTwo.\n', 'Two.', 'trimmed'],
  [
    'escaped quotes',
    'He said "no" twice.',
    'said \\"no\\"',
    'said \\"yes\\"',
    'He said "yes" twice.',
    'line-endings',
  ],
  ['escaped line breaks', 'One.\nTwo.', 'One.\\nTwo.', 'A.\\nB.', 'A.\nB.', 'line-endings'],
  ['accents written by themselves', 'Bến tàu.'.normalize('NFD'), 'Bến tàu', 'Sóng', 'Sóng.', 'exact'],
  ['a blank for a paragraph', 'One.\n\nTwo three.', ' Two', ' Four', 'One.\n\nFour three.', 'whitespace'],
  [
    'the gaps between its paragraphs',
    'One.\nTwo.\n\nThree.',
    'One.\n\nTwo.\n\nThree.',
    'One.\n\nTwo!\n\nThree!',
    'One.\nTwo!\n\nThree!',
    'whitespace',
  ],
  [
    'accents and signs',
    'Bến “tàu”.'.normalize('NFD'),
    'Bến "tàu"',
    'Sóng "tàu"',
    `Sóng “${'tàu'.normalize('NFD')}”.`,
    'punctuation',
  ],
  ['a new break behind it', 'One “two”. Three.', '"two".', '"two".\n', 'One “two”.\n Three.', 'punctuation'],
])(
  'a passage is found although its copy differs in %s',
  (_what, text, oldText, newText, after, matchedBy) => {
    expect(apply(text, edit(oldText, newText))).toMatchObject({ text: after, matchedBy: [matchedBy] })
  },
)

test('a word changes wherever it stands', () => {
  // `left` stands between the two places of `Crisp`, so places of different edits have to be
  // sorted together. Without `replaceAll` the name would be refused as ambiguous.
  const everywhere = { ...edit('Crisp', 'Hobb'), replaceAll: true }
  expect(apply('Crisp left.\nOld Crisp slept.', everywhere, edit('left', 'came')).text).toBe(
    'Hobb came.\nOld Hobb slept.',
  )
})

/**
 * Single and double breaks alternate, which shows which gap survives: without `Two.` a single one
 * above meets a double one below, and the double one stays.
 */
const PLACES = 'One.\nTwo.\n\nThree.\nFour.\n\nFive.'
test.each([
  [['Two.'], 'One.\n\nThree.\nFour.\n\nFive.'],
  [['Two.\n', 'Three.'], 'One.\n\nFour.\n\nFive.'],
  [['Four.', 'Three.'], 'One.\nTwo.\n\nFive.'],
  [['Three.\nFour.'], 'One.\nTwo.\n\nFive.'],
  [['One.', 'Two.'], 'Three.\nFour.\n\nFive.'],
  [['Five.', 'Four.'], 'One.\nTwo.\n\nThree.'],
  [['\nFour.\n\n'], 'One.\nTwo.\n\nThree.\n\nFive.'],
  [['\n\nThree.\nFour.'], 'One.\nTwo.\n\nFive.'],
])('without %j no gap is left that was not there', (gone, after) => {
  expect(apply(PLACES, ...gone.map((passage) => edit(passage, ''))).text).toBe(after)
})

// The last case sits just over the limit: ten characters less `No` leave 8, and 993 more make
// 1001. `aa` in `aaa` counts twice because its copies may overlap.
test.each([
  ['missing', 'No dreams.', [edit('No sheep.', '')], 'ANCHOR_NOT_FOUND'],
  ['there twice', 'aaa', [edit('aa', '')], 'ANCHOR_AMBIGUOUS'],
  [
    'there twice but for its signs',
    '“No,” she said. "No," he said.',
    [edit('”No,“', '')],
    'ANCHOR_AMBIGUOUS',
  ],
  ['part of a longer sign', '等等……走。', [edit('等等。', '')], 'ANCHOR_NOT_FOUND'],
  ['escaped on purpose', 'He said "no".', [edit('said \\"no"', '')], 'ANCHOR_NOT_FOUND'],
  ['overlapping', 'No dreams.\nNo map.', [edit('dreams.\nNo', ''), edit('No map', '')], 'OVERLAPPING_EDITS'],
  ['too long', 'No dreams.', [edit('No', 'x'.repeat(993))], 'DOCUMENT_TOO_LARGE'],
])('a passage that is %s changes nothing', (_what, text, edits, code) => {
  expect(() => apply(text, ...edits)).toThrow(expect.objectContaining({ code }))
})

test('for a missing passage there is the one most like it', () => {
  const text = `${'The tide was out. '.repeat(500)}Mei left the lantern with Hobb. ${'Nobody came. '.repeat(500)}`
  // The anchor has 29 characters, so the window spans 59 and moves on by 7. It need not start
  // where the sentence does, hence `toContain`.
  const { offset, similarity, text: found } = closestAnchor(text, 'Mei gave the lantern to Hobb.')
  expect(found).toContain('left the lantern with Hobb')
  expect(text.slice(offset, offset + found.length)).toBe(found)
  // As counted anew for the one window.
  const pairs = (words: string) =>
    new Set(
      words
        .split('')
        .slice(1)
        .map((sign, at) => words[at] + sign),
    )
  const [mine, theirs] = [pairs(found), pairs('Mei gave the lantern to Hobb.')]
  const shared = [...mine].filter((pair) => theirs.has(pair)).length
  // Fails if pairs that left the moving window were still counted, since this count knows only the
  // passage returned.
  expect(similarity).toBeCloseTo((2 * shared) / (mine.size + theirs.size), 10)
  // An empty text never enters the loop, so the initial candidate comes back.
  expect(closestAnchor('', 'Mei')).toEqual({ text: '', offset: 0, similarity: 0 })
})
