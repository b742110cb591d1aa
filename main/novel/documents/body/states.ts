import * as Y from 'yjs'
import {
  bodyOf,
  type ChapterProjection,
  insertNodes,
  isNodeKind,
  paragraphOf,
  parseContent,
  readBody,
  type SerializedNode,
} from '../../../../shared/document/index.ts'
import { localWordCount } from '../../../../shared/text/index.ts'
import { sha256 } from './bytes.ts'

/** The document that the given bytes make: a whole state, or a state and what came after it, in order. */
export function documentOf(...updates: readonly Uint8Array[]): Y.Doc {
  const doc = newDocument()
  bodyOf(doc)
  // One transaction: its end costs more than a keystroke's update does.
  doc.transact(() => {
    for (const update of updates) Y.applyUpdate(doc, update)
  })
  return doc
}

/** The library would make up a name for every document, which takes as long as a short chapter. */
const newDocument = () => new Y.Doc({ guid: '' })

/** Whether the bytes are an update. Once journaled they are applied at every load, so nothing else may get there. */
export function isApplicable(updateBytes: Uint8Array): boolean {
  try {
    Y.decodeUpdate(updateBytes)
    return true
  } catch {
    return false
  }
}

/** Whether an update adds what no editor of this version can show. It may be deleted again by now. */
export const bringsUnknownKind = (update: Uint8Array): boolean =>
  Y.decodeUpdate(update).structs.some((struct) => {
    if (!(struct instanceof Y.Item)) return false
    const { content, parentSub } = struct
    if (content instanceof Y.ContentType)
      return !(content.type instanceof Y.XmlText || content.type instanceof Y.Map)
    return parentSub === '__type' && content instanceof Y.ContentAny && !content.arr.every(isNodeKind)
  })

/**
 * The body of a new chapter: one empty paragraph. Another device may have the chapter before its text, and what it begins
 * with must then be the same paragraph, or the chapter would have two.
 */
export const emptyChapterYjsState = (chapterId: string): Uint8Array => {
  emptyBody ??= cutAtWriter([paragraphOf('')])
  const writer = varint(writerOf(emptyBody.draft, chapterId))
  const pieces = emptyBody.pieces.flatMap((piece, index) => (index === 0 ? [piece] : [writer, piece]))
  return Buffer.concat(pieces)
}

/** The same for all chapters, of which a plan may bring a thousand: only who has written it is put in for each. */
let emptyBody: { draft: Uint8Array; pieces: Uint8Array[] } | undefined

/** Encoded, this one is a sequence of bytes that occurs nowhere else. */
const STAND_IN = 0xffff_ffff

function cutAtWriter(nodes: readonly SerializedNode[]): { draft: Uint8Array; pieces: Uint8Array[] } {
  const bytes = Buffer.from(Y.encodeStateAsUpdate(documentWith(nodes, STAND_IN)))
  const sign = varint(STAND_IN)
  const pieces: Uint8Array[] = []
  let begin = 0
  for (let end = bytes.indexOf(sign); end >= 0; end = bytes.indexOf(sign, begin)) {
    pieces.push(bytes.subarray(begin, end))
    begin = end + sign.length
  }
  return { draft: draftOf(nodes), pieces: [...pieces, bytes.subarray(begin)] }
}

/** As the library writes numbers: seven bits a byte, the lowest first. */
function varint(value: number): Uint8Array {
  const bytes: number[] = []
  let rest = value
  for (; rest > 0x7f; rest = Math.floor(rest / 0x80)) bytes.push((rest % 0x80) | 0x80)
  return Uint8Array.from([...bytes, rest])
}

/**
 * The body of a chapter that has only editor content so far. Two devices may both do this before they meet,
 * and what they made must then merge into one body. So the identity that the document writes under follows
 * from the encoded body itself: equal bytes are the same writing, and whatever differs by one byte (another
 * version of a library, say) is a body of its own and never mixed with the first, letter by letter.
 */
export function seedYjsStateFromContent(contentJson: string): Uint8Array {
  const nodes = parseContent(contentJson)
  return Y.encodeStateAsUpdate(documentWith(nodes, writerOf(draftOf(nodes))))
}

const draftOf = (nodes: readonly SerializedNode[]): Uint8Array =>
  Y.encodeStateAsUpdate(documentWith(nodes, 0))

const writerOf = (draft: Uint8Array, chapterId = ''): number =>
  Number.parseInt(sha256(Buffer.concat([draft, Buffer.from(chapterId)])).slice(0, 8), 16)

/** A whole chapter body for a chapter that does not exist yet. */
export interface FinishedBody extends ChapterProjection {
  /** Needs no other update, so it is also the first one of the journal. */
  yjsState: Uint8Array
}

export function finishedBodyOf(nodes: readonly SerializedNode[]): FinishedBody {
  const doc = documentWith(nodes)
  return { yjsState: Y.encodeStateAsUpdate(doc), ...readBody(bodyOf(doc)) }
}

function documentWith(nodes: readonly SerializedNode[], clientId?: number): Y.Doc {
  const doc = newDocument()
  if (clientId !== undefined) doc.clientID = clientId
  doc.transact(() => insertNodes(bodyOf(doc), 0, nodes))
  return doc
}

/** Editor content with one paragraph per line. */
export function createLexicalContentFromPlainText(plainText: string): string {
  const common = { direction: null, format: '', indent: 0 }
  const children = plainText.split('\n').map((text) => ({
    children:
      text === ''
        ? []
        : [{ detail: 0, format: 0, mode: 'normal', style: '', text, type: 'text', version: 1 }],
    ...common,
    type: 'paragraph',
    version: 1,
  }))
  return JSON.stringify({ root: { children, ...common, type: 'root', version: 1 } })
}

export function projectYjsState(...updates: readonly Uint8Array[]): ChapterProjection {
  return readBody(bodyOf(documentOf(...updates)))
}

export const calculateChapterWordCount = (plainText: string): number => localWordCount(plainText)
