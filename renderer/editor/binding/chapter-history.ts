import * as Y from 'yjs'
import { bodyOf } from '../../../shared/document/index.ts'
import { createHistory, divideHistory } from './history.ts'

/** Marks what the author does: of all changes, only these can be taken back. */
export const AUTHOR = Symbol('author')

export interface ChapterHistory {
  undoManager: Y.UndoManager
  /** The ids under which the author has written in the document. */
  ownIds: Set<number>
  /** To be called before each change of the author's. */
  beforeWrite: (areBlocksChanged: boolean) => void
}

const histories = new WeakMap<Y.Doc, ChapterHistory>()

/** What the author has done in a document. It belongs to that, and outlives the editors that show it. */
export function historyOf(doc: Y.Doc): ChapterHistory {
  let history = histories.get(doc)
  if (!history) {
    const ownIds = new Set([doc.clientID])
    const undoManager = createHistory(bodyOf(doc), AUTHOR, ownIds)
    history = { undoManager, ownIds, beforeWrite: divideHistory(undoManager) }
    histories.set(doc, history)
  }
  return history
}

/** Roughly what a document may take: its characters, and what the library remembers of each run of them. */
const BYTES_PER_CHARACTER = 2
const BYTES_PER_RUN = 200
const KEPT_BYTES = 64 * 1024 * 1024

/** The documents of closed chapters in which there is something to take back, the latest last. */
const kept = new Map<string, Y.Doc>()

/** The document for an editor that opens a chapter: the one from before, or an empty one. */
export function takeDocument(chapterId: string): Y.Doc {
  const doc = kept.get(chapterId)
  kept.delete(chapterId)
  return !doc || doc.isDestroyed ? new Y.Doc() : doc
}

/** Keeps the document of a chapter that is closed, for as long as there is room. */
export function keepDocument(chapterId: string, doc: Y.Doc, maxBytes = KEPT_BYTES): void {
  const { undoManager } = historyOf(doc)
  // What is written when the chapter is open again is a step of its own.
  undoManager.stopCapturing()
  if (doc.isDestroyed || !(undoManager.canUndo() || undoManager.canRedo())) return
  kept.set(chapterId, doc)
  let bytes = [...kept.values()].reduce((sum, { store }) => sum + sizeOf(store), 0)
  for (const [oldest, { store }] of kept) {
    if (bytes <= maxBytes) return
    bytes -= sizeOf(store)
    kept.get(oldest)?.destroy()
    kept.delete(oldest)
  }
}

function sizeOf({ clients }: Y.Doc['store']): number {
  let bytes = 0
  for (const runs of clients.values()) {
    const last = runs.at(-1)
    bytes += runs.length * BYTES_PER_RUN + (last ? last.id.clock + last.length : 0) * BYTES_PER_CHARACTER
  }
  return bytes
}
