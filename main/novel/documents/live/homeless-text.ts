import * as Y from 'yjs'
import { appendProse, applySharedProseDelta } from '../body/prose.ts'
import { documentOf } from '../body/states.ts'

// Two windows do not see each other's typing. So one of them may delete a paragraph in which the other has written
// since, or write on in one that the other has deleted. Nobody decided to delete those words, and yet they would be
// gone; they have lost their home.

type Store = Y.Doc['store']
type Deletions = ReturnType<typeof Y.decodeUpdate>['ds']

/**
 * The update that puts words without a home at the end of the chapter. Nothing when `updates`, applied in their
 * order, leave none.
 */
export function bringBackHomelessText(doc: Y.Doc, updates: readonly Uint8Array[]): Uint8Array | undefined {
  if (!mayLoseText(doc.store, updates)) return undefined
  const after = documentOf(Y.encodeStateAsUpdate(doc))
  const complete: Uint8Array[] = []
  after.on('update', (update: Uint8Array) => complete.push(update))
  const lines: string[] = []
  const typed = ['']
  /** Another computer may bring back the same words, as when both know more of a chapter than who has it from the trash. */
  const places: Y.ID[] = []
  const decoded = updates.map((update) => ({ update, ...Y.decodeUpdate(update) }))
  // What one of them deletes may come with a later one: an author brought it back, and thought better of it.
  const deletions = Y.mergeDeleteSets(decoded.map(({ ds }) => ds))
  for (const { update, structs, ds } of decoded) {
    for (const block of blocksIn(after.store, ds)) {
      lines.push(unseenText(block, deletions))
      if (block._item) places.push(block._item.id)
    }
    // What comes a second time had its place: it was deleted afterwards, and on purpose.
    const news = structs.filter(({ id }) => !isKnown(after.store, id))
    Y.applyUpdate(after, update)
    for (const struct of news) {
      const { id } = struct
      const isHomeless = isKnown(after.store, id) && structAt(after.store, id) instanceof Y.GC
      if (!isHomeless || !(struct instanceof Y.Item)) continue
      if (struct.content instanceof Y.ContentString) places.push(id)
      if (struct.content instanceof Y.ContentString)
        typed.push((typed.pop() ?? '') + textLeft(id, struct.content, deletions))
      else if (beginsLine(struct)) typed.push('')
    }
  }
  const text = [...lines, ...typed].filter(Boolean).join('\n')
  const state = Y.encodeStateAsUpdate(after)
  after.destroy()
  if (text === '') return undefined
  // It names the words where they stood as deleted. Another device would bring them back once more.
  const append = (body: Y.XmlText) => appendProse(body, text)
  return Y.mergeUpdates([...complete, applySharedProseDelta(state, append, JSON.stringify(places))])
}

/** Whether what follows in an update stands on another line: in a new block, or behind a line break. */
const beginsLine = ({ content, parentSub }: Y.Item) =>
  (content instanceof Y.ContentType && content.type instanceof Y.XmlText) ||
  (parentSub === '__type' && content instanceof Y.ContentAny && content.arr[0] === 'linebreak')

/** A look at the places that the updates name: done at every key, where a copy of the chapter is too much. */
function mayLoseText(store: Store, updates: readonly Uint8Array[]): boolean {
  const deletedBefore: Deletions[] = []
  const isGone = (id: unknown, isParent = false) => {
    if (!(id instanceof Y.ID)) return false
    if (deletedBefore.some((ds) => Y.isDeleted(ds, id))) return true
    if (!isKnown(store, id)) return false
    const struct = structAt(store, id)
    return struct instanceof Y.GC || (isParent && struct.deleted)
  }
  return updates.some((update) => {
    const { structs, ds } = Y.decodeUpdate(update)
    const loses =
      blocksIn(store, ds).some((block) => updates.length > 1 || unseenText(block, ds) !== '') ||
      structs.some(
        (struct) =>
          struct instanceof Y.Item &&
          (isGone(struct.origin) || isGone(struct.rightOrigin) || isGone(struct.parent, true)),
      )
    deletedBefore.push(ds)
    return loses
  })
}

/** The blocks that are there until these deletions are made. */
function blocksIn(store: Store, deletions: Deletions): Y.XmlText[] {
  const blocks: Y.XmlText[] = []
  for (const [client, ranges] of deletions.clients) {
    for (const { clock, len } of ranges) {
      const end = Math.min(clock + len, Y.getState(store, client))
      for (let at = clock; at < end;) {
        const struct = structAt(store, Y.createID(client, at))
        const type =
          struct instanceof Y.Item && struct.content instanceof Y.ContentType && struct.content.type
        if (!struct.deleted && type instanceof Y.XmlText) blocks.push(type)
        at = struct.id.clock + struct.length
      }
    }
  }
  return blocks
}

/**
 * What vanishes with the blocks that an update deletes, although whoever made it had not seen it: a text for each block.
 * Only characters that `counts` accepts are told.
 */
export function unseenTexts(doc: Y.Doc, update: Uint8Array, counts: (id: Y.ID) => boolean): string[] {
  const { ds } = Y.decodeUpdate(update)
  return blocksIn(doc.store, ds)
    .map((block) => unseenText(block, ds, counts))
    .filter(Boolean)
}

/** What stands in a block that is deleted, unknown to whoever deletes it, line by line. */
function unseenText(block: Y.XmlText, deletions: Deletions, counts = (_id: Y.ID) => true): string {
  let text = ''
  for (let item = block._start; item !== null; item = item.right) {
    if (item.deleted) continue
    const { content, id } = item
    if (content instanceof Y.ContentString) text += textLeft(id, content, deletions, counts)
    else if (content instanceof Y.ContentType) {
      const { type } = content
      if (type instanceof Y.Map && type.get('__type') === 'linebreak') text += '\n'
      if (type instanceof Y.XmlText && !Y.isDeleted(deletions, id))
        text += `\n${unseenText(type, deletions, counts)}\n`
    }
  }
  return text.split('\n').filter(Boolean).join('\n')
}

/** The characters of a text that the deletions leave. */
function textLeft(
  { client, clock }: Y.ID,
  { str }: Y.ContentString,
  deletions: Deletions,
  counts = (_id: Y.ID) => true,
): string {
  let text = ''
  for (let at = 0; at < str.length; at++) {
    const character = Y.createID(client, clock + at)
    if (!Y.isDeleted(deletions, character) && counts(character)) text += str[at]
  }
  return text
}

const isKnown = (store: Store, { client, clock }: Y.ID) => clock < Y.getState(store, client)

/** The library types what it finds as an item, but what was deleted with its parent is none any more. */
const structAt = (store: Store, id: Y.ID): Y.AbstractStruct => Y.getItem(store, id)
