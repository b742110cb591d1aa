/*
 * Checks how spans turn into counts: overlapping passages are merged before they are measured, and
 * sections that are no chapters add characters but no chapter.
 */
import { expect, test } from 'vitest'
import { readingScopeOf } from './reading-scope.ts'

// The four numbers are start and end of two spans in a chapter of 100 characters. In the last row
// 40 to 90 and 0 to 60 share 20, so 50 + 60 gives 90; the later span comes first, so sorting is
// tested too.
test.each([
  ['both halves', [0, 50, 50, 100], { fullyReadChapters: 1, charactersRead: 100 }],
  ['one half twice', [0, 50, 0, 50], { fullyReadChapters: 0, charactersRead: 50 }],
  ['two parts that overlap', [40, 90, 0, 60], { fullyReadChapters: 0, charactersRead: 90 }],
])('what was read of a chapter counts once: %s', (_, [start, end, again, until], expected) => {
  const chapter = { id: 'c', ordinal: 0, title: 'One', charCount: 100, available: true, reason: null }
  const source = { revisionId: 'r', catalogComplete: true, chapters: [chapter] }
  const spans = [
    { id: 'a', chapterId: 'c', start: start!, end: end! },
    { id: 'b', chapterId: 'c', start: again!, end: until! },
  ]
  expect(readingScopeOf(source, spans, 'en-US')).toMatchObject({ readChapters: 1, ...expected })
})

test('of a printed book only the chapters are counted', () => {
  const titles = ['Emma', 'Prologue', 'Chapter 1', 'Chapter 2', 'Chapter 2', 'Notes']
  const chapters = titles.map((title, ordinal) => ({
    id: `c${ordinal}`,
    ordinal,
    title,
    charCount: 100,
    available: true,
    reason: null,
  }))
  // Three sections are read to their end, which makes 300 characters, but one of them is no
  // chapter.
  const spans = [0, 1, 2].map((at) => ({ id: `s${at}`, chapterId: `c${at}`, start: 0, end: 100 }))
  expect(readingScopeOf({ revisionId: 'r', catalogComplete: true, chapters }, spans, 'en-US')).toMatchObject({
    knownChapters: 4,
    fullyReadChapters: 2,
    charactersRead: 300,
  })
})
