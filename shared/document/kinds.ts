// How a chapter body lies in its document: the root is one XML text; a block is an XML text embedded in its
// parent; a piece of text is a map of its properties followed by its characters. Every editor writes exactly
// this, so a change here is a change of the stored format.

/** The name of the shared type that holds a body. Declare it on a new document before applying any bytes. */
export const BODY_ROOT = 'root'

/** The identifier under which an editor binds itself to a chapter document. */
export const BODY_BINDING = 'chapter-body'

export type BlockKind = 'paragraph' | 'heading' | 'list' | 'listitem'
export type TextKind = 'text' | 'tab'

type Property = string | number | boolean | null

const BLOCK_PROPERTIES = {
  __format: 0,
  __style: '',
  __indent: 0,
  __dir: null,
  __textFormat: 0,
  __textStyle: '',
}

/** The properties of each kind of block, with the values of a new one. */
export const BLOCKS: Record<BlockKind, Record<string, Property>> = {
  paragraph: BLOCK_PROPERTIES,
  heading: { ...BLOCK_PROPERTIES, __tag: 'h1' },
  list: { ...BLOCK_PROPERTIES, __tag: 'ul', __start: 1, __listType: 'bullet' },
  listitem: { ...BLOCK_PROPERTIES, __value: 1 },
}

/** A text marked so never grows together with its neighbours. */
export const UNMERGEABLE = 2

export const TEXTS: Record<TextKind, Record<string, Property>> = {
  text: { __format: 0, __style: '', __mode: 0, __detail: 0 },
  tab: { __format: 0, __style: '', __mode: 0, __detail: UNMERGEABLE },
}

/** Stored as positions in these lists. */
export const ALIGNMENTS = ['', 'left', 'center', 'right', 'justify', 'start', 'end']
export const TEXT_MODES = ['normal', 'token', 'segmented']

export const isBlockKind = (kind: unknown): kind is BlockKind =>
  typeof kind === 'string' && Object.hasOwn(BLOCKS, kind)
export const isTextKind = (kind: unknown): kind is TextKind =>
  typeof kind === 'string' && Object.hasOwn(TEXTS, kind)

export const isNodeKind = (kind: unknown): boolean =>
  isBlockKind(kind) || isTextKind(kind) || kind === 'linebreak'

export class UnknownNodeKindError extends Error {
  override name = 'UnknownNodeKindError'
  constructor(kind: unknown) {
    super(`A chapter body cannot hold a node of kind ${String(kind)}.`)
  }
}
