import * as Y from 'yjs'
import type { ChapterMutation } from './contract.ts'

/**
 * The updates that stand in for what `updates` continue and nobody holds any more. They say of it only that it
 * is deleted. Without them the library would hold back everything that its author wrote afterwards.
 */
export function standInsForLost(
  doc: Y.Doc,
  updates: readonly Pick<ChapterMutation, 'updateBytes' | 'baseIsLost'>[],
): Uint8Array[] {
  if (!updates.some(({ baseIsLost }) => baseIsLost)) return []
  const standIns: Uint8Array[] = []
  /** How far the writing of each client is known. */
  const known = new Map<number, number>()
  for (const { updateBytes, baseIsLost } of updates) {
    const { from, to } = Y.parseUpdateMeta(updateBytes)
    for (const [client, start] of from) {
      const end = known.get(client) ?? Y.getState(doc.store, client)
      if (baseIsLost && start > end) standIns.push(deletedWriting(client, end, start))
      known.set(client, Math.max(end, to.get(client) ?? 0))
    }
  }
  return standIns
}

function deletedWriting(client: number, start: number, end: number): Uint8Array {
  const doc = new Y.Doc()
  doc.store.clients.set(client, [new Y.GC(Y.createID(client, start), end - start)])
  return Y.encodeStateAsUpdate(doc, Y.encodeStateVector(new Map([[client, start]])))
}
