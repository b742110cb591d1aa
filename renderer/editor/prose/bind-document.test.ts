/*
 * Binds a headless Lexical editor to a Yjs chapter document and checks that both hold the same
 * text after typing, undo, redo and changes by others. `openEditor` stands in for the provider: it
 * catches the status listener, reports the connection and feeds in updates under the provider's
 * origin. A given state goes in before the connection is reported, because the binding takes later
 * arrivals for the writing of others. Two tests draw random steps from fixed seeds and compare
 * `shown()` with `written()` as they go; the others each check one promise of the binding.
 */
import { createHeadlessEditor } from '@lexical/headless'
import {
  $createParagraphNode,
  $createRangeSelection,
  $createTextNode,
  $getRoot,
  $isElementNode,
  $setSelection,
  REDO_COMMAND,
  UNDO_COMMAND,
} from 'lexical'
import { expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { bodyOf, insertNodes, mendBody, paragraphOf, readBody } from '../../../shared/document/index.ts'
import { CHAPTER_YJS_NODES } from '../../../shared/document/nodes.ts'
import { type ChapterProvider, IPC_PROVIDER_ORIGIN } from '../connection/provider.ts'
import { bindDocument } from './bind-document.ts'

const nothing = () => {}

/** An editor whose main process is the test. */
function openEditor(state?: Uint8Array) {
  const doc = new Y.Doc()
  let sayConnected: (event: { status: 'connected' }) => void = nothing
  let isLost = false
  const provider = {
    awareness: {},
    connect: nothing,
    disconnect: nothing,
    // Keeps the listener that was registered last, whatever the event; `bindDocument` registers
    // one, for the status.
    on: (_: string, listener: typeof sayConnected) => (sayConnected = listener),
    off: nothing,
  } as unknown as ChapterProvider
  const editor = createHeadlessEditor({
    nodes: CHAPTER_YJS_NODES,
    onError: (error) => {
      throw error
    },
  })
  bindDocument(editor, doc, provider, () => (isLost = true))
  const edit = (change: () => void) => editor.update(change, { discrete: true })
  const receive = (update: Uint8Array) => {
    // With this origin, once the status has been reported, the binding begins to check whether the
    // editor has lost count.
    Y.applyUpdate(doc, update, IPC_PROVIDER_ORIGIN)
    // An empty discrete update commits what the binding has queued, so that the editor is up to
    // date when `receive` returns.
    edit(nothing)
  }
  if (state) receive(state)
  sayConnected({ status: 'connected' })
  return {
    doc,
    editor,
    edit,
    receive,
    // A function, because the flag changes later; a copied value would stay false.
    isLost: () => isLost,
    shown: () => JSON.stringify(editor.getEditorState()),
    written: () => readBody(bodyOf(doc)).content,
  }
}

/** Numbers that look random and are the same in every run. */
function numbersFrom(seed: number): (below: number) => number {
  // The products stay exact integers: the largest seed used, 20, starts at 53088715221, and times
  // 48271 that is about 2.6e15, below the limit of 2^53. A limit of 0 would give NaN, which is why
  // callers pass `|| 1` for an empty list.
  let state = seed * 2654435761 + 1
  return (below) => {
    state = (state * 48271) % 2147483647
    return state % below
  }
}

/**
 * Anchor and focus are drawn apart, so a selection can run backwards or across blocks. Without
 * texts both points stay where a new selection has them.
 */
function $selectSomewhere(below: (limit: number) => number) {
  const texts = $getRoot().getAllTextNodes()
  const selection = $createRangeSelection()
  for (const point of [selection.anchor, selection.focus]) {
    const text = texts[below(texts.length || 1)]
    if (text) point.set(text.getKey(), below(text.getTextContentSize() + 1), 'text')
  }
  // Two draws in three make it a caret, by putting the focus on the anchor.
  if (below(3) > 0) selection.focus.set(selection.anchor.key, selection.anchor.offset, selection.anchor.type)
  $setSelection(selection)
  return selection
}

test('the document holds what the editor shows, whatever an author does', async () => {
  for (let seed = 1; seed <= 20; seed++) {
    const below = numbersFrom(seed)
    const { doc, editor, edit, receive, shown, written } = openEditor()
    edit(() => {
      $getRoot().append(
        ...['潮', '夜色', '灯火'].map((text) => $createParagraphNode().append($createTextNode(text))),
      )
    })
    const block = () => {
      $setSelection(null)
      return $getRoot().getChildAtIndex(below($getRoot().getChildrenSize() || 1))
    }
    const somethingElse: (() => void)[] = [
      () => $selectSomewhere(below).insertText('她'),
      () => $selectSomewhere(below).insertText('灯塔'),
      () => $selectSomewhere(below).insertParagraph(),
      () => $selectSomewhere(below).insertRawText('一\n二'),
      () => $selectSomewhere(below).removeText(),
      () => block()?.remove(),
      () => void block()?.insertBefore($createParagraphNode().append($createTextNode('新'))),
      () => void block()?.replace($createParagraphNode().append($createTextNode('换'))),
      // Moves a block, and writes in another one at the same time.
      () => {
        // Both draws can hit the same block, or none in an empty chapter; then nothing moves and
        // only the text is appended. `insertAfter` takes a block that is already in the chapter
        // out of its old place.
        const [first, other] = [block(), block()]
        if (first && other && !first.is(other)) other.insertAfter(first)
        const last = $getRoot().getLastChild()
        if ($isElementNode(last)) last.append($createTextNode('末'))
      },
    ]
    for (let step = 0; step < 30; step++) {
      // With nine changes in the list this draws from 0 to 11: 0 to 8 pick a change, 9 is undo, 10
      // is redo and 11 is someone else's paragraph.
      const kind = below(somethingElse.length + 3)
      // Undo and redo are not committed at once as `edit` and `receive` are; the wait below gives
      // them time for it.
      if (kind === somethingElse.length) editor.dispatchCommand(UNDO_COMMAND, undefined)
      else if (kind === somethingElse.length + 1) editor.dispatchCommand(REDO_COMMAND, undefined)
      else if (kind === somethingElse.length + 2) {
        const other = new Y.Doc()
        Y.applyUpdate(other, Y.encodeStateAsUpdate(doc))
        insertNodes(bodyOf(other), below(bodyOf(other).length + 1), [paragraphOf('别人')])
        // Sends only what `doc` lacks, as the state vector tells.
        receive(Y.encodeStateAsUpdate(other, Y.encodeStateVector(doc)))
      } else edit(somethingElse[kind]!)
      // An empty chapter gets its empty line a moment later.
      await new Promise((resolve) => setTimeout(resolve))
      // Seed and step in the message are enough to run into the same failure again.
      expect(shown(), `seed ${seed}, step ${step}`).toBe(written())
    }
  }
})

test('opening a chapter adds nothing to it', () => {
  const source = new Y.Doc()
  insertNodes(bodyOf(source), 0, [paragraphOf('潮'), paragraphOf('')])
  const { doc, edit, receive } = openEditor()
  const updates: Uint8Array[] = []
  // Listens before the chapter arrives, so that anything the binding writes back while loading is
  // caught too.
  doc.on('update', (update, origin) => {
    if (origin !== IPC_PROVIDER_ORIGIN) updates.push(update)
  })
  receive(Y.encodeStateAsUpdate(source))
  // Moving the caret also runs the update listener, and must write nothing either.
  edit(() => $getRoot().selectEnd())
  expect(updates).toEqual([])
})

test('the caret stays where it is in the text when someone writes before it', () => {
  const { doc, editor, edit, receive } = openEditor()
  edit(() => $getRoot().append($createParagraphNode().append($createTextNode('她推开窗'))))
  edit(() => $getRoot().getFirstDescendant()?.selectEnd())
  const other = new Y.Doc()
  Y.applyUpdate(other, Y.encodeStateAsUpdate(doc))
  const paragraph = bodyOf(other).toDelta()[0].insert as Y.XmlText
  // Index 0 holds the embedded entry that describes the text, so 1 is just before its first
  // character.
  paragraph.insert(1, '夜里，')
  receive(Y.encodeStateAsUpdate(other, Y.encodeStateVector(doc)))
  edit(() => {
    const selection = editor.getEditorState()._selection?.clone() ?? null
    $setSelection(selection)
    selection?.insertText('。')
  })
  // The caret was at 4, behind the last character, and three characters came in before it, so it
  // belongs at 7. Had it stayed at 4, the result would be '夜里，她。推开窗'.
  expect(readBody(bodyOf(doc)).plainText).toBe('夜里，她推开窗。')
})

test('an undo takes back a few seconds of typing, and never more than a paragraph', () => {
  // Only the clock is faked, since `divideHistory` measures its steps with `Date.now()`.
  vi.useFakeTimers({ toFake: ['Date'] })
  const { editor, edit } = openEditor()
  const paragraphs = () =>
    editor.getEditorState().read(() =>
      $getRoot()
        .getChildren()
        .map((block) => block.getTextContent().length),
    )
  edit(() => $getRoot().append($createParagraphNode().append($createTextNode('夜'))))
  const type = (keys: number) => {
    for (let key = 0; key < keys; key++) {
      vi.setSystemTime(Date.now() + 100)
      edit(() => $getRoot().selectEnd().insertText('夜'))
    }
  }
  type(99)
  const undo = () => {
    editor.dispatchCommand(UNDO_COMMAND, undefined)
    edit(nothing)
  }
  undo()
  // A new step begins once more than 3000 ms have passed, at 100 ms a key after about 31 keys. The
  // last of the 99 keys form a step of about 7, so some 93 of the 100 characters are left.
  expect(paragraphs()[0]).toBeGreaterThan(60)
  const left = paragraphs()[0]!
  // A new block begins a step at once, and the ten keys after it take only one second. One undo
  // therefore takes back both, and the first paragraph keeps its length.
  edit(() => void $getRoot().selectEnd().insertParagraph())
  type(10)
  undo()
  expect(paragraphs()).toEqual([left])
  vi.useRealTimers()
})

test('an editor goes on only with a document that it shows as it is', async () => {
  const main = new Y.Doc()
  const body = bodyOf(main)
  insertNodes(body, 0, [paragraphOf('潮水退到第三根桩以下')])
  const below = numbersFrom(7)
  const open = () => {
    mendBody(body)
    const editor = openEditor(Y.encodeStateAsUpdate(main))
    // `seen` is what this author has heard of `main`; the next exchange sends what came after it.
    return { ...editor, seen: Y.encodeStateVector(main) }
  }
  const authors = [open(), open()]
  let lost = 0
  for (let step = 0; step < 400; step++) {
    const at = below(2)
    const author = authors[at]!
    const { doc, edit, editor } = author
    if (below(4) === 0) {
      // Both have been in the same words since they last heard of each other.
      Y.applyUpdate(main, Y.encodeStateAsUpdate(doc, Y.encodeStateVector(main)))
      // This also brings back the author's own changes, just written to `main`; Yjs ignores what a
      // document already has.
      author.receive(Y.encodeStateAsUpdate(main, author.seen))
      author.seen = Y.encodeStateVector(main)
    } else if (below(5) === 0) editor.dispatchCommand(UNDO_COMMAND, undefined)
    else if (below(2) === 0) edit(() => $selectSomewhere(below).insertText('夜'))
    else edit(() => $selectSomewhere(below).removeText())
    await new Promise((resolve) => setTimeout(resolve))
    if (author.isLost()) {
      lost += 1
      // Saves what the author wrote before the editor is given up; the new one starts from `main`
      // with a fresh document.
      Y.applyUpdate(main, Y.encodeStateAsUpdate(doc, Y.encodeStateVector(main)))
      authors[at] = open()
    } else expect(author.shown(), `step ${step}`).toBe(author.written())
  }
  // Without a single loss the run would never have tried the way back through `open`.
  expect(lost).toBeGreaterThan(0)
})
