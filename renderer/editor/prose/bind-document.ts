import {
  type Binding,
  CONNECTED_COMMAND,
  createBinding,
  createUndoManager,
  syncLexicalUpdateToYjs,
  syncYjsChangesToLexical,
} from '@lexical/yjs'
import {
  COMMAND_PRIORITY_EDITOR,
  type LexicalEditor,
  mergeRegister,
  REDO_COMMAND,
  SKIP_COLLAB_TAG,
  UNDO_COMMAND,
} from 'lexical'
import * as Y from 'yjs'
import { BODY_BINDING, bodyOf } from '../../../shared/document/index.ts'
import type { ChapterProvider } from '../connection/provider.ts'

const undoManagers = new WeakMap<LexicalEditor, Y.UndoManager>()

/** The history of what this editor's author has done, while a document is bound to it. */
export const undoManagerOf = (editor: LexicalEditor): Y.UndoManager | undefined => undoManagers.get(editor)

/** Nobody sees anybody else's caret, so there is none to keep in place. */
const drawNoCursors = () => {}

/**
 * Makes the editor show and change one chapter document, until the result is called. An editor is bound once
 * in its life: what it shows belongs to that document.
 */
export function bindDocument(editor: LexicalEditor, doc: Y.Doc, provider: ChapterProvider): () => void {
  const binding: Binding = createBinding(editor, provider, BODY_BINDING, doc, new Map([[BODY_BINDING, doc]]))
  const body = bodyOf(doc)
  const undoManager = createUndoManager(binding, body)
  undoManagers.set(editor, undoManager)

  const onChange = (events: Y.YEvent<Y.Text>[], { origin }: Y.Transaction) => {
    if (origin === binding) return
    syncYjsChangesToLexical(binding, provider, events, origin instanceof Y.UndoManager, drawNoCursors)
  }
  const onStatus = ({ status }: { status: string }) => {
    editor.dispatchCommand(CONNECTED_COMMAND, status === 'connected')
  }
  // oxlint-disable-next-line typescript/no-explicit-any -- the library's own type of these events
  body.observeDeep(onChange as (events: Y.YEvent<any>[], transaction: Y.Transaction) => void)
  provider.on('status', onStatus)
  const unregister = mergeRegister(
    editor.registerUpdateListener((update) => {
      if (update.tags.has(SKIP_COLLAB_TAG)) return
      syncLexicalUpdateToYjs(
        binding,
        provider,
        update.prevEditorState,
        update.editorState,
        update.dirtyElements,
        update.dirtyLeaves,
        update.normalizedNodes,
        update.tags,
      )
    }),
    editor.registerCommand(UNDO_COMMAND, () => undoManager.undo() !== undefined, COMMAND_PRIORITY_EDITOR),
    editor.registerCommand(REDO_COMMAND, () => undoManager.redo() !== undefined, COMMAND_PRIORITY_EDITOR),
  )
  void provider.connect()

  return () => {
    provider.disconnect()
    provider.off('status', onStatus)
    unregister()
    undoManagers.delete(editor)
    undoManager.destroy()
  }
}
