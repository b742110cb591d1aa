import { CONNECTED_COMMAND, type Provider } from '@lexical/yjs'
import {
  $getRoot,
  $setSelection,
  COLLABORATION_TAG,
  COMMAND_PRIORITY_EDITOR,
  COMMAND_PRIORITY_HIGH,
  COMPOSITION_END_COMMAND,
  COMPOSITION_START_COMMAND,
  type EditorState,
  HISTORIC_TAG,
  type LexicalEditor,
  mergeRegister,
  REDO_COMMAND,
  SKIP_SCROLL_INTO_VIEW_TAG,
  UNDO_COMMAND,
} from 'lexical'
import * as Y from 'yjs'
import { bodyOf, isWhole, mendBody, readBody } from '../../../shared/document/index.ts'
import type { ChapterProvider } from '../connection/provider.ts'
import { $followCaretWords, type CaretWords, readCaretWords } from './caret-words.ts'
import { $goToChange } from './changed-place.ts'
import { AUTHOR, historyOf } from './chapter-history.ts'
import { ownCaret } from './own-caret.ts'
import { createWorkingCopy, type WorkingCopy } from './working-copy.ts'
import { type EditorUpdate, isFromDocument } from './write-to-document.ts'

/** Marks what the library or this program has put in order: it is no step of the author's history. */
const TIDIED = Symbol('tidied')

/** From one key to the next while somebody writes, who may stop in the middle of a word to think. */
const TYPING_MS = 60_000

const undoManagers = new WeakMap<LexicalEditor, Y.UndoManager>()

/** The history of what this editor's author has done, while a document is bound to it. */
export const undoManagerOf = (editor: LexicalEditor): Y.UndoManager | undefined => undoManagers.get(editor)

/** Each is true for a failure that it makes good. */
const rescues = new WeakMap<LexicalEditor, (error: Error) => boolean>()

/**
 * Hears of every update that fails in an editor, also of those that had to wait, whose failure no caller can catch.
 * Where it throws nothing, the editor goes back to what it showed before.
 */
export function onEditorError(error: Error, editor: LexicalEditor): void {
  if (!rescues.get(editor)?.(error)) throw error
}

/**
 * Makes the editor show and change one chapter document, until the result is called. Where authors have changed
 * the same words at the same time, an editor can lose count of the document. It then gets all of it anew, at
 * once and with the caret where it was.
 */
export function bindDocument(editor: LexicalEditor, doc: Y.Doc, provider: ChapterProvider): () => void {
  let writtenAt = -Infinity
  const isTyping = () => Date.now() - writtenAt < TYPING_MS
  const withCaret: Provider = { ...provider, awareness: ownCaret(() => copy.doc, isTyping) }
  const body = bodyOf(doc)
  let isOpen = false
  /** Alone with a document an editor never loses count, so that only what comes after others is looked at. */
  let isShared = false

  const { undoManager, ownIds, beforeWrite } = historyOf(doc)
  undoManagers.set(editor, undoManager)
  const hasLostCount = (state: EditorState) => {
    try {
      return !isWhole(body) || readBody(body).plainText !== state.read(() => $getRoot().getTextContent())
    } catch {
      // What can't be read can hardly be shown: that turns out when it is shown anew.
      return true
    }
  }
  let isAnew = false
  /** The editor could not take in what the document has. */
  let hasFailed = false
  let caretWords: CaretWords | undefined
  const onShown = ({ editorState, prevEditorState, tags }: EditorUpdate, tidied: readonly Uint8Array[]) => {
    if (!isAnew && (hasFailed || (isShared && hasLostCount(editorState)))) {
      showAnew()
      return
    }
    isAnew = false
    for (const update of tidied) Y.applyUpdate(doc, update, TIDIED)
    if (tags.has(HISTORIC_TAG)) editor.update(() => $goToChange(prevEditorState))
    const words = caretWords
    caretWords = undefined
    if (words) editor.update(() => $followCaretWords(words), { tag: SKIP_SCROLL_INTO_VIEW_TAG })
  }
  const open = (): WorkingCopy => {
    const opened = createWorkingCopy(editor, withCaret, {
      beforeWrite,
      onWrite: (update) => {
        writtenAt = Date.now()
        Y.applyUpdate(doc, update, AUTHOR)
      },
      onShown,
    })
    ownIds.add(opened.doc.clientID)
    return opened
  }
  let copy = open()

  let hasGivenUp = false
  const giveUp = (error: unknown) => {
    if (hasGivenUp) return
    hasGivenUp = true
    copy.release()
    provider.giveUp(error)
  }
  rescues.set(editor, (error) => {
    if (!isFromDocument({ tags: editor._updateTags })) return false
    console.error('[chapter-editor] the document could not be shown as it is', error)
    if (isAnew) giveUp(error)
    else hasFailed = true
    return true
  })

  const showAnew = () => {
    isAnew = true
    hasFailed = false
    copy.release()
    try {
      if (!isWhole(body)) doc.transact(() => mendBody(body), TIDIED)
      editor.update(
        () => {
          // An update that failed can have left the caret in a text that is gone.
          $setSelection(null)
          copy = open()
          // A place for the caret, which goes from there to where it was.
          $getRoot().clear().select()
          copy.receive(Y.encodeStateAsUpdate(doc))
        },
        // An update that failed has left a state behind that nothing else would show.
        { tag: COLLABORATION_TAG, discrete: true },
      )
    } catch (error) {
      giveUp(error)
    }
  }
  const onUpdate = (update: Uint8Array) => {
    isShared ||= isOpen
    caretWords = readCaretWords(editor.getEditorState())
    try {
      copy.receive(update)
    } catch (error) {
      console.error('[chapter-editor] what others wrote could not be shown as it came', error)
      showAnew()
    }
  }
  const onStatus = ({ status }: { status: string }) => {
    isOpen = true
    editor.dispatchCommand(CONNECTED_COMMAND, status === 'connected')
  }
  const onCommand = (move: () => void) => () => {
    // It would take the letters from the input method, which goes on with them, and lose what is typed next.
    if (editor.isComposing()) return true
    const updates: Uint8Array[] = []
    const note = (update: Uint8Array) => updates.push(update)
    doc.on('update', note)
    move()
    doc.off('update', note)
    for (const update of updates) copy.receive(update, 'history')
    return true
  }
  provider.on('update', onUpdate)
  provider.on('status', onStatus)
  const unregister = mergeRegister(
    editor.registerCommand(
      UNDO_COMMAND,
      onCommand(() => undoManager.undo()),
      COMMAND_PRIORITY_EDITOR,
    ),
    editor.registerCommand(
      REDO_COMMAND,
      onCommand(() => undoManager.redo()),
      COMMAND_PRIORITY_EDITOR,
    ),
    // What others write would take the letters from the input method, and perhaps the paragraph that they stand in.
    editor.registerCommand(
      COMPOSITION_START_COMMAND,
      () => {
        provider.holdBack()
        return false
      },
      COMMAND_PRIORITY_HIGH,
    ),
    editor.registerCommand(
      COMPOSITION_END_COMMAND,
      () => {
        // The composed text is still on its way into the document.
        editor.update(() => {}, { onUpdate: () => provider.letIn() })
        return false
      },
      COMMAND_PRIORITY_HIGH,
    ),
  )
  void provider.connect()

  return () => {
    provider.disconnect()
    provider.off('update', onUpdate)
    provider.off('status', onStatus)
    unregister()
    undoManagers.delete(editor)
    rescues.delete(editor)
    copy.release()
  }
}
