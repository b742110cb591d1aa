import {
  $createLineBreakNode,
  $createParagraphNode,
  $createTextNode,
  $getRoot,
  $getSelection,
  $isElementNode,
  $isRangeSelection,
  $isTextNode,
  type ElementNode,
  type LexicalNode,
  type TextNode,
} from 'lexical'
import { type ComposerPart, detectQuery, joinParts, type QueryToken } from '../../message/index.ts'
import { $createReferenceChipNode, ReferenceChipNode } from './nodes.tsx'

/** What the field holds. The message is one paragraph; Shift+Enter breaks lines inside it. */
export function $readParts(): ComposerPart[] {
  return joinParts(
    $contentNodes().map((node): ComposerPart =>
      node instanceof ReferenceChipNode
        ? { kind: 'tag', ref: node.getReference() }
        : { kind: 'text', text: node.getTextContent() },
    ),
  )
}

export function $contentNodes(): LexicalNode[] {
  return $paragraph()?.getChildren() ?? []
}

function $paragraph(): ElementNode | undefined {
  const paragraph = $getRoot().getFirstChild()
  return $isElementNode(paragraph) ? paragraph : undefined
}

export function $partsToNodes(parts: readonly ComposerPart[]): LexicalNode[] {
  return parts.flatMap((part) =>
    part.kind === 'tag' ? $createReferenceChipNode(part.ref) : $textToNodes(part.text),
  )
}

/** Other programs know more kinds of line ends than a browser does. */
const LINE_END = /\r\n|[\n\r\v\f\u0085\u2028\u2029]/

function $textToNodes(text: string): LexicalNode[] {
  return text
    .split(LINE_END)
    .flatMap((line, index) => [
      ...(index > 0 ? [$createLineBreakNode()] : []),
      ...(line ? [$createTextNode(line)] : []),
    ])
}

/** Puts other content in place of all that stands in the field, with the caret at its end. */
export function $writeParts(parts: readonly ComposerPart[]): void {
  const paragraph = $createParagraphNode().append(...$partsToNodes(parts))
  $getRoot().clear().append(paragraph)
  paragraph.selectEnd()
}

/** Leaves the caret, and what is being composed, where they are. */
export function $putInFront(parts: readonly ComposerPart[]): void {
  const first = $contentNodes()[0]
  if (!first) return $writeParts(parts)
  for (const node of [...$partsToNodes(parts), $createLineBreakNode()]) first.insertBefore(node, false)
}

/** The "@" or "/" query at the caret. It never reaches over a line break or a chip, so one text holds it. */
export function $readQuery(): (QueryToken & { node: TextNode }) | undefined {
  const selection = $getSelection()
  if (!$isRangeSelection(selection) || !selection.isCollapsed()) return undefined
  const node = selection.anchor.getNode()
  if (!$isTextNode(node)) return undefined
  const leadsMessage = node.getPreviousSiblings().every((before) => before.getTextContent().trim() === '')
  const token = detectQuery(node.getTextContent().slice(0, selection.anchor.offset), leadsMessage)
  return token && { ...token, node }
}
