import {
  COMMAND_PRIORITY_HIGH,
  COMPOSITION_END_COMMAND,
  COMPOSITION_START_COMMAND,
  type LexicalEditor,
  mergeRegister,
} from 'lexical'
import type { UndoManager } from 'yjs'
import { undoManagerOf } from './bind-document.ts'

/**
 * Whatever an author composes through an input method is one step of the history, however long it takes. The
 * result ends that, and closes a composition that is still open.
 */
export function registerCompositionHistory(editor: LexicalEditor): () => void {
  let open: { undoManager: UndoManager; captureTimeout: number } | undefined

  function close() {
    if (!open) return
    open.undoManager.captureTimeout = open.captureTimeout
    open.undoManager.stopCapturing()
    open = undefined
  }

  const unregister = mergeRegister(
    editor.registerCommand(
      COMPOSITION_START_COMMAND,
      () => {
        close()
        const undoManager = undoManagerOf(editor)
        if (!undoManager) return false
        undoManager.stopCapturing()
        open = { undoManager, captureTimeout: undoManager.captureTimeout }
        undoManager.captureTimeout = Infinity
        return false
      },
      COMMAND_PRIORITY_HIGH,
    ),
    editor.registerCommand(
      COMPOSITION_END_COMMAND,
      () => {
        // The composed text is still on its way into the document.
        editor.update(() => {}, { onUpdate: close })
        return false
      },
      COMMAND_PRIORITY_HIGH,
    ),
  )
  return () => {
    unregister()
    close()
  }
}
