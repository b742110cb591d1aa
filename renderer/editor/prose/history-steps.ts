import type { UndoManager } from 'yjs'

/** An author who types on without a pause loses no more than this many milliseconds of work to one undo. */
const STEP_MS = 3000

/**
 * The library begins another step of the history after a pause alone. The result has to be called before each
 * change of the author's, and begins one at every paragraph and every few seconds as well.
 */
export function divideHistory(undoManager: UndoManager): (areBlocksChanged: boolean) => void {
  let beganAt = 0
  undoManager.on('stack-item-added', () => {
    beganAt = Date.now()
  })
  return (areBlocksChanged) => {
    // A composition is one step, however long it takes.
    if (undoManager.captureTimeout === Infinity) return
    if (areBlocksChanged || Date.now() - beganAt > STEP_MS) undoManager.stopCapturing()
  }
}
