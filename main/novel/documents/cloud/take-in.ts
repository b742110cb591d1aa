import * as Y from 'yjs'
import { appendParagraphs, applySharedProseDelta } from '../body/prose.ts'
import { documentOf } from '../body/states.ts'
import { unseenTexts } from '../live/homeless-text.ts'
import type { UnsettledUpdate } from './unsettled.ts'

/** An update as the cloud's stream brings it. */
export interface CloudUpdate {
  bytes: Uint8Array
  /** Stands for all updates before it. */
  isCompacted: boolean
  /** When the cloud got it, or the last of those that it stands for. */
  serverCreatedAt: number
}

interface ChapterParts {
  /** The chapter as it is here. */
  doc: Y.Doc
  /** The chapter as the cloud had it before these updates. */
  settled: Y.Doc
  unsettled: readonly UnsettledUpdate[]
}

interface TakenIn {
  /** What is new to the chapter, in its order: from elsewhere, or words that are brought back and that the cloud still lacks. */
  changes: { bytes: Uint8Array; isRescue: boolean }[]
  /** The ids of updates that the cloud's text holds by now. */
  settledIds: string[]
}

/**
 * Takes updates of the cloud into both documents.
 *
 * One computer deletes a paragraph in which another one writes. Where the deletion comes later in the stream, everybody who
 * reads it brings the words back, at the end of the chapter: the one who deleted may never be seen again. All make the same
 * update of the same text, so the words stand there once. Where the words come later, only their own computer has them.
 *
 * To a cloud that has begun anew, several computers send the same words. Whoever brings them back names the old ones in the
 * same update, and the others leave it at that.
 */
export function takeInCloudUpdates(
  { doc, settled, unsettled }: ChapterParts,
  updates: readonly Pick<CloudUpdate, 'bytes'>[],
): TakenIn {
  const changes: TakenIn['changes'] = []
  const change = (bytes: Uint8Array, isRescue: boolean) => {
    Y.applyUpdate(doc, bytes)
    changes.push({ bytes, isRescue })
  }
  const deletions = updates.map(({ bytes }) => Y.decodeUpdate(bytes).ds)
  for (const [index, { bytes }] of updates.entries()) {
    const isNamedLater = (id: Y.ID) => deletions.slice(index + 1).some((ds) => Y.isDeleted(ds, id))
    const isUnsettled = ({ client, clock }: Y.ID) => clock >= Y.getState(settled.store, client)
    const unseen = unseenTexts(settled, bytes, () => true)
    const own = unseenTexts(doc, bytes, (id) => isUnsettled(id) && !isNamedLater(id))
    Y.applyUpdate(settled, bytes)
    // A deletion names the words that its author knew; here it takes along what others have written among them.
    const complete: Uint8Array[] = []
    const note = (update: Uint8Array) => complete.push(update)
    doc.on('update', note)
    if (!holds(doc, bytes)) change(bytes, false)
    doc.off('update', note)
    if (unseen.length > 0) change(broughtBack(settled, unseen, 'unseen', bytes), true)
    if (own.length > 0) change(Y.mergeUpdates([...complete, broughtBack(settled, own, 'own', bytes)]), true)
  }
  return {
    changes: changes.map(({ bytes, isRescue }) => ({ bytes, isRescue: isRescue && !holds(settled, bytes) })),
    settledIds: unsettled.filter(({ bytes }) => holds(settled, bytes)).map(({ id }) => id),
  }
}

/** A chapter's stream in the cloud, as whoever deletes the chapter finds it. */
export interface HalfReadStream {
  /** What they had read. */
  read: readonly CloudUpdate[]
  unread: readonly CloudUpdate[]
}

/** What the text of a deleted chapter is with all that others have written in it, without losing words that only it has. */
export function readToEnd(state: Uint8Array, { read, unread }: HalfReadStream): Uint8Array {
  const doc = documentOf(state)
  const settled = documentOf(...read.map(({ bytes }) => bytes))
  // What was deleted here comes last, as if it had been sent: it may have taken along what others had written.
  takeInCloudUpdates({ doc, settled, unsettled: [] }, [...unread, { bytes: state }])
  return Y.encodeStateAsUpdate(doc)
}

/** The update that puts texts at the end of the cloud's. */
function broughtBack(
  settled: Y.Doc,
  texts: readonly string[],
  whose: 'unseen' | 'own',
  deletion: Uint8Array,
): Uint8Array {
  const state = Y.encodeStateAsUpdate(settled)
  // The line that an empty chapter has may be deleted here.
  const append = (body: Y.XmlText) => appendParagraphs(body, texts.join('\n'))
  return applySharedProseDelta(state, append, Buffer.concat([Buffer.from(whose), deletion]))
}

/** Whether applying these updates to a document may take words along that their authors had not seen. */
export function mayTakeWords(doc: Y.Doc, updates: readonly CloudUpdate[]): boolean {
  const [first, ...others] = updates
  if (!first) return false
  // What one of them deletes may have come with another.
  if (others.length > 0) return updates.some(({ bytes }) => Y.decodeUpdate(bytes).ds.clients.size > 0)
  return unseenTexts(doc, first.bytes, () => true).length > 0
}

/**
 * Whether updates may change what a chapter says. Those that it holds may, too, where they delete: words that go with that are
 * brought back.
 */
export const mayChange = (doc: Y.Doc, updates: readonly CloudUpdate[]): boolean =>
  updates.some(({ bytes }) => !holds(doc, bytes) || Y.decodeUpdate(bytes).ds.clients.size > 0)

/** Whether an update needs none before it: it is a whole text, or the first words of an editor that was just opened. */
export function standsAlone(update: Uint8Array): boolean {
  const clocks = [...Y.parseUpdateMeta(update).from.values()]
  return clocks.length > 0 && clocks.every((clock) => clock === 0)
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
