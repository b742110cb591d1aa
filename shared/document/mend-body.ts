import * as Y from 'yjs'
import { isTextKind, TEXTS, UNMERGEABLE } from './kinds.ts'

/**
 * Authors who change one piece of text at the same time can leave it in states that no editor writes: characters
 * whose properties are gone, properties whose characters are gone, or the same properties twice in a row. An
 * editor that meets these loses count of the block: it deletes what stands behind, or never saves what is typed
 * there next. So it must not meet them.
 */
interface Fault {
  block: Y.XmlText
  position: number
  kind: 'no properties' | 'needless properties'
}

/** Whether an editor may open the document, or go on with it after someone else's update. */
export const isWhole = (body: Y.XmlText): boolean => findFaults(body).length === 0

/** Gives characters without properties those of plain text, and takes needless properties away. */
export function mendBody(body: Y.XmlText): void {
  // From the end, so that what is changed moves nothing that is still to come.
  for (const { block, position, kind } of findFaults(body).reverse()) {
    if (kind === 'needless properties') block.delete(position, 1)
    else block.insertEmbed(position, new Y.Map<unknown>(Object.entries({ __type: 'text', ...TEXTS.text })))
  }
}

function findFaults(block: Y.XmlText): Fault[] {
  const faults: Fault[] = []
  let position = 0
  /** The run of text that the next characters belong to. */
  let run: { at: number; look: string | undefined; isEmpty: boolean; isTab: boolean } | undefined
  /** The look of the text just before, if more of it can be written behind. */
  let lookBefore: string | undefined
  const needless = (at: number) => faults.push({ block, position: at, kind: 'needless properties' })
  const close = () => {
    if (run?.isEmpty) needless(run.at)
    else if (run) lookBefore = run.look
    run = undefined
  }
  for (let item = block._start; item !== null; item = item.right) {
    if (item.deleted) continue
    if (item.content instanceof Y.ContentString) {
      const { str } = item.content
      let at = position
      if (run?.isTab) {
        // A tab is one character. Whatever stands behind it has lost properties of its own.
        if (run.isEmpty && str.startsWith('\t')) {
          run.isEmpty = false
          at += 1
        }
        if (at < position + str.length) close()
      }
      if (!run) {
        faults.push({ block, position: at, kind: 'no properties' })
        run = { at, look: PLAIN, isEmpty: false, isTab: false }
      }
      if (run.isEmpty && run.look !== undefined && run.look === lookBefore) needless(run.at)
      run.isEmpty = false
    } else if (item.content instanceof Y.ContentType) {
      close()
      const { type } = item.content
      if (type instanceof Y.Map && isTextKind(type.get('__type'))) {
        run = { at: position, look: lookOf(type), isEmpty: true, isTab: type.get('__type') === 'tab' }
      } else {
        lookBefore = undefined
        if (type instanceof Y.XmlText) faults.push(...findFaults(type))
      }
    }
    position += item.length
  }
  close()
  return faults
}

const PLAIN = '0 '

/** What two neighbouring texts must have in common to be one; nothing for a text that always stands alone. */
function lookOf(text: Y.Map<unknown>): string | undefined {
  const isOrdinary =
    text.get('__type') === 'text' && !text.get('__mode') && (Number(text.get('__detail')) & UNMERGEABLE) === 0
  return isOrdinary ? `${Number(text.get('__format'))} ${String(text.get('__style'))}` : undefined
}
