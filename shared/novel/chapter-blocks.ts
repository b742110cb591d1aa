import type { SerializedNode } from '../document/index.ts'
import { parsedRecord } from '../json.ts'

/** A piece of a chapter as every format can show it. Only the space between two scenes is a paragraph without text. */
export type ExportBlock =
  | { type: 'heading'; level: number; text: string }
  | { type: 'paragraph'; text: string }

/** The blocks of a chapter: from its editor JSON, or from its plain text when that has none. */
export function chapterBlocks(content: string | null, plainText: string | null): ExportBlock[] {
  const blocks = blocksFromLexicalContent(content)
  return blocks.length ? blocks : paragraphsOf(plainText ?? '')
}

export function blocksFromLexicalContent(content: string | null | undefined): ExportBlock[] {
  const blocks: ExportBlock[] = []
  let isSpace = false
  for (const node of childrenOfRoot(content)) {
    const own = blocksOf(node)
    if (own.length && isSpace && blocks.length) blocks.push({ type: 'paragraph', text: '' })
    isSpace = own.length === 0
    blocks.push(...own)
  }
  return blocks
}

function childrenOfRoot(content: string | null | undefined): SerializedNode[] {
  const { root } = parsedRecord(content ?? null) as { root?: SerializedNode }
  return Array.isArray(root?.children) ? root.children : []
}

function blocksOf(node: SerializedNode): ExportBlock[] {
  if (node.type === 'heading') {
    const text = textOf(node).trim()
    const level = /^h([1-6])$/.exec(String(node.tag))?.[1]
    return text ? [{ type: 'heading', level: Number(level ?? 2), text }] : []
  }
  // Its items would run together otherwise; an item may hold a list of its own.
  if (node.type === 'list') return (node.children ?? []).flatMap(blocksOf)
  if (node.type === 'listitem' && node.children?.some(({ type }) => type === 'list')) {
    return node.children.flatMap(blocksOf)
  }
  return paragraphsOf(textOf(node))
}

const paragraphsOf = (text: string): ExportBlock[] =>
  text
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '')
    .map((line) => ({ type: 'paragraph', text: line }))

function textOf({ type, text, children }: SerializedNode): string {
  if (type === 'text') return text ?? ''
  if (type === 'linebreak') return '\n'
  if (type === 'tab') return '\t'
  return children?.map(textOf).join('') ?? ''
}
