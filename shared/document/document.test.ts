/*
 * Checks that readBody, which reads a chapter straight from its Yjs document, agrees with what a
 * headless Lexical editor shows of the same document. Seeded numbers drive write, newBlock and
 * change, which build and edit the documents; one test compares both readings, and another sends
 * the content through JSON into a new document. They share one generator per seed, so adding or
 * moving a single draw changes what that seed yields from there on. A stored chapter is read both
 * ways at the end.
 */
import { $createListItemNode, $createListNode, type ListType } from '@lexical/list'
import { $createHeadingNode } from '@lexical/rich-text'
import {
  $createLineBreakNode,
  $createParagraphNode,
  $createTabNode,
  $createTextNode,
  $getRoot,
  $isElementNode,
  $isTextNode,
  type ElementNode,
  type LexicalNode,
  type TextFormatType,
} from 'lexical'
import { describe, expect, test } from 'vitest'
import * as Y from 'yjs'
import { localWordCount } from '../text/index.ts'
import golden from './golden-chapter.json'
import { openHeadlessEditor } from './headless-editor.ts'
import { bodyOf, insertNodes, parseContent, readBody } from './index.ts'

/** Numbers that look random and are the same in every run. */
function numbersFrom(seed: number): (below: number) => number {
  let state = seed * 2654435761 + 1
  return (below) => {
    // Gives 0 up to below - 1. With seed 1 the first state is 509385600, so the first below(6) is
    // 0 and the first block a heading.
    state = (state * 48271) % 2147483647
    return state % below
  }
}

const WORDS = [
  '夜色',
  'well-known',
  '，',
  ' ',
  '"quoted"',
  '\\',
  'สวัสดีครับ',
  '𠮷',
  'don’t',
  '\u2028',
  '3.14',
  '。',
]
const FORMATS: TextFormatType[] = ['bold', 'italic', 'underline']

/** Fills a block with a few texts, breaks and tabs. */
function write(block: ElementNode, below: (limit: number) => number): ElementNode {
  for (let left = below(4); left > 0; left--) {
    const word = $createTextNode(`${WORDS[below(WORDS.length)]}${WORDS[below(WORDS.length)]}`)
    if (below(3) === 0) word.toggleFormat(FORMATS[below(FORMATS.length)] ?? 'bold')
    if (below(9) === 0) word.setMode('token')
    block.append(word)
    if (below(6) === 0) block.append($createLineBreakNode())
    if (below(8) === 0) block.append($createTabNode())
  }
  return block
}

function newBlock(below: (limit: number) => number, depth = 0): LexicalNode {
  const kind = below(6)
  if (kind === 0) return write($createHeadingNode(below(2) ? 'h1' : 'h3'), below)
  if (kind === 1 && depth < 3) {
    const types: ListType[] = ['bullet', 'number', 'check']
    const list = $createListNode(types[below(3)] ?? 'bullet', 1 + below(3))
    for (let left = 1 + below(3); left > 0; left--) {
      const item = $createListItemNode(below(2) === 0)
      // An inner block is kept only if it is a list, which then fills the item alone; any other is
      // dropped and the item gets texts instead. Lists stop at depth 3, where kind 1 falls through
      // to a paragraph, so newBlock nests at most three.
      const inner = below(4) === 0 ? newBlock(below, depth + 1) : undefined
      list.append(inner?.getType() === 'list' ? item.append(inner) : write(item, below))
    }
    return list
  }
  const paragraph = write($createParagraphNode(), below)
  if (below(5) === 0) paragraph.setFormat('center')
  if (below(5) === 0) paragraph.setDirection('rtl')
  if (below(5) === 0) paragraph.setIndent(2)
  return paragraph
}

function change(below: (limit: number) => number): void {
  const root = $getRoot()
  const texts = root.getAllTextNodes()
  // A document may hold no text at all, and a draw below 0 would be NaN; text is then undefined
  // and the branches skip it.
  const text = texts[below(texts.length || 1)]
  const block = root.getChildAtIndex(below(root.getChildrenSize() || 1))
  // Lexical counts tabs among the text nodes but lets them hold nothing but a tab, hence the type
  // check in the last branch.
  const kind = below(6)
  if (kind === 0) block?.insertAfter(newBlock(below))
  else if (kind === 1 && root.getChildrenSize() > 2) block?.remove()
  else if (kind === 2) text?.toggleFormat('bold')
  else if (kind === 3 && $isTextNode(text) && text.getTextContentSize() > 2) {
    text.splitText(1)[0]?.toggleFormat('italic')
  } else if (kind === 4 && $isElementNode(block)) write(block, below)
  else if (text?.getType() === 'text') text.setTextContent(`${text.getTextContent()}夜`)
}

function documentOf(...updates: Uint8Array[]): Y.Doc {
  const doc = new Y.Doc()
  // Asked for before the updates arrive, with the result unused; callers ask again and must get
  // the body that the updates have filled.
  bodyOf(doc)
  for (const update of updates) Y.applyUpdate(doc, update)
  return doc
}

describe('a body read straight from its document', () => {
  test('is to the letter what an editor shows, whatever was written', () => {
    for (let seed = 1; seed <= 120; seed++) {
      const below = numbersFrom(seed)
      const author = openHeadlessEditor()
      author.edit(() => {
        $getRoot().clear().append(newBlock(below), newBlock(below), newBlock(below))
      })
      for (let edits = below(12); edits > 0; edits--) author.edit(() => change(below))
      const state = Y.encodeStateAsUpdate(author.doc)
      const reader = openHeadlessEditor(state)
      const body = readBody(bodyOf(documentOf(state)))
      // Comparing the parsed values first shows where two documents differ; the comparison of
      // strings after it also catches a different order of keys.
      expect(JSON.parse(body.content), `seed ${seed}`).toEqual(JSON.parse(reader.content()))
      expect(body.content, `seed ${seed}`).toBe(reader.content())
      expect(body.plainText, `seed ${seed}`).toBe(reader.plainText())
      expect(body.wordCount, `seed ${seed}`).toBe(localWordCount(reader.plainText()))
    }
  })

  test('comes back the same from its own JSON', () => {
    for (let seed = 200; seed < 260; seed++) {
      const below = numbersFrom(seed)
      const author = openHeadlessEditor()
      author.edit(() => {
        $getRoot().clear().append(newBlock(below), newBlock(below), newBlock(below))
      })
      const { content, plainText } = readBody(bodyOf(author.doc))
      const copy = new Y.Doc()
      insertNodes(bodyOf(copy), 0, parseContent(content))
      expect(readBody(bodyOf(copy)).content, `seed ${seed}`).toBe(content)
      // An editor has to read the copy too, since a mistake that insertNodes and readBody had in
      // common would cancel out in the check above.
      const reader = openHeadlessEditor(Y.encodeStateAsUpdate(copy))
      expect([reader.content(), reader.plainText()], `seed ${seed}`).toEqual([content, plainText])
    }
  })
})

/**
 * A chapter as the first version stored it. Every later one, and every later version of a library, has to
 * read it like this; an upgrade that fails here would lose what authors have written.
 */
test('the golden chapter reads as it always has', () => {
  const state = new Uint8Array(Buffer.from(golden.state, 'base64'))
  // Stringified again, the content keeps the order of keys in the stored file, so that order is
  // part of what is checked.
  const expected = { content: JSON.stringify(golden.content), plainText: golden.plainText }
  expect(readBody(bodyOf(documentOf(state)))).toEqual({ ...expected, wordCount: golden.wordCount })
  const editor = openHeadlessEditor(state)
  expect({ content: editor.content(), plainText: editor.plainText() }).toEqual(expected)
})
