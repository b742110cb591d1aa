import * as Y from 'yjs'
import { appendProse, applyProseDelta } from '../body/prose.ts'
import { unseenTexts } from '../live/homeless-text.ts'
import type { UnsettledUpdate } from './unsettled.ts'

/** An update as the cloud's stream brings it. */
export interface CloudUpdate {
  deviceId: string
  bytes: Uint8Array
  /** Stands for all updates before it. */
  isCompacted: boolean
}

interface ChapterParts {
  /** The chapter as it is here. */
  doc: Y.Doc
  /** The chapter as the cloud had it before these updates. */
  settled: Y.Doc
  unsettled: readonly UnsettledUpdate[]
  deviceId: string
}

interface TakenIn {
  /** What is new to the chapter, in its order: from elsewhere, or words that are brought back here. */
  changes: { bytes: Uint8Array; isRescue: boolean }[]
  /** The ids of updates that have come back. */
  settledIds: Set<string>
}

/**
 * Takes updates of the cloud into both documents.
 *
 * One computer deletes a paragraph in which another one writes. Of the two, the one whose update comes later in the stream
 * brings the words back, at the end of the chapter. So exactly one does, however many computers there are.
 *
 * To a cloud that has begun anew, several computers send the same words. Whoever brings them back names the old ones in the
 * same update, and the others leave it at that.
 */
export function takeInCloudUpdates(
  { doc, settled, unsettled, deviceId }: ChapterParts,
  updates: readonly CloudUpdate[],
): TakenIn {
  const changes: TakenIn['changes'] = []
  const settledIds = new Set<string>()
  const change = (bytes: Uint8Array, isRescue: boolean) => {
    Y.applyUpdate(doc, bytes)
    changes.push({ bytes, isRescue })
  }
  const deletions = updates.map(({ bytes }) => Y.decodeUpdate(bytes).ds)
  for (const [index, { deviceId: sender, bytes, isCompacted }] of updates.entries()) {
    const isNamedLater = (id: Y.ID) => deletions.slice(index + 1).some((ds) => Y.isDeleted(ds, id))
    // The bytes alone don't tell whose it is: two computers that delete the same words make the same ones.
    const isOwn = ({ id, bytes: sent }: UnsettledUpdate) =>
      !settledIds.has(id) && sender === deviceId && Buffer.compare(sent, bytes) === 0
    const own = unsettled.find(isOwn)
    const texts = own
      ? // Only now it is sure which words of others came into the paragraph before its deletion.
        unseenTexts(settled, bytes, () => true)
      : // Unsettled words will come behind the deletion that takes them away.
        unseenTexts(doc, bytes, (id) => id.clock >= Y.getState(settled.store, id.client) && !isNamedLater(id))
    Y.applyUpdate(settled, bytes)
    // A deletion names the words that its author knew; here it takes along what others have written among them.
    const complete: Uint8Array[] = []
    const note = (update: Uint8Array) => complete.push(update)
    doc.on('update', note)
    if (!holds(doc, bytes)) change(bytes, false)
    doc.off('update', note)
    if (own) settledIds.add(own.id)
    if (isCompacted)
      for (const update of unsettled) if (holds(settled, update.bytes)) settledIds.add(update.id)
    if (texts.length > 0) {
      const append = (body: Y.XmlText) => appendProse(body, texts.join('\n'))
      change(Y.mergeUpdates([...complete, applyProseDelta(Y.encodeStateAsUpdate(doc), append)]), true)
    }
  }
  return { changes, settledIds }
}

/** Whether a document has everything that an update says. */
export function holds({ store }: Y.Doc, update: Uint8Array): boolean {
  const { structs, ds } = Y.decodeUpdate(update)
  if (structs.some(({ id, length }) => id.clock + length > Y.getState(store, id.client))) return false
  for (const [client, deletions] of ds.clients) {
    for (const { clock, len } of deletions) {
      if (clock + len > Y.getState(store, client)) return false
      for (let at = clock; at < clock + len;) {
        const struct: Y.AbstractStruct = Y.getItem(store, Y.createID(client, at))
        if (!struct.deleted) return false
        at = struct.id.clock + struct.length
      }
    }
  }
  return true
}
