/*
 * Checks that an editor and the Yjs document under it stay in step, and that caret, undo steps and
 * kept documents hold up when several people write. openEditor plays one window: its own edits
 * leave through onWrite, foreign ones come in through hear or receive under the provider's origin.
 * Another author is either a bare Y.Doc copy or a second openEditor, and Yjs updates are carried
 * between them by hand. The tests of closed chapters need no editor and work on the documents
 * directly. Random runs draw from a seeded generator, so a failure can be repeated.
 */
import { createHeadlessEditor } from '@lexical/headless'
import {
  $createParagraphNode,
  $createRangeSelection,
  $createTextNode,
  $getRoot,
  $getSelection,
  $isElementNode,
  $setSelection,
  COMPOSITION_START_COMMAND,
  type ParagraphNode,
  PASTE_COMMAND,
  REDO_COMMAND,
  type TextNode,
  UNDO_COMMAND,
} from 'lexical'
import { expect, onTestFinished, test, vi } from 'vitest'
import * as Y from 'yjs'
import { bodyOf, insertNodes, paragraphOf, readBody } from '../../../shared/document/index.ts'
import { CHAPTER_YJS_NODES } from '../../../shared/document/nodes.ts'
import { type ChapterProvider, IPC_PROVIDER_ORIGIN } from '../connection/provider.ts'
import { registerPlainProse } from '../prose/plain-prose.ts'
import { bindDocument, onEditorError, undoManagerOf } from './bind-document.ts'
import { AUTHOR, historyOf, keepDocument, takeDocument } from './chapter-history.ts'
import { registerCompositionHistory } from './composition-history.ts'

const nothing = () => {}

/** An editor of the page, with all that it does to prose, whose main process is the test. */
function openEditor(
  state = Y.encodeStateAsUpdate(new Y.Doc()),
  onWrite: (update: Uint8Array) => void = nothing,
) {
  const doc = new Y.Doc()
  // One listener for each event type: a second registration under the same name would replace the
  // first. The test calls them itself, in place of the main process.
  const listeners = new Map<string, (event: unknown) => void>()
  const giveUp = vi.fn()
  const provider = {
    awareness: {},
    connect: nothing,
    disconnect: nothing,
    on: (type: string, listener: (event: unknown) => void) => void listeners.set(type, listener),
    off: nothing,
    holdBack: nothing,
    giveUp,
  } as unknown as ChapterProvider
  const editor = createHeadlessEditor({
    nodes: CHAPTER_YJS_NODES,
    onError: (error) => onEditorError(error, editor),
  })
  // A headless editor throws when it is asked for its root element. With null it answers like an
  // editor that is not mounted.
  editor.getRootElement = () => null
  registerPlainProse(editor)
  registerCompositionHistory(editor)
  bindDocument(editor, doc, provider)
  // Updates that came in under the provider's origin are left out, or what was received would be
  // sent back as the author's own writing.
  doc.on('update', (update: Uint8Array, origin: unknown) => {
    if (origin !== IPC_PROVIDER_ORIGIN) onWrite(update)
  })
  // Discrete updates are committed before the call returns, so a test can look at the document on
  // the next line.
  const edit = (change: () => void) => editor.update(change, { discrete: true })
  /** Its author touches no key meanwhile. */
  const hear = (update: Uint8Array) => {
    Y.applyUpdate(doc, update, IPC_PROVIDER_ORIGIN)
    listeners.get('update')?.(update)
  }
  // The empty discrete edit commits what hear has left pending. Tests that care about the time in
  // between call hear alone.
  const receive = (update: Uint8Array) => {
    hear(update)
    edit(nothing)
  }
  // The content comes in before the status turns to connected, and through the same path as any
  // later update.
  receive(state)
  listeners.get('status')?.({ status: 'connected' })
  return {
    doc,
    editor,
    edit,
    hear,
    receive,
    giveUp,
    shown: () => JSON.stringify(editor.getEditorState()),
    written: () => readBody(bodyOf(doc)).content,
    text: () => editor.getEditorState().read(() => $getRoot().getTextContent()),
  }
}

/** Numbers that look random and are the same in every run. */
function numbersFrom(seed: number): (below: number) => number {
  // The products stay exact in a double: seed 20 gives about 5.3e10, times 48271 about 2.6e15,
  // which is below 2 ** 53. Much larger seeds, from 71 on, would lose digits.
  let state = seed * 2654435761 + 1
  return (below) => {
    state = (state * 48271) % 2147483647
    return state % below
  }
}

/**
 * Draws both ends on their own, then in two of three cases pulls the focus back to the anchor, so
 * carets are more frequent than ranges. Without any text the selection stays at the root, where it
 * was created.
 */
function $selectSomewhere(below: (limit: number) => number) {
  const texts = $getRoot().getAllTextNodes()
  const selection = $createRangeSelection()
  for (const point of [selection.anchor, selection.focus]) {
    // A limit of 0 would make the remainder NaN. With 1 the index is 0, which finds nothing in an
    // empty list, and the point is left alone.
    const text = texts[below(texts.length || 1)]
    // One more than the length, because the place behind the last character is a valid offset too.
    if (text) point.set(text.getKey(), below(text.getTextContentSize() + 1), 'text')
  }
  if (below(3) > 0) selection.focus.set(selection.anchor.key, selection.anchor.offset, selection.anchor.type)
  $setSelection(selection)
  return selection
}

function $putCaretSomewhere(below: (limit: number) => number) {
  const selection = $selectSomewhere(below)
  selection.focus.set(selection.anchor.key, selection.anchor.offset, selection.anchor.type)
  return selection
}

// Twenty seeds with thirty steps each. After every step the serialized editor state has to equal,
// letter for letter, the content read from the document.
test('the document holds what the editor shows, whatever an author does', async () => {
  for (let seed = 1; seed <= 20; seed++) {
    const below = numbersFrom(seed)
    const { doc, editor, edit, receive, shown, written } = openEditor()
    edit(() => {
      $getRoot().append(
        ...['潮', '夜色', '灯火'].map((text) => $createParagraphNode().append($createTextNode(text))),
      )
    })
    // Clears the selection before it draws a block, so the deeds on whole blocks run without one.
    // In an empty chapter it returns null, which the callers skip.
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
        // Two draws may hit the same block; then nothing moves, and only the text at the end is
        // written.
        const [first, other] = [block(), block()]
        if (first && other && !first.is(other)) other.insertAfter(first)
        const last = $getRoot().getLastChild()
        if ($isElementNode(last)) last.append($createTextNode('末'))
      },
    ]
    for (let step = 0; step < 30; step++) {
      // With nine deeds in the list the limit is 12: 0 to 8 pick an edit, 9 an undo, 10 a redo,
      // and 11 a paragraph from somebody else.
      const kind = below(somethingElse.length + 3)
      if (kind === somethingElse.length) editor.dispatchCommand(UNDO_COMMAND, undefined)
      else if (kind === somethingElse.length + 1) editor.dispatchCommand(REDO_COMMAND, undefined)
      else if (kind === somethingElse.length + 2) {
        // The other author starts from a full copy, and only the difference to this document's
        // state vector travels back, as it would for a peer that knows the rest.
        const other = new Y.Doc()
        Y.applyUpdate(other, Y.encodeStateAsUpdate(doc))
        insertNodes(bodyOf(other), below(bodyOf(other).length + 1), [paragraphOf('别人')])
        receive(Y.encodeStateAsUpdate(other, Y.encodeStateVector(doc)))
      } else edit(somethingElse[kind]!)
      // An empty chapter gets its empty line a moment later.
      await new Promise((resolve) => setTimeout(resolve))
      expect(shown(), `seed ${seed}, step ${step}`).toBe(written())
    }
  }
})

// The source ends in an empty paragraph, and the caret is put there as well: neither showing the
// text nor selecting in it may produce an update of the editor's own.
test('opening a chapter adds nothing to it', () => {
  const source = new Y.Doc()
  insertNodes(bodyOf(source), 0, [paragraphOf('潮'), paragraphOf('')])
  const { doc, edit, receive } = openEditor()
  const updates: Uint8Array[] = []
  doc.on('update', (update, origin) => {
    if (origin !== IPC_PROVIDER_ORIGIN) updates.push(update)
  })
  receive(Y.encodeStateAsUpdate(source))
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
  // Index 0 of the shared text is not a character, so 1 is the place before 她; the expected
  // sentence bears this out.
  paragraph.insert(1, '夜里，')
  receive(Y.encodeStateAsUpdate(other, Y.encodeStateVector(doc)))
  edit(() => {
    // Takes the caret from the last committed state, which is where the foreign update has left
    // it. The clone is needed because a committed selection must not be changed.
    const selection = editor.getEditorState()._selection?.clone() ?? null
    $setSelection(selection)
    selection?.insertText('。')
  })
  expect(readBody(bodyOf(doc)).plainText).toBe('夜里，她推开窗。')
})

test.each([
  ['types stays in the middle of their word', 0, /灯塔亮了/],
  ['has paused goes on at the end', 60_000, /了$/],
])('whoever writes where another computer does and %s', async (_, pause, expected) => {
  // Only the date is faked. The setTimeout that is awaited below stays real, or the test would
  // hang.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  // Whose words come first is a matter of their ids, so both have their turn.
  for (const isFirst of [true, false]) {
    const own = openEditor()
    own.edit(() => $getRoot().append($createParagraphNode().append($createTextNode('夜深。'))))
    const other = new Y.Doc()
    Y.applyUpdate(other, Y.encodeStateAsUpdate(own.doc))
    // Yjs orders concurrent insertions at the same place by client id. The lowest and the highest
    // id put the other's words before and after those of the editor, whose own id is random.
    other.clientID = isFirst ? 1 : 2 ** 32 - 1
    const paragraph = bodyOf(other).toDelta()[0].insert as Y.XmlText
    // Written after the copy was taken, so that neither side knows of the other's words and both
    // insert behind 夜深。 at once.
    own.edit(() => $getRoot().selectEnd().insertText('灯塔亮'))
    paragraph.insert(paragraph.length, '潮水退')
    vi.advanceTimersByTime(pause)
    own.receive(Y.encodeStateAsUpdate(other, Y.encodeStateVector(own.doc)))
    await new Promise((resolve) => setTimeout(resolve))
    // If the other's words come second, the text is 夜深。灯塔亮潮水退. Without a pause 了 has to follow 亮;
    // after a minute it goes behind 退, at the end of the paragraph.
    own.edit(() => {
      const caret = own.editor.getEditorState()._selection?.clone() ?? null
      $setSelection(caret)
      caret?.insertText('了')
    })
    expect(own.text()).toMatch(expected)
  }
})

test('a word that is typed stays whole when somebody else parts its paragraph before it', async () => {
  const own = openEditor()
  own.edit(() => {
    const lines = ['灯有八盏。', '父亲走了。潮水退']
    $getRoot().append(...lines.map((text) => $createParagraphNode().append($createTextNode(text))))
  })
  const updates: Uint8Array[] = []
  // The second editor's updates are only collected, and reach the first one when the test hands
  // them over.
  const other = openEditor(Y.encodeStateAsUpdate(own.doc), (update) => updates.push(update))
  own.edit(() => $getRoot().selectEnd())
  // Offset 5 is behind 父亲走了。, so 潮水退 moves into a new paragraph while the first author's caret
  // stands at its end. The caret has to move along, or 去 would be parted from its word.
  other.edit(() => void $getRoot().getAllTextNodes()[1]!.select(5, 5).insertParagraph())
  for (const update of updates) own.receive(update)
  await new Promise((resolve) => setTimeout(resolve))
  own.edit(() => {
    const caret = own.editor.getEditorState()._selection?.clone() ?? null
    $setSelection(caret)
    caret?.insertText('去')
  })
  expect(own.text()).toContain('潮水退去')
})

test('a word that is typed stays whole when somebody else deletes its paragraph and the next one moves up', async () => {
  const own = openEditor()
  const $first = () => $getRoot().getFirstChild() as ParagraphNode
  own.edit(() => {
    const lines = ['灯有八盏。', '父亲走了。']
    $getRoot().append(...lines.map((text) => $createParagraphNode().append($createTextNode(text))))
  })
  const updates: Uint8Array[] = []
  const other = openEditor(Y.encodeStateAsUpdate(own.doc), (update) => updates.push(update))
  // Happens after the second editor was opened, so the deletion below is made without knowledge of
  // 潮水退.
  own.edit(() => $first().selectEnd().insertText('潮水退'))
  other.edit(() => {
    const selection = $first().selectStart()
    // The range runs from the start of the first paragraph to the start of the last text. Removing
    // it joins the two, and the second sentence moves up into the paragraph where the first author
    // is typing.
    selection.focus.set($getRoot().getLastDescendant()!.getKey(), 0, 'text')
    selection.removeText()
  })
  for (const update of updates) own.receive(update)
  await new Promise((resolve) => setTimeout(resolve))
  own.edit(() => {
    const caret = own.editor.getEditorState()._selection?.clone() ?? null
    $setSelection(caret)
    caret?.insertText('去')
  })
  expect(own.text()).toContain('潮水退去')
})

// The caret stands behind "lamp", and "champion" in the first line has the letters "amp" too. A
// search for the letters before the caret through the whole chapter could land there; the pattern
// demands that the first line stays untouched.
test('the caret stays in a paragraph that somebody else writes anew, also where another one has the letters before it', async () => {
  const own = openEditor()
  own.edit(() => {
    const lines = ['The champion rows.', 'She lights the lamp']
    $getRoot().append(...lines.map((text) => $createParagraphNode().append($createTextNode(text))))
  })
  const updates: Uint8Array[] = []
  const other = openEditor(Y.encodeStateAsUpdate(own.doc), (update) => updates.push(update))
  own.edit(() => $getRoot().getAllTextNodes()[1]!.selectEnd())
  other.edit(() => $getRoot().getAllTextNodes()[1]!.setTextContent('She lights a fire.'))
  for (const update of updates) own.receive(update)
  await new Promise((resolve) => setTimeout(resolve))
  own.edit(() => {
    const caret = own.editor.getEditorState()._selection?.clone() ?? null
    $setSelection(caret)
    caret?.insertText('!')
  })
  expect(own.text()).toMatch(/^The champion rows\.\n\nShe lights .*!/)
})

test('an undo takes back a few seconds of typing, and never more than a paragraph', () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const { editor, edit } = openEditor()
  const paragraphs = () =>
    editor.getEditorState().read(() =>
      $getRoot()
        .getChildren()
        .map((block) => block.getTextContent().length),
    )
  edit(() => $getRoot().append($createParagraphNode().append($createTextNode('夜'))))
  // A key every 100 ms, on a clock that stands still otherwise. The 99 keys make 9.9 seconds and,
  // with the first character, a text of 100.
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
  // More than 60 of 100 characters left means that one undo has taken fewer than 40, that is less
  // than four seconds of typing.
  expect(paragraphs()[0]).toBeGreaterThan(60)
  const left = paragraphs()[0]!
  // The new paragraph and its ten keys take one second and go back together, but the older text in
  // the paragraph before keeps its length.
  edit(() => void $getRoot().selectEnd().insertParagraph())
  type(10)
  undo()
  expect(paragraphs()).toEqual([left])
  vi.useRealTimers()
})

// The three changes are nine seconds apart, far more than one step of plain typing covers. The
// start of the composition has to open a step that holds them all and leaves out the 夜 before it.
test('an undo takes back a whole composition, however long its author has looked for the right word', () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { editor, edit, text } = openEditor()
  edit(() => $getRoot().append($createParagraphNode().append($createTextNode('夜'))))
  editor.dispatchCommand(COMPOSITION_START_COMMAND, {} as CompositionEvent)
  for (const letters of ['se', '色', '色渐深']) {
    vi.setSystemTime(Date.now() + 9000)
    edit(() => void ($getRoot().getFirstDescendant() as TextNode).setTextContent(`夜${letters}`))
  }
  editor.dispatchCommand(UNDO_COMMAND, undefined)
  edit(nothing)
  expect(text()).toBe('夜')
})

test('a word that is deleted as soon as it is written comes back with one undo', () => {
  const { editor, edit, text } = openEditor()
  edit(() => $getRoot().append($createParagraphNode().append($createTextNode('夜色'))))
  const words = () => $getRoot().getFirstDescendant() as TextNode
  edit(() => $getRoot().selectEnd().insertText('渐深'))
  // Deletes as a backspace would, one character at a time from the end: 深 at offset 3, then 渐 at
  // offset 2.
  edit(() => void words().spliceText(3, 1, ''))
  edit(() => void words().spliceText(2, 1, ''))
  edit(() => $getRoot().selectEnd().insertText('沉'))
  // The first undo takes back 沉 together with both deletions, so 渐深 is seen again. The second
  // takes back all that was written before the deleting began.
  for (const left of ['夜色渐深', '']) {
    editor.dispatchCommand(UNDO_COMMAND, undefined)
    edit(nothing)
    expect(text()).toBe(left)
  }
})

test('pasted text is a step of its own, between what is typed before it and after it', async () => {
  const { editor, edit, text } = openEditor()
  edit(() => $getRoot().append($createParagraphNode().append($createTextNode('夜色'))))
  edit(() => void $getRoot().selectEnd())
  // Answers for plain text only, with an empty string for any other format, so the paste has
  // nothing richer to choose.
  const clipboardData = { getData: (type: string) => (type === 'text/plain' ? '渐深' : '') }
  editor.dispatchCommand(PASTE_COMMAND, {
    clipboardData,
    preventDefault: nothing,
  } as unknown as ClipboardEvent)
  // The pasted text need not be there when the command returns, so the test polls for it before it
  // types on.
  await expect.poll(text).toBe('夜色渐深')
  edit(() => $getRoot().selectEnd().insertText('。'))
  for (const left of ['夜色渐深', '夜色', '']) {
    editor.dispatchCommand(UNDO_COMMAND, undefined)
    await expect.poll(text).toBe(left)
  }
})

// Expects that two pages fit into the room and a third drives out the one that has waited longest.
// The chapter that was merely read is not kept, whatever room is left.
test('the documents of closed chapters wait for their authors as long as there is room', () => {
  const room = 50_000
  const close = (chapterId: string, text: string) => {
    const doc = takeDocument(chapterId)
    // The history has to exist before the writing, since an undo manager records only what happens
    // after it was made.
    historyOf(doc)
    if (text !== '') doc.transact(() => insertNodes(bodyOf(doc), 0, [paragraphOf(text)]), AUTHOR)
    keepDocument(chapterId, doc, room)
    // Compares identity: a document that was not kept comes back as a new object. It is called
    // after all four chapters are closed, when the room has been shared out.
    return () => takeDocument(chapterId) === doc
  }
  const page = '潮'.repeat(10_000)
  const isKept = [close('first', page), close('second', page), close('read', ''), close('third', page)]
  expect(isKept.map((isThere) => isThere())).toEqual([false, true, false, true])
})

// Both words are written within moments and would otherwise be merged into one step. Keeping the
// document in between has to end the step, so the undo takes 夜色 and leaves 潮水.
test('what is written in a chapter that was closed meanwhile is taken back by itself', () => {
  const doc = takeDocument('closed')
  const { undoManager } = historyOf(doc)
  const write = (text: string) => doc.transact(() => insertNodes(bodyOf(doc), 0, [paragraphOf(text)]), AUTHOR)
  write('潮水')
  keepDocument('closed', doc)
  expect(takeDocument('closed')).toBe(doc)
  write('夜色')
  undoManager.undo()
  expect(readBody(bodyOf(doc)).plainText).toBe('潮水')
})

test('nobody goes on in the document of a chapter that was deleted', () => {
  const doc = takeDocument('deleted')
  historyOf(doc)
  doc.transact(() => insertNodes(bodyOf(doc), 0, [paragraphOf('潮')]), AUTHOR)
  keepDocument('deleted', doc)
  // Destroyed while it is being kept: the store must not hand it out again after that.
  doc.destroy()
  expect(takeDocument('deleted')).not.toBe(doc)
})

test('the caret goes where an undo or a redo has changed the text', async () => {
  const { editor, edit } = openEditor()
  edit(() => {
    $getRoot().append(...['潮水', '夜色'].map((line) => $createParagraphNode().append($createTextNode(line))))
  })
  // Ends the step of the two paragraphs. Otherwise the insertion would join it, and the undo would
  // empty the chapter.
  undoManagerOf(editor)?.stopCapturing()
  edit(() => $getRoot().getAllTextNodes()[0]?.select(1, 1).insertText('汐之'))
  for (const [command, expected] of [
    [UNDO_COMMAND, '潮'],
    [REDO_COMMAND, '潮汐之'],
  ] as const) {
    // Puts the caret at the far end first, so that finding it behind 潮 or 潮汐之 shows that the
    // command has moved it.
    edit(() => void $getRoot().selectEnd())
    editor.dispatchCommand(command, undefined)
    await new Promise((resolve) => setTimeout(resolve))
    const [caret] = editor.read(() => $getSelection()?.getStartEndPoints() ?? [])
    expect(editor.read(() => caret?.getNode().getTextContent().slice(0, caret.offset))).toBe(expected)
  }
})

test('authors who write in the same words at the same time lose none, and see the same text', async () => {
  for (let seed = 1; seed <= 12; seed++) await writeTogether(seed)
})

/** Every key types a character of its own. What an author writes reaches the others late and in one go. */
async function writeTogether(seed: number) {
  const below = numbersFrom(seed)
  const main = new Y.Doc()
  const body = bodyOf(main)
  const mainText = () => readBody(body).plainText
  insertNodes(body, 0, [paragraphOf('潮水退到'), paragraphOf('第三根桩')])
  // What an author writes reaches the main document at once. The way back is only through hear,
  // with seen marking how far this author has been told.
  const open = () => ({
    ...openEditor(Y.encodeStateAsUpdate(main), (update) => Y.applyUpdate(main, update)),
    seen: Y.encodeStateVector(main),
  })
  const authors = [open(), open(), open()]
  /** Who has typed each character that nobody has deleted. */
  const standing = new Map<string, number>()
  const missingIn = (text: string) => [...standing.keys()].filter((character) => !text.includes(character))
  let typed = 0

  // Hearing must change nothing but the view: the author ends up with the text that the main
  // document had before, and the main document still has that same text afterwards.
  const hear = async (author: (typeof authors)[number]) => {
    const text = mainText()
    author.hear(Y.encodeStateAsUpdate(main, author.seen))
    author.seen = Y.encodeStateVector(main)
    await new Promise((resolve) => setTimeout(resolve))
    expect([author.text(), mainText()], `seed ${seed}`).toEqual([text, text])
  }
  for (let step = 0; step < 150; step++) {
    const at = below(authors.length)
    const author = authors[at]!
    const { edit, editor, text } = author
    const seen = text()
    const deeds = {
      hear: () => hear(author),
      undo: () => void editor.dispatchCommand(UNDO_COMMAND, undefined),
      remove: () => edit(() => $selectSomewhere(below).removeText()),
      split: () => edit(() => void $putCaretSomewhere(below).insertParagraph()),
      type: () => {
        // Counts up through the code points, so no typed character occurs twice and finding one in
        // a text tells exactly whether it has survived.
        const character = String.fromCodePoint(0xac00 + typed++)
        standing.set(character, at)
        edit(() => $putCaretSomewhere(below).insertText(character))
      },
    }
    // Of twelve draws, 0 to 3 name a deed and the other eight fall through to typing.
    const deed = (['hear', 'undo', 'remove', 'split'] as const)[below(12)] ?? 'type'
    await deeds[deed]()
    await new Promise((resolve) => setTimeout(resolve))
    if (deed === 'hear') continue

    for (const character of missingIn(text())) {
      // Only what this author could see before the deed can have been lost by it. The rest is text
      // that they have not heard of yet, or that was gone from their view already.
      if (!seen.includes(character)) continue
      expect(['remove', 'undo'], `seed ${seed}, step ${step}: ${character}`).toContain(deed)
      // A removal counts as meant for any character, an undo only for the author's own. A foreign
      // character that an undo has swept away is still expected to stand.
      if (deed === 'remove' || standing.get(character) === at) standing.delete(character)
    }
    // The main process brings back what lost its paragraph without anybody's having meant to delete it.
    const homeless = missingIn(mainText())
    // Goes into the main document alone; the authors learn of it the next time they hear.
    if (homeless.length > 0) insertNodes(body, body.length, [paragraphOf(homeless.join(''))])
  }
  for (const author of authors) await hear(author)
}

// The undo reaches back to the new paragraph and its 夜, but 色 stands in there by now. Only 夜 may
// go, and the paragraph has to stay for the other's word.
test('an undo leaves what someone else has written in the paragraph that it takes back', async () => {
  const { doc, editor, edit, receive, text } = openEditor()
  edit(() => $getRoot().append($createParagraphNode().append($createTextNode('潮水'))))
  edit(() => void $getRoot().selectEnd().insertParagraph())
  edit(() => $getRoot().selectEnd().insertText('夜'))
  const other = new Y.Doc()
  Y.applyUpdate(other, Y.encodeStateAsUpdate(doc))
  const paragraph = bodyOf(other).toDelta()[1].insert as Y.XmlText
  paragraph.insert(paragraph.length, '色')
  receive(Y.encodeStateAsUpdate(other, Y.encodeStateVector(doc)))
  editor.dispatchCommand(UNDO_COMMAND, undefined)
  await expect.poll(text).toBe('潮水\n\n色')
  expect(readBody(bodyOf(doc)).plainText).toBe('潮水\n\n色')
})

test('an author can take back their own words after someone else has written in the same empty line', async () => {
  const main = new Y.Doc()
  insertNodes(bodyOf(main), 0, [paragraphOf('')])
  const [own, other] = [openEditor(Y.encodeStateAsUpdate(main)), openEditor(Y.encodeStateAsUpdate(main))]
  own.edit(() => $getRoot().selectEnd().insertText('夜'))
  other.edit(() => $getRoot().selectEnd().insertText('色'))
  // Sends the whole state, of which Yjs skips what is known already. Which word comes first
  // depends on the client ids, so both orders are accepted and the redo is held against the one
  // that came about.
  own.receive(Y.encodeStateAsUpdate(other.doc))
  await expect.poll(own.text).toMatch(/^(夜色|色夜)$/)
  const both = own.text()
  for (const [command, expected] of [
    [UNDO_COMMAND, '色'],
    [REDO_COMMAND, both],
  ] as const) {
    own.editor.dispatchCommand(command, undefined)
    await expect.poll(own.text).toBe(expected)
    expect(readBody(bodyOf(own.doc)).plainText).toBe(expected)
  }
})

test.each(['at once', 'once the editor has time', 'when it has lost count'])(
  'an editor that cannot show its chapter closes, be it %s',
  (moment) => {
    vi.spyOn(console, 'error').mockImplementation(nothing)
    const { doc, editor, edit, hear, giveUp } = openEditor()
    edit(() => $getRoot().append($createParagraphNode().append($createTextNode('潮水'))))
    const other = new Y.Doc()
    insertNodes(bodyOf(other), 0, [paragraphOf('夜色')])
    const known = Y.encodeStateAsUpdate(other)
    const block = new Y.XmlText()
    // A block type for which the editor has no node, as a chapter may bring along that a newer
    // program has written.
    block.setAttribute('__type', 'of a newer version')
    bodyOf(other).insertEmbed(0, block)
    const newer = Y.encodeStateAsUpdate(other)
    // The same update meets the editor in three situations: while it is idle, from the callback of
    // a commit, and behind its back.
    if (moment === 'at once') hear(newer)
    else if (moment === 'once the editor has time')
      editor.update(nothing, { discrete: true, onUpdate: () => hear(newer) })
    else {
      hear(known)
      // Applied without calling the provider's listener, while the known paragraph is still
      // waiting to be shown. The editor notices the strange block only with the edit that follows.
      Y.applyUpdate(doc, newer, IPC_PROVIDER_ORIGIN)
      edit(nothing)
    }
    expect(giveUp).toHaveBeenCalledOnce()
  },
)
