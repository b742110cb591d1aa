import { createBinding, type Provider, syncYjsChangesToLexical } from '@lexical/yjs'
import type { EditorState, LexicalEditor } from 'lexical'
import * as Y from 'yjs'
import { BODY_BINDING, bodyOf } from '../../../shared/document/index.ts'
import { createHistory, divideHistory } from './history.ts'
import { isFromDocument, writeToDocument } from './write-to-document.ts'

/** Marks what reaches a working copy from the chapter's document. */
const FROM_CHAPTER = Symbol('the chapter')

export interface WorkingCopy {
  undoManager: Y.UndoManager
  /** Takes in what the chapter's document has and the copy has not; to begin with, all of it. */
  receive(update: Uint8Array): void
  release(): void
}

interface WorkingCopyListeners {
  /** The author has written or taken something back. */
  onWrite: (update: Uint8Array) => void
  /** The editor shows what came from the document. `tidied` is what the library changed there by itself. */
  onShown: (state: EditorState, tidied: readonly Uint8Array[]) => void
}

const drawNoCursors = () => {}

/**
 * The copy of a chapter's document that an editor works on. Where others have written in the same words, the
 * library deletes what it does not understand: that must never reach the chapter, and so it happens here.
 */
export function createWorkingCopy(
  editor: LexicalEditor,
  provider: Provider,
  { onWrite, onShown }: WorkingCopyListeners,
): WorkingCopy {
  const doc = new Y.Doc()
  const binding = createBinding(editor, provider, BODY_BINDING, doc, new Map([[BODY_BINDING, doc]]))
  const body = bodyOf(doc)
  const undoManager = createHistory(binding, body)
  const beginStep = divideHistory(undoManager)

  const show = (events: Y.YEvent<Y.Text>[], { origin }: Y.Transaction) => {
    if (origin === binding) return
    syncYjsChangesToLexical(binding, provider, events, origin instanceof Y.UndoManager, drawNoCursors)
  }
  // oxlint-disable-next-line typescript/no-explicit-any -- the library's own type of these events
  body.observeDeep(show as (events: Y.YEvent<any>[], transaction: Y.Transaction) => void)

  let isAuthorWriting = false
  let tidied: Uint8Array[] = []
  const onUpdate = (update: Uint8Array, origin: unknown) => {
    if (origin === FROM_CHAPTER) return
    if (isAuthorWriting || origin instanceof Y.UndoManager) onWrite(update)
    else tidied.push(update)
  }
  const stopWriting = editor.registerUpdateListener((update) => {
    isAuthorWriting = !isFromDocument(update)
    try {
      writeToDocument(binding, provider, update, beginStep)
    } finally {
      isAuthorWriting = false
    }
    if (!isFromDocument(update)) return
    const byLibrary = tidied
    tidied = []
    onShown(update.editorState, byLibrary)
  })
  return {
    undoManager,
    receive(update) {
      Y.applyUpdate(doc, update, FROM_CHAPTER)
      // Not before: whoever listens makes the document encode again all that it takes in.
      doc.on('update', onUpdate)
    },
    release() {
      stopWriting()
      undoManager.destroy()
      doc.destroy()
    },
  }
}
