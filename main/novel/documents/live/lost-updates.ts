import * as Y from 'yjs'

/**
 * The updates that stand in for what `updates` continue and the document does not hold. They say of it only that it
 * is deleted. Without them the library would hold back everything that its author wrote afterwards.
 */
export function standInsForLost(doc: Y.Doc, updates: readonly Uint8Array[]): Uint8Array[] {
  const standIns: Uint8Array[] = []
  /** How far the writing of each client is known. */
  const known = new Map<number, number>()
  for (const update of updates) {
    const { from, to } = Y.parseUpdateMeta(update)
    for (const [client, start] of from) {
      const end = known.get(client) ?? Y.getState(doc.store, client)
      if (start > end) standIns.push(deletedWriting(client, end, start))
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
