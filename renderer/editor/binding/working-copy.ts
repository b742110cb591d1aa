import { createBinding, type Provider, syncYjsChangesToLexical } from '@lexical/yjs'
import type { LexicalEditor } from 'lexical'
import * as Y from 'yjs'
import { BODY_BINDING, bodyOf } from '../../../shared/document/index.ts'
import { type EditorUpdate, isFromDocument, writeToDocument } from './write-to-document.ts'

/** What reaches a working copy from the chapter's document: what others wrote, or a step of the author's history. */
type Source = 'others' | 'history'
const isSource = (origin: unknown): origin is Source => origin === 'others' || origin === 'history'

export interface WorkingCopy {
  /** Its id is the one under which the author writes. */
  doc: Y.Doc
  /** Takes in what the chapter's document has and the copy has not; to begin with, all of it. */
  receive(update: Uint8Array, source?: Source): void
  release(): void
}

interface WorkingCopyListeners {
  /** The author is about to write. */
  beforeWrite: (areBlocksChanged: boolean) => void
  onWrite: (update: Uint8Array) => void
  /** The editor shows what came from the document. `tidied` is what the library changed there by itself. */
  onShown: (update: EditorUpdate, tidied: readonly Uint8Array[]) => void
}

const drawNoCursors = () => {}

/**
 * The copy of a chapter's document that an editor works on. Where others have written in the same words, the
 * library deletes what it does not understand: that must never reach the chapter, and so it happens here.
 */
export function createWorkingCopy(
  editor: LexicalEditor,
  provider: Provider,
  { beforeWrite, onWrite, onShown }: WorkingCopyListeners,
): WorkingCopy {
  const doc = new Y.Doc()
  const binding = createBinding(editor, provider, BODY_BINDING, doc, new Map([[BODY_BINDING, doc]]))
  const body = bodyOf(doc)

  const show = (events: Y.YEvent<Y.Text>[], { origin }: Y.Transaction) => {
    if (origin === binding) return
    syncYjsChangesToLexical(binding, provider, events, origin === 'history', drawNoCursors)
  }
  // oxlint-disable-next-line typescript/no-explicit-any -- the library's own type of these events
  body.observeDeep(show as (events: Y.YEvent<any>[], transaction: Y.Transaction) => void)

  let isAuthorWriting = false
  let tidied: Uint8Array[] = []
  const onUpdate = (update: Uint8Array, origin: unknown) => {
    if (isSource(origin)) return
    if (isAuthorWriting) onWrite(update)
    else tidied.push(update)
  }
  const stopWriting = editor.registerUpdateListener((update) => {
    isAuthorWriting = !isFromDocument(update)
    try {
      writeToDocument(binding, provider, update, beforeWrite)
    } finally {
      isAuthorWriting = false
    }
    if (!isFromDocument(update)) return
    const byLibrary = tidied
    tidied = []
    onShown(update, byLibrary)
  })
  return {
    doc,
    receive(update, source = 'others') {
      Y.applyUpdate(doc, update, source)
      // Not before: whoever listens makes the document encode again all that it takes in.
      doc.on('update', onUpdate)
    },
    release() {
      stopWriting()
      doc.destroy()
    },
  }
}
