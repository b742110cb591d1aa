import * as Y from 'yjs'
import { isTextKind, TEXTS } from './kinds.ts'

/** Characters of a block that stand behind no properties. */
export interface StrayText {
  block: Y.XmlText
  position: number
}

/**
 * Stray text comes about when one author deletes a piece of text while another types inside it. An editor
 * that opens such a document does not know whose characters they are; it deletes them, and often the text
 * behind them as well. So no editor may be given a document that has any.
 */
export function findStrayText(block: Y.XmlText): StrayText[] {
  const found: StrayText[] = []
  let position = 0
  let isOwned = false
  for (let item = block._start; item !== null; item = item.right) {
    if (item.deleted) continue
    if (item.content instanceof Y.ContentString) {
      if (!isOwned) found.push({ block, position })
      isOwned = true
    } else if (item.content instanceof Y.ContentType) {
      const { type } = item.content
      isOwned = type instanceof Y.Map && isTextKind(type.get('__type'))
      if (type instanceof Y.XmlText) found.push(...findStrayText(type))
    }
    position += item.length
  }
  return found
}

/** Gives stray text the properties of plain text. */
export function adoptStrayText(body: Y.XmlText): void {
  // From the end, so that what is inserted moves nothing that is still to come.
  for (const { block, position } of findStrayText(body).reverse()) {
    block.insertEmbed(position, new Y.Map<unknown>(Object.entries({ __type: 'text', ...TEXTS.text })))
  }
}
