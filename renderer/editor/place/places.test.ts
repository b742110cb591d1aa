/*
 * Checks the code that names a stretch of prose by line and offsets and finds it again after the
 * chapter has changed, along with the word count and the fitting of rewrites. Tests that need
 * Lexical nodes build a headless chapter through inChapter and read it inside the same update; the
 * others work on plain strings, a block reader over a Map or a mocked editor handle. Lines are
 * counted as in the prose, which has one break between paragraphs where the editor's plain text
 * has two.
 */
import { createHeadlessEditor } from '@lexical/headless'
import { $createListItemNode, $createListNode } from '@lexical/list'
import fc from 'fast-check'
import { $createLineBreakNode, $createParagraphNode, $createTextNode, $getRoot } from 'lexical'
import { expect, test, vi } from 'vitest'
import { proseOf } from '../../../shared/document/index.ts'
import { CHAPTER_YJS_NODES } from '../../../shared/document/nodes.ts'
import { fitVersion } from '../rewriting/version-text.ts'
import { acceptRewrite } from '../workspace/accept-rewrite.ts'
import { countWords, createCaretBlockIndex, resolveCaretWordIndex } from './caret-word-index.ts'
import type { ChapterEditorHandle } from './editor-handle.tsx'
import { $readLines } from './prose-lines.ts'
import { $readSelectedWords, $selectionAt, trimPassage } from './prose-selection.ts'
import {
  buildContextWindow,
  findPassageAgain,
  $resolveProseSelection,
  type SelectionToken,
} from './remembered-selection.ts'
import { $mentionBlockIndex } from './reveal.ts'

/** Runs `read` inside a chapter of these paragraphs. */
function inChapter<Result>(paragraphs: string[], read: () => Result): Result {
  const editor = createHeadlessEditor({ nodes: CHAPTER_YJS_NODES })
  let result: Result
  editor.update(
    () => {
      // An empty string becomes a paragraph without children, so a point in it has to name the
      // paragraph instead of a text node.
      $getRoot().append(
        ...paragraphs.map((text) => $createParagraphNode().append(...(text ? [$createTextNode(text)] : []))),
      )
      // Has to run inside the update, because the $ functions need an active editor.
      result = read()
    },
    { discrete: true },
  )
  return result!
}

test.each([
  [
    '　　灯塔亮了。\n',
    { line: 1, start: 0, end: 0, endLine: 2 },
    '灯塔亮了。',
    { line: 1, start: 2, end: 7 },
  ],
  [
    '\n 潮\n水 ',
    { line: 0, start: 3, end: 2, endLine: 2 },
    '潮\n水',
    { line: 1, start: 1, end: 1, endLine: 2 },
  ],
  [' 潮 ', { line: 0, start: 3, end: 6 }, '潮', { line: 0, start: 4, end: 5 }],
])('%j is rewritten without the blanks at its ends', (text, place, words, trimmed) => {
  // In the first row two wide blanks move start from 0 to 2, and the five characters left end at 7
  // on the same line, so endLine goes. In the second a break and a blank come first: the line
  // rises to 1, and start counts from the beginning of that line, giving 1 and not 3 + 1.
  expect(trimPassage({ text, place })).toEqual({ text: words, place: trimmed })
})

test.each([
  ['她走了。\n\n灯灭了。\n', '　　', '灯亮着。', '她走了。\n　　灯灭了。'],
  ['“走。”\n灯灭了。', '他说：', '灯亮着。', '“走。”\n灯灭了。'],
  // A blank line between two scenes is still there, whether the model sets one between all paragraphs or none.
  ['A\n\nB\n\nC', '', 'a\nb\n\nc', 'A\nB\n\nC'],
  ['A\nB\nC', '', 'a\n\nb\nc', 'A\n\nB\nC'],
  ['A\n\nB\nC', '', 'a\nb\n\nc', 'A\n\nB\nC'],
  ['A\nB\nC\nD', '', 'x\n\ny', 'A\nB\n\nC\nD'],
  ['A', '', 'a\n\nb', 'A'],
  ['"Don\'t," he said.', '', '“No,” he said.', '“Don’t,” he said.'],
])(
  'a version stands as far in as its passage, and with its scenes and signs: %j',
  (version, beforeContext, text, expected) => {
    const passage = { text, place: { line: 0, start: 0, end: 0 } }
    expect(fitVersion(version, { passage, beforeContext })).toBe(expected)
  },
)

test.each([
  ['two paragraphs', ['ab', 'cd'], { line: 0, start: 1, end: 1, endLine: 1 }, 'b\nc'],
  ['an empty one between', ['ab', '', 'cd'], { line: 0, start: 1, end: 1, endLine: 2 }, 'b\n\nc'],
  ['one paragraph', ['ab', 'cdef'], { line: 1, start: 1, end: 3 }, 'de'],
])('a selection over %s has its place', (_, paragraphs, place, text) => {
  const selected = inChapter(paragraphs, () => $readSelectedWords($selectionAt(place) ?? null))
  expect(selected).toEqual({ text, place })
})

test('a paragraph selected by three clicks ends where the empty one behind it begins', () => {
  const selected = inChapter(['ab', ''], () => {
    const selection = $selectionAt({ line: 0, start: 0, end: 2 })!
    selection.focus.set($getRoot().getLastChild()!.getKey(), 0, 'element')
    return $readSelectedWords(selection)
  })
  expect(selected).toEqual({ text: 'ab\n', place: { line: 0, start: 0, end: 0, endLine: 1 } })
})

test('the editor counts its lines as the assistant reads them', () => {
  const block = fc.array(fc.constantFrom('夜', 'rain ', '\n'), { maxLength: 5 })
  fc.assert(
    fc.property(
      fc.array(fc.record({ pieces: block, isItem: fc.boolean() }), { minLength: 1, maxLength: 6 }),
      (blocks) => {
        const { lines, plainText } = inChapter([], () => {
          for (const { pieces, isItem } of blocks) {
            const nodes = pieces.map((piece) =>
              piece === '\n' ? $createLineBreakNode() : $createTextNode(piece),
            )
            // The second entry stays empty, so that lines without any text node also occur inside
            // lists.
            if (isItem)
              $getRoot().append(
                $createListNode('bullet').append(
                  $createListItemNode().append(...nodes),
                  $createListItemNode(),
                ),
              )
            else $getRoot().append($createParagraphNode().append(...nodes))
          }
          return { lines: $readLines(), plainText: $getRoot().getTextContent() }
        })
        expect(lines.map(({ text }) => text).join('\n')).toBe(proseOf(plainText))
        // Breaks between written lines are halved and rounded up. Two line breaks in a row give
        // ceil(2 / 2) = 1, so the empty line between them gets the same index as the line below
        // and is dropped. What remains must count up from 0 without gaps or repeats.
        expect(lines.map(({ index }) => index)).toEqual([...lines.keys()])
      },
    ),
  )
})

test.each([
  ['where it was', ['潮水', '潮水'], { line: 1, start: 0, end: 2 }, { line: 1, start: 0, end: 2 }],
  [
    'where its text has moved to',
    ['夜', '潮水'],
    { line: 0, start: 0, end: 2 },
    { line: 1, start: 0, end: 2 },
  ],
  [
    'nowhere, since its text now stands twice',
    ['夜', '潮水', '潮水'],
    { line: 0, start: 0, end: 2 },
    undefined,
  ],
  ['nowhere, since its text is gone', ['夜'], { line: 0, start: 0, end: 2 }, undefined],
])('a remembered passage is found %s', (_, paragraphs, place, found) => {
  // The place wins while the words still stand there, even if they occur twice. Otherwise they
  // must occur exactly once: in the second row they are found at offset 2 and not again, in the
  // third a second find makes the answer undefined.
  const selected = inChapter(paragraphs, () =>
    $readSelectedWords($resolveProseSelection('潮水', place) ?? null),
  )
  expect(selected?.place).toEqual(found)
})

test.each([
  [
    'from the second paragraph on',
    '甲乙\n丙甲乙丁',
    '甲乙',
    { line: 1, start: 1, end: 3 },
    ['甲乙\n丙', '丁'],
  ],
  ['across paragraphs', '甲乙\n丙丁', '乙\n丙', undefined, ['甲', '丁']],
  ['whose place is stale', '甲乙丙', '丙', { line: 0, start: 0, end: 1 }, ['甲乙', '']],
  ['that is gone', '甲乙', '丁', undefined, ['甲乙', '']],
  [
    'that lies far from both ends, with whole words',
    `They don’t ${'a '.repeat(249)}HERE ${'b '.repeat(247)}bright`,
    'HERE',
    undefined,
    [`don’t ${'a '.repeat(249)}`, ` ${'b '.repeat(247)}`],
  ],
])('the surroundings of a passage %s', (_, prose, text, place, expected) => {
  // In the last row HERE begins at 509, so 500 characters back is offset 9, inside "don’t", and
  // the cut moves back to the start of that word at 5. Behind HERE the cut at 1013 falls inside
  // "bright" and moves back to 1008, which leaves the word out. For words that are gone, the end
  // of the prose serves as the context before.
  const { beforeContext, afterContext } = buildContextWindow(prose, text, place)
  expect([beforeContext, afterContext]).toEqual(expected)
})

test('only blocks that changed are counted again', () => {
  const texts = new Map([
    ['a', 'one two'],
    ['b', '潮水'],
    ['c', 'three'],
  ])
  const read: string[] = []
  const reader = {
    readBlockKeys: () => [...texts.keys()],
    readBlockText: (key: string) => {
      read.push(key)
      return texts.get(key) ?? ''
    },
  }
  const cache = createCaretBlockIndex()
  expect([countWords(cache, reader), resolveCaretWordIndex(cache, 'c', 'thr', reader)]).toEqual([5, 5])
  read.length = 0
  texts.set('b', '潮水退')
  // The reader cannot tell that a text has changed, so the caller marks the block. The new block
  // "d" needs no mark, as it has not been counted yet.
  cache.dirty.add('b')
  texts.set('d', 'four')
  // 2 words in "a", 3 in "b" and 1 in "c" stand before the caret; "a" and "c" are not read again.
  expect([resolveCaretWordIndex(cache, 'd', '', reader), read]).toEqual([6, ['b', 'd']])
  expect(resolveCaretWordIndex(cache, 'gone', '', reader)).toBeUndefined()
})

test.each([
  ['at the place that is given', '灯塔', 7, 1],
  ['where it comes first, when it does not stand there', '灯塔', 6, 0],
  ['at the place alone, when the text is blank', '  ', 7, 1],
  ['at the start, when the place is before it', '', -3, 0],
])('a mention is shown %s', (_, text, start, paragraph) => {
  // Starts count plain text: 4 characters and 2 breaks put the second paragraph at 6 and its 灯塔 at
  // 7. A start of -3 is raised to 0, since slice would count it from the end.
  expect(inChapter(['她在灯塔', '那灯塔'], () => $mentionBlockIndex(text, start))).toBe(paragraph)
})

test('an accepted rewrite takes the place of its passage, never by the offsets of another chapter', () => {
  const replaceSelectionText = vi.fn(() => 'replaced' as const)
  const editor = { replaceSelectionText } as unknown as ChapterEditorHandle
  const token = { chapterId: 'tide', text: '潮' } as SelectionToken
  const rewrite = { text: '浪', selectionText: '潮', token }
  expect(acceptRewrite(editor, 'tide', rewrite)).toBe('accepted')
  expect(acceptRewrite(editor, 'storm', rewrite)).toBe('reselect')
  // The call for "storm" must not have reached the editor, because the token belongs to "tide".
  expect(replaceSelectionText.mock.calls).toEqual([['浪', '潮', token]])
  expect(acceptRewrite(editor, 'tide', { ...rewrite, text: ' ' })).toBe('nothing')
})

test.each([
  ['nothing has changed', '他笑了。\n雨停了。\n他笑了。\n灯灭了。', 2],
  [
    'lines above put the same words into its old place',
    '一。\n二。\n他笑了。\n雨停了。\n他笑了。\n灯灭了。',
    4,
  ],
  ['the other one is gone', '雨停了。\n他笑了。\n灯灭了。', 1],
  ['its own words are gone', '他笑了。\n雨停了。\n她走了。\n灯灭了。', undefined],
  [
    'it stands there twice with all that is around it',
    '雨停了。\n他笑了。\n灯灭了。\n雨停了。\n他笑了。\n灯灭了。',
    undefined,
  ],
])('of two passages that read alike the right one is found again: %s', (_, now, line) => {
  // The second words have 44 characters, more than the 30 by which near surroundings are compared.
  for (const words of ['他笑了。', '灯灭了，谁也没有说话，'.repeat(4)]) {
    // Neither wording holds a break, so the expected line numbers fit both.
    const read = (prose: string) => prose.replaceAll('他笑了。', words)
    const passage = { text: words, place: { line: 2, start: 0, end: words.length } }
    const around = buildContextWindow(read('他笑了。\n雨停了。\n他笑了。\n灯灭了。'), words, passage.place)
    expect(findPassageAgain(read(now), passage, around)?.place.line).toBe(line)
  }
})
