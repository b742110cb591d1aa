import * as Y from 'yjs'
import { appendProse, applyProseDelta } from '../body/prose.ts'
import { documentOf } from '../body/states.ts'

/**
 * The update that puts words which have lost their place at the end of the chapter. Two windows do not see each
 * other's typing, so one of them may write on in a paragraph that the other has deleted: nobody would ever see
 * those words again. Nothing when `updates`, applied in their order, lose none.
 */
export function bringBackHomelessText(doc: Y.Doc, updates: readonly Uint8Array[]): Uint8Array | undefined {
  if (!mayLoseText(doc.store, updates)) return undefined
  const after = documentOf(Y.encodeStateAsUpdate(doc))
  let text = ''
  for (const update of updates) {
    // What comes a second time had its place: it was deleted afterwards, and on purpose.
    const news = textOf(update).filter(({ id }) => !isKnown(doc.store, id))
    Y.applyUpdate(after, update)
    for (const { id, content } of news) {
      if (isKnown(after.store, id) && structAt(after.store, id) instanceof Y.GC) text += content.str
    }
  }
  const state = Y.encodeStateAsUpdate(after)
  after.destroy()
  return text === '' ? undefined : applyProseDelta(state, (body) => appendProse(body, text))
}

/** A look at the neighbours that the updates name: done at every key, where a copy of the chapter is too much. */
function mayLoseText(store: Y.Doc['store'], updates: readonly Uint8Array[]): boolean {
  const deleted: ReturnType<typeof Y.decodeUpdate>['ds'][] = []
  const isGone = (id: unknown, isParent = false) => {
    if (!(id instanceof Y.ID)) return false
    if (deleted.some((ds) => Y.isDeleted(ds, id))) return true
    if (!isKnown(store, id)) return false
    const struct = structAt(store, id)
    return struct instanceof Y.GC || (isParent && struct.deleted)
  }
  return updates.some((update) => {
    const { structs, ds } = Y.decodeUpdate(update)
    const loses = structs.some(
      (struct) =>
        struct instanceof Y.Item &&
        (isGone(struct.origin) || isGone(struct.rightOrigin) || isGone(struct.parent, true)),
    )
    deleted.push(ds)
    return loses
  })
}

function textOf(update: Uint8Array): { id: Y.ID; content: Y.ContentString }[] {
  return Y.decodeUpdate(update).structs.flatMap((struct) =>
    struct instanceof Y.Item && struct.content instanceof Y.ContentString
      ? [{ id: struct.id, content: struct.content }]
      : [],
  )
}

const isKnown = (store: Y.Doc['store'], { client, clock }: Y.ID) => clock < Y.getState(store, client)

/** The library types what it finds as an item, but what was deleted with its parent is none any more. */
const structAt = (store: Y.Doc['store'], id: Y.ID): Y.AbstractStruct => Y.getItem(store, id)
