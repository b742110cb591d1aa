/*
 * Checks that words survive when several headless editors change one chapter at once. Each editor
 * passes its own updates straight to a main document, but nothing flows back by itself: an editor
 * learns of the others' changes through `receive` or by being opened again. Until then it edits an
 * older state, which is what makes the edits collide. The main body must be whole, mended if need
 * be, before an editor opens it.
 */
import { $createParagraphNode, $createTextNode, $getRoot, $isElementNode } from 'lexical'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { type HeadlessEditor, openHeadlessEditor } from './headless-editor.ts'
import { bodyOf, insertNodes, isWhole, mendBody, paragraphOf, readBody } from './index.ts'

test('authors who type and delete in the same words keep every character that nobody deleted', () => {
  for (let seed = 1; seed <= 40; seed++) writeTogether(seed)
})

test('words stay behind a tab when somebody else deletes those that they were written into', () => {
  const main = new Y.Doc()
  const body = bodyOf(main)
  insertNodes(body, 0, [
    { type: 'paragraph', children: [{ type: 'tab' }, { type: 'text', text: 'tide' }] },
    { type: 'paragraph', children: [{ type: 'text', text: 'ebb' }, { type: 'tab' }] },
  ])
  const state = Y.encodeStateAsUpdate(main)
  const [one, other] = [openHeadlessEditor(state), openHeadlessEditor(state)]
  for (const editor of [one, other]) editor.onUpdate((update) => Y.applyUpdate(main, update))
  const words = () => $getRoot().getAllTextNodes()[1]
  one.edit(() => words()?.setTextContent('tide, turning'))
  other.edit(() => words()?.remove())
  // The tab is text node 0, so both edits hit "tide". Its deletion took the properties along, and
  // ", turning" now stands bare at position 2, behind the tab's properties and its character.
  expect(isWhole(body)).toBe(false)
  mendBody(body)
  const late = openHeadlessEditor(Y.encodeStateAsUpdate(main))
  expect([late.plainText(), late.content()]).toEqual(['\t, turning\n\nebb\t', readBody(body).content])
  expect([isWhole(body), readBody(body).plainText]).toEqual([true, late.plainText()])
})

/** Every key types a character of its own. Updates reach the others late, in one go, or when they open the chapter anew. */
function writeTogether(seed: number): void {
  let state = seed * 2654435761 + 1
  // Gives 0 to limit - 1. A seed repeats its numbers, but Yjs draws client ids at random, so
  // colliding edits may still fall in another order.
  const below = (limit: number) => (state = (state * 48271) % 2147483647) % limit
  const main = new Y.Doc()
  const body = bodyOf(main)
  insertNodes(body, 0, [paragraphOf('')])
  const standing = new Set<string>()
  let typed = 0

  const open = (): { editor: HeadlessEditor; seen: Uint8Array } => {
    // Mending changes the main document, so it comes before the state and `seen` are taken. The
    // other authors get the mend with their next update.
    if (!isWhole(body)) mendBody(body)
    const editor = openHeadlessEditor(Y.encodeStateAsUpdate(main))
    editor.onUpdate((update) => Y.applyUpdate(main, update))
    return { editor, seen: Y.encodeStateVector(main) }
  }
  const authors = [open(), open(), open()]

  for (let step = 0; step < 120; step++) {
    const at = below(authors.length)
    const author = authors[at]
    if (!author) continue
    const { editor } = author
    // Of 25 steps about 1 reopens, 5 receive, 6 delete and 13 type. Dropping the old editor loses
    // nothing, since its updates are already in the main document.
    if (below(25) === 0) authors[at] = open()
    else if (below(5) === 0) {
      const update = Y.encodeStateAsUpdate(main, author.seen)
      author.seen = Y.encodeStateVector(main)
      if (!editor.receive(update)) authors[at] = open()
    } else if (below(3) === 0) {
      editor.edit(() => {
        const texts = $getRoot().getAllTextNodes()
        const text = texts[below(texts.length || 1)]
        const content = text?.getTextContent() ?? ''
        const character = content[below(content.length || 1)]
        if (!text || !character) return
        standing.delete(character)
        text.setTextContent(content.replace(character, ''))
      })
    } else {
      // At most 120 characters from U+4E00 on, each one UTF-16 unit and used once, so an index
      // never splits one and `replace` hits exactly the one meant.
      const character = String.fromCodePoint(0x4e00 + typed++)
      standing.add(character)
      editor.edit(() => {
        const root = $getRoot()
        const block = root.getChildAtIndex(below(root.getChildrenSize()))
        const texts = $isElementNode(block) ? block.getAllTextNodes() : []
        const text = texts[below(texts.length || 1)]
        if (text) text.spliceText(below(text.getTextContentSize() + 1), 0, character)
        else if ($isElementNode(block) && below(3) > 0) block.append($createTextNode(character))
        else root.append($createParagraphNode().append($createTextNode(character)))
      })
    }
  }
  // Colliding edits have no fixed order, so both sides are sorted. A lost, revived or doubled
  // character still shows.
  const text = readBody(body).plainText.replaceAll('\n', '')
  expect(Array.from(text).sort().join(''), `seed ${seed}`).toBe([...standing].sort().join(''))
}
