/*
 * Checks how inserted text is cut into paragraphs and when a whole chapter may be replaced. Each
 * case runs inside one update of a fresh headless editor through `changed`, which returns the text
 * of each block.
 */
import { createHeadlessEditor } from '@lexical/headless'
import { $createLineBreakNode, $createParagraphNode, $createTextNode, $getRoot } from 'lexical'
import { expect, test } from 'vitest'
import { $insertProse } from './plain-prose.ts'
import { $replaceWholeDocument, documentRevision } from './whole-document.ts'

/** The paragraphs of a chapter that held "她来了" after a change. */
function changed(change: () => void): string[] {
  const editor = createHeadlessEditor()
  let paragraphs: string[] = []
  editor.update(
    () => {
      // No selection is set, so `$insertProse` writes at the end of the last paragraph.
      $getRoot().append($createParagraphNode().append($createTextNode('她来了')))
      change()
      paragraphs = $getRoot()
        .getChildren()
        .map((block) => block.getTextContent())
    },
    { discrete: true },
  )
  return paragraphs
}

test.each([
  ['lines become paragraphs', '一\n二', ['她来了一', '二']],
  ['blank lines are none', '\r\n一\r\n　　\r\n\r\n　　二\r\n', ['她来了', '一', '　　二']],
  ["a word processor's line breaks are lines", '一\v二\u2028三', ['她来了一', '二', '三']],
  ['nothing but lines changes nothing', '\n\n', ['她来了']],
])('text that is put in at the end: %s', (_, text, expected) => {
  expect(changed(() => $insertProse(text))).toEqual(expected)
})

test('what comes from a chapter keeps its blank lines, also at its ends', () => {
  // Four line breaks make four new paragraphs after the first, two of them empty.
  expect(changed(() => $insertProse('\n一\n\n二\n', { keepsBlankLines: true }))).toEqual([
    '她来了',
    '一',
    '',
    '二',
    '',
  ])
})

test('line breaks that were there before stay what they are', () => {
  const paragraphs = changed(() => {
    $getRoot().append($createParagraphNode().append($createTextNode('甲'), $createLineBreakNode()))
    $insertProse('乙\n丙')
  })
  // The break after '甲' was there before the insertion and stays inside its paragraph; only the
  // one between '乙' and '丙' divides.
  expect(paragraphs).toEqual(['她来了', '甲\n乙', '丙'])
})

// The third case was read as another text than the chapter holds, so its revision does not match
// and nothing is replaced. An empty text leaves one empty paragraph.
test.each([
  ['一\n\n二', '她来了', ['一', '二']],
  ['', '她来了', ['']],
  ['一', '她走了', ['她来了']],
])('%j takes the place of a whole chapter read as %j', (text, readAs, expected) => {
  const expectedRevision = documentRevision(readAs)
  expect(changed(() => void $replaceWholeDocument({ text, expectedRevision }))).toEqual(expected)
})
