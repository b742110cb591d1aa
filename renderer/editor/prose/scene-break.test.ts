/*
 * Inserts a scene break in a headless editor and compares the text of the root's children with
 * what each case expects. Each case builds one block, sets the caret and types a bar after the
 * insertion. The bar thus shows on which side of the break writing goes on.
 */
import { createHeadlessEditor } from '@lexical/headless'
import { $createListItemNode, $createListNode } from '@lexical/list'
import { $createParagraphNode, $createTextNode, $getRoot, $getSelection, $isRangeSelection } from 'lexical'
import { expect, test } from 'vitest'
import { CHAPTER_YJS_NODES } from '../../../shared/document/nodes.ts'
import { $insertSceneBreak } from './scene-break.tsx'

// The caret counts characters of the bare words: 6 in "Rain. Fog." lies behind the space, so the
// first paragraph keeps it.
test.each([
  ['at the end', 'Rain.', 5, ['Rain.', '* * *', '|']],
  ['among words', 'Rain. Fog.', 6, ['Rain. ', '* * *', '|Fog.']],
  ['at the beginning', 'Rain.', 0, ['* * *', '|Rain.']],
  ['in an empty paragraph', '', 0, ['* * *', '|']],
  ['in a list', '- Rain.', 2, ['Rain.', '* * *', '|']],
])('a scene ends %s, and the next one is written on', (_, text, caret, expected) => {
  const editor = createHeadlessEditor({ nodes: CHAPTER_YJS_NODES })
  let paragraphs: string[] = []
  editor.update(
    () => {
      // The list marker only chooses the kind of block. Caret 2 then lies inside "Rain.", which
      // still comes out whole.
      const words = $createTextNode(text.replace('- ', ''))
      const block = text.startsWith('- ')
        ? $createListNode('bullet').append($createListItemNode().append(words))
        : $createParagraphNode().append(...(text === '' ? [] : [words]))
      $getRoot().append(block)
      // An empty paragraph gets no text node, so the caret must stand on the block itself.
      if (text === '') block.selectStart()
      else words.select(caret, caret)
      $insertSceneBreak()
      const selection = $getSelection()
      if ($isRangeSelection(selection)) selection.insertText('|')
      paragraphs = $getRoot()
        .getChildren()
        .map((child) => child.getTextContent())
    },
    { discrete: true },
  )
  expect(paragraphs).toEqual(expected)
})
