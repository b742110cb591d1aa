import { createHeadlessEditor } from '@lexical/headless'
import {
  $createParagraphNode,
  $createTextNode,
  $getRoot,
  $getSelection,
  $isRangeSelection,
  $setSelection,
} from 'lexical'
import { expect, test, vi } from 'vitest'
import { acceptRewrite } from '../workspace/accept-rewrite.ts'
import { countWords, createCaretBlockIndex, resolveCaretWordIndex } from './caret-word-index.ts'
import { buildContextWindow, toTextOffset } from './context-window.ts'
import type { ChapterEditorHandle } from './editor-handle.tsx'
import { $resolveProseSelection } from './remembered-selection.ts'
import { computeMentionOccurrences } from './rendered-text.ts'
import { $mentionBlockIndex, locateMentionText } from './reveal.ts'
import { collectMatchesFromTexts } from './search.ts'
import { $selectionBetween, $selectionTextNodeRange, $textSpans, type SelectionToken } from './text-range.ts'

/** Runs `read` inside a chapter of these paragraphs. */
function inChapter<Result>(paragraphs: string[], read: () => Result): Result {
  const editor = createHeadlessEditor()
  let result: Result
  editor.update(
    () => {
      $getRoot().append(...paragraphs.map((text) => $createParagraphNode().append($createTextNode(text))))
      result = read()
    },
    { discrete: true },
  )
  return result!
}

const $select = (start: number, end: number) => {
  const selection = $selectionBetween([...$textSpans()], start, end) ?? null
  $setSelection(selection)
  return selection
}

test('a selection over two paragraphs counts nothing between them', () => {
  const range = inChapter(['ab', 'cd'], () => $selectionTextNodeRange($select(1, 3)))
  expect(range).toEqual({ anchorOffset: 1, focusOffset: 3, start: 1, end: 3 })
})

test.each([
  ['where it was', ['潮水', '潮水'], { start: 2, end: 4 }, 2],
  ['where its text has moved to', ['夜', '潮水'], { start: 0, end: 2 }, 1],
  ['nowhere, since its text now stands twice', ['夜', '潮水', '潮水'], { start: 0, end: 2 }, undefined],
  ['nowhere, since its text is gone', ['夜'], { start: 0, end: 2 }, undefined],
])('a remembered passage is found %s', (_, paragraphs, place, found) => {
  const token = { ...place, selectedText: '潮水' }
  expect(inChapter(paragraphs, () => $resolveProseSelection('潮水', token)?.start)).toBe(found)
})

test('a remembered passage over two paragraphs is found by its text alone', () => {
  const text = inChapter(['夜色', '灯火'], () => {
    const selected = $select(1, 3)!.getTextContent()
    $setSelection(null)
    $setSelection($resolveProseSelection(selected)?.selection ?? null)
    const found = $getSelection()
    if ($isRangeSelection(found)) found.insertText('/')
    return $getRoot().getTextContent()
  })
  expect(text).toBe('夜/火')
})

test.each([
  // The second paragraph's words begin at another place in the plain text than in the texts alone.
  ['from the second paragraph on', '甲乙\n\n丙甲乙丁', '甲乙', { start: 3, end: 5 }, ['甲乙\n\n丙', '丁']],
  ['across paragraphs', '甲乙\n\n丙丁', '乙\n丙', { start: 1, end: 3 }, ['甲', '丁']],
  ['whose token is stale', '甲乙丙', '丙', { start: 0, end: 1 }, ['甲乙', '']],
  ['that is gone', '甲乙', '丁', undefined, ['甲乙', '']],
])('the surroundings of a passage %s', (_, plainText, selectedText, place, expected) => {
  const token = place && { ...place, selectedText }
  const { beforeContext, afterContext } = buildContextWindow(plainText, selectedText, token)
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
  cache.dirty.add('b')
  texts.set('d', 'four')
  expect([resolveCaretWordIndex(cache, 'd', '', reader), read]).toEqual([6, ['b', 'd']])
  expect(resolveCaretWordIndex(cache, 'gone', '', reader)).toBeUndefined()
})

function pageOf(html: string): HTMLElement {
  const root = document.createElement('div')
  root.innerHTML = html
  document.body.replaceChildren(root)
  return root
}

test('a place in the plain text counts no breaks as a place among the texts', () => {
  const plainText = '她在\n灯塔\n\n那灯塔'
  expect(toTextOffset(plainText, plainText.lastIndexOf('灯塔'))).toBe(5)
})

test('a mention is found also where it overlaps itself, a search match is not', () => {
  const root = pageOf('<p>aa</p><p>aa</p>')
  const found = computeMentionOccurrences(root, [{ text: 'aa' }, { text: '' }])
  expect(found.map(({ range }) => range.toString())).toEqual(['aa', 'aa', 'aa'])
  expect(collectMatchesFromTexts([{ key: 'one', text: 'aaaa' }], 'aa')).toEqual([
    { nodeKey: 'one', start: 0, end: 2 },
    { nodeKey: 'one', start: 2, end: 4 },
  ])
})

test.each([
  ['at the place that is given', '灯塔', 5, 1],
  ['where it comes first, when it does not stand there', '灯塔', 4, 0],
  ['at the place alone, when the text is blank', '  ', 5, 1],
  ['at the start, when the place is before it', '', -3, 0],
])('a mention is shown %s', (_, text, start, paragraph) => {
  const paragraphs = ['她在灯塔', '那灯塔']
  const root = pageOf(paragraphs.map((written) => `<p>${written}</p>`).join(''))
  Element.prototype.scrollIntoView = () => {}
  expect(locateMentionText(root, text, start)).toBe(true)
  expect([...root.children].findIndex((block) => block.className !== '')).toBe(paragraph)
  expect(inChapter(paragraphs, () => $mentionBlockIndex(text, start))).toBe(paragraph)
})

test('an accepted rewrite takes the place of its passage, never by the offsets of another chapter', () => {
  const replaceSelectionText = vi.fn(() => 'replaced' as const)
  const editor = { replaceSelectionText } as unknown as ChapterEditorHandle
  const token = { chapterId: 'tide', selectedText: '潮' } as SelectionToken
  const rewrite = { text: '浪', selectionText: '潮', token }
  expect(acceptRewrite(editor, 'tide', rewrite)).toBe('accepted')
  expect(acceptRewrite(editor, 'storm', rewrite)).toBe('accepted')
  expect(replaceSelectionText.mock.calls).toEqual([
    ['浪', '潮', token],
    ['浪', '潮', undefined],
  ])
  expect(acceptRewrite(editor, 'tide', { ...rewrite, text: ' ' })).toBe('nothing')
})
