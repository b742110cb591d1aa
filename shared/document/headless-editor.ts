import { createHeadlessEditor } from '@lexical/headless'
import { createBinding, type Provider, syncLexicalUpdateToYjs, syncYjsChangesToLexical } from '@lexical/yjs'
import { $getRoot } from 'lexical'
import * as Y from 'yjs'
import { BODY_BINDING } from './kinds.ts'
import { isWhole } from './mend-body.ts'
import { NO_CARETS } from './no-carets.ts'
import { CHAPTER_YJS_NODES } from './nodes.ts'
import { bodyOf, readBody } from './read-body.ts'

const nothing = () => {}

/** An editor shares its document through us, not through a network. */
const provider: Provider = {
  awareness: NO_CARETS,
  connect: nothing,
  disconnect: nothing,
  on: nothing,
  off: nothing,
}

export interface HeadlessEditor {
  doc: Y.Doc
  /** Runs one edit to its end, as if an author had made it. */
  edit(change: () => void): void
  /**
   * Takes in what someone else wrote. False when the editor cannot go on with the document after that: the
   * chapter has to be opened anew.
   */
  receive(update: Uint8Array): boolean
  /** Hears of every update that is the author's own and has to be saved. */
  onUpdate(listener: (update: Uint8Array) => void): void
  content(): string
  plainText(): string
}

/**
 * The editor that pages show, without a page. It is slow, so the program never uses it: proofs do, to see
 * a chapter exactly as an author would.
 */
export function openHeadlessEditor(state?: Uint8Array): HeadlessEditor {
  const doc = new Y.Doc()
  const root = bodyOf(doc)
  const editor = createHeadlessEditor({
    namespace: 'chapter',
    nodes: CHAPTER_YJS_NODES,
    onError: (error) => {
      throw error
    },
  })
  const binding = createBinding(editor, provider, BODY_BINDING, doc, new Map([[BODY_BINDING, doc]]))
  /** While it takes an update in, the binding tidies up, and deletes what it does not understand. */
  let isReceiving = false
  root.observeDeep((events, transaction) => {
    if (transaction.origin !== binding) syncYjsChangesToLexical(binding, provider, events, false)
  })
  editor.registerUpdateListener((update) => {
    const { prevEditorState, editorState, dirtyElements, dirtyLeaves, normalizedNodes, tags } = update
    syncLexicalUpdateToYjs(
      binding,
      provider,
      prevEditorState,
      editorState,
      dirtyElements,
      dirtyLeaves,
      normalizedNodes,
      tags,
    )
  })
  const edit = (change: () => void) => editor.update(change, { discrete: true })
  const plainText = () => editor.getEditorState().read(() => $getRoot().getTextContent())
  const receive = (update: Uint8Array) => {
    isReceiving = true
    Y.applyUpdate(doc, update)
    edit(nothing)
    isReceiving = false
    return isWhole(root) && readBody(root).plainText === plainText()
  }
  if (state) receive(state)
  return {
    doc,
    edit,
    receive,
    onUpdate: (listener) => {
      doc.on('update', (update: Uint8Array) => {
        if (!isReceiving) listener(update)
      })
    },
    content: () => JSON.stringify(editor.getEditorState()),
    plainText,
  }
}
