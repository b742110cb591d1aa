/*
 * Turns editor JSON into the Yjs types of a chapter body. `insertNodes` embeds one shared type for
 * each node, and for a block `sharedTypeOf` calls it again to fill in the children. Properties
 * start from the defaults in `kinds.ts` and are overlaid with those of the node's fields that have
 * a fitting type. A field of the wrong type is passed over, while an unknown kind of node throws.
 */
import * as Y from 'yjs'
import {
  ALIGNMENTS,
  BLOCKS,
  isBlockKind,
  isTextKind,
  TEXT_MODES,
  TEXTS,
  UnknownNodeKindError,
} from './kinds.ts'

/** A node of editor JSON. Fields that an editor did not write take the values of a new node. */
export interface SerializedNode {
  type: string
  children?: SerializedNode[]
  text?: string
  [property: string]: unknown
}

/** The top-level nodes of editor JSON. */
export function parseContent(contentJson: string): SerializedNode[] {
  const parsed = JSON.parse(contentJson) as { root?: SerializedNode } | null
  // Checks the top level alone; an unknown kind further down shows when the nodes are inserted.
  if (!Array.isArray(parsed?.root?.children)) throw new Error('This is not the content of an editor.')
  return parsed.root.children
}

/**
 * Empty text gets no text node, because properties without characters would make `isWhole` answer
 * false.
 */
export const paragraphOf = (text: string): SerializedNode => ({
  type: 'paragraph',
  children: text === '' ? [] : [{ type: 'text', text }],
})

/** Puts nodes into a block in front of the given position, and answers the position behind them. */
export function insertNodes(parent: Y.XmlText, at: number, nodes: readonly SerializedNode[]): number {
  // An embedded type counts as 1 and text as its UTF-16 units. From 0, a tab and then "tide" take
  // 0 and 1, then 2 and 3 to 6, and the answer is 7.
  let position = at
  for (const node of nodes) {
    parent.insertEmbed(position++, sharedTypeOf(node))
    const text = node.type === 'tab' ? '\t' : isTextKind(node.type) ? (node.text ?? '') : ''
    if (text !== '') parent.insert(position, text)
    position += text.length
  }
  return position
}

function sharedTypeOf(node: SerializedNode): Y.XmlText | Y.Map<unknown> {
  const { type } = node
  if (isBlockKind(type)) {
    const block = new Y.XmlText()
    for (const [name, value] of Object.entries({ __type: type, ...BLOCKS[type], ...blockProperties(node) })) {
      // The library types attributes as text, but an editor stores numbers and null in them as well.
      block.setAttribute(name, value as string)
    }
    // The block is in no document yet. Yjs holds these writes back and carries them out when the
    // block is embedded, so it arrives filled.
    insertNodes(block, 0, node.children ?? [])
    return block
  }
  if (type === 'linebreak') return new Y.Map([['__type', type]])
  if (!isTextKind(type)) throw new UnknownNodeKindError(type)
  return new Y.Map<unknown>(Object.entries({ __type: type, ...TEXTS[type], ...textProperties(node) }))
}

function blockProperties(node: SerializedNode): Record<string, unknown> {
  const common = defined({
    __format: positionIn(ALIGNMENTS, node.format),
    __indent: numberOr(node.indent),
    __dir: node.direction === 'ltr' || node.direction === 'rtl' ? node.direction : undefined,
    __textFormat: numberOr(node.textFormat),
    __textStyle: textOr(node.textStyle),
  })
  if (node.type === 'heading') return { ...common, ...defined({ __tag: textOr(node.tag) }) }
  if (node.type === 'list') {
    const listType = textOr(node.listType) ?? 'bullet'
    // The tag follows from the list type, and the node's own tag is ignored: "number" gives "ol",
    // "bullet" and "check" give "ul".
    const tag = listType === 'number' ? 'ol' : 'ul'
    return { ...common, __tag: tag, __listType: listType, ...defined({ __start: numberOr(node.start) }) }
  }
  if (node.type === 'listitem') {
    // `BLOCKS` has no default for this one, so without a boolean the attribute stays off, and
    // `readBody` gives false for it in a checklist.
    const checked = typeof node.checked === 'boolean' ? node.checked : undefined
    return { ...common, ...defined({ __value: numberOr(node.value), __checked: checked }) }
  }
  return common
}

function textProperties(node: SerializedNode): Record<string, unknown> {
  // A text's format is stored as the number it is, whereas a block's format is a name looked up in
  // `ALIGNMENTS`.
  return defined({
    __format: numberOr(node.format),
    __style: textOr(node.style),
    __mode: positionIn(TEXT_MODES, node.mode),
    __detail: numberOr(node.detail),
  })
}

const numberOr = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : undefined)
const textOr = (value: unknown) => (typeof value === 'string' ? value : undefined)

/**
 * "center" among the alignments gives 2; an unknown name gives undefined, not -1, so that the
 * default stands.
 */
function positionIn(names: readonly string[], name: unknown): number | undefined {
  const position = typeof name === 'string' ? names.indexOf(name) : -1
  return position < 0 ? undefined : position
}

/**
 * An undefined value left in would overwrite the default when the objects are spread together.
 * False and 0 are kept.
 */
const defined = (properties: Record<string, unknown>) =>
  Object.fromEntries(Object.entries(properties).filter(([, value]) => value !== undefined))
