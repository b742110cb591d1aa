/*
 * Checks that $replaceText works across differently formatted pieces, returns the new places and
 * keeps the caret.
 */
import { createHeadlessEditor } from '@lexical/headless'
import { $createParagraphNode, $createTextNode, $getRoot, $getSelection, $isRangeSelection } from 'lexical'
import { expect, test } from 'vitest'
import { $replaceText } from './replace-text.ts'

test('words that are partly bold are replaced, and the caret stays among its own', () => {
  const editor = createHeadlessEditor()
  editor.update(
    () => {
      // Together "A lamp, a lamp."; each lamp crosses a border between plain and bold.
      const pieces = [
        $createTextNode('A la'),
        $createTextNode('mp, a l').toggleFormat('bold'),
        $createTextNode('amp.'),
      ]
      $getRoot().append($createParagraphNode().append(...pieces))
      // Behind the final full stop.
      pieces[2]!.select(4, 4)
      const words = [
        { line: 0, start: 2, end: 6 },
        { line: 0, start: 10, end: 14 },
      ]
      // The first word grows by 4, so the second starts at 14 instead of 10.
      expect($replaceText(words, (found) => `${found}post`)).toEqual([
        { line: 0, start: 2, end: 10 },
        { line: 0, start: 14, end: 22 },
      ])
    },
    { discrete: true },
  )
  // The discrete update has been applied by now.
  editor.read(() => {
    expect($getRoot().getTextContent()).toBe('A lamppost, a lamppost.')
    const selection = $getSelection()
    const caret = $isRangeSelection(selection) ? selection.anchor : undefined
    // The character before the caret is still the full stop.
    expect(
      caret
        ?.getNode()
        .getTextContent()
        .slice(caret.offset - 1),
    ).toBe('.')
  })
})
