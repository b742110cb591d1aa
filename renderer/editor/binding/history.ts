import * as Y from 'yjs'

/** An author who types on without a pause loses no more than this many milliseconds of work to one undo. */
const STEP_MS = 3000

/**
 * What one author has done in a chapter's document, and can take back. What others have written stays. `author`
 * is the origin of their changes, `ownIds` the ids under which they have written.
 */
export function createHistory(body: Y.XmlText, author: unknown, ownIds: ReadonlySet<number>): Y.UndoManager {
  let isTakingAway = false
  const undoManager = new Y.UndoManager(body, {
    trackedOrigins: new Set([author]),
    // Words that are written and deleted in one step could never be got back.
    captureTransaction: ({ origin, deleteSet }) => {
      if (origin !== author) return true
      const takesAway = deleteSet.clients.size > 0
      // A composition is one step, whatever becomes of its letters.
      if (takesAway && !isTakingAway && undoManager.captureTimeout !== Infinity) undoManager.stopCapturing()
      isTakingAway = takesAway
      return true
    },
    // A paragraph of the author's in which someone else has written keeps what makes it one.
    deleteFilter: ({ content, parent, parentSub }) => {
      const block = parentSub === null ? content instanceof Y.ContentType && content.type : parent
      return !(block instanceof Y.XmlText && holdsOthersText(block, ownIds))
    },
  })
  undoManager.doc.on('afterTransaction', (transaction: Y.Transaction) => {
    if (transaction.origin === undoManager) placeRestored(transaction)
  })
  return undoManager
}

/**
 * Where others have written, the library restores text between a character and one that stands before it. Each
 * copy of the document would then read that text in another order; behind the first character it is clear.
 */
function placeRestored({ doc, beforeState }: Y.Transaction): void {
  const own = doc.store.clients.get(doc.clientID) ?? []
  const known = beforeState.get(doc.clientID) ?? 0
  for (let at = own.length - 1; at >= 0; at--) {
    const item = own[at]
    if (!(item instanceof Y.Item) || item.id.clock < known) return
    if (item.rightOrigin && !isBefore(item, item.rightOrigin)) item.rightOrigin = null
  }
}

function isBefore(item: Y.Item, { client, clock }: Y.ID): boolean {
  for (let next = item.right; next !== null; next = next.right) {
    const { id, length } = next
    if (id.client === client && id.clock <= clock && clock < id.clock + length) return true
  }
  return false
}

function holdsOthersText(block: Y.XmlText, ownIds: ReadonlySet<number>): boolean {
  for (let item = block._start; item !== null; item = item.right) {
    if (!item.deleted && item.content instanceof Y.ContentString && !ownIds.has(item.id.client)) return true
  }
  return false
}

/**
 * The library begins another step of the history after a pause alone. The result has to be called before each
 * change of the author's, and begins one at every paragraph and every few seconds as well.
 */
export function divideHistory(undoManager: Y.UndoManager): (areBlocksChanged: boolean) => void {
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
