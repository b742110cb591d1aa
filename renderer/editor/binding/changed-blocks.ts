import { $isElementNode, type EditorState, type ElementNode, type NodeKey } from 'lexical'

/**
 * The top-level blocks in which an update changed something, or undefined when blocks have come, gone or moved.
 * Work for one key can then be done for one block, however long the chapter is. `dirtyElements` are those of
 * the update.
 */
export function changedBlocks(
  before: EditorState,
  after: EditorState,
  dirtyElements: Iterable<NodeKey>,
): ElementNode[] | undefined {
  const root = after._nodeMap.get('root')
  const rootBefore = before._nodeMap.get('root')
  if (!$isElementNode(root) || !$isElementNode(rootBefore)) return undefined
  if (root.__size !== rootBefore.__size || root.__first !== rootBefore.__first) return undefined
  const blocks: ElementNode[] = []
  for (const key of dirtyElements) {
    const block = after._nodeMap.get(key)
    const blockBefore = before._nodeMap.get(key)
    if (key === 'root' || (block?.__parent !== 'root' && blockBefore?.__parent !== 'root')) continue
    // Whatever happens to the order of blocks shows in the neighbours of some of them.
    const isInPlace =
      block?.__parent === blockBefore?.__parent &&
      block?.__prev === blockBefore?.__prev &&
      block?.__next === blockBefore?.__next
    if (!isInPlace) return undefined
    if ($isElementNode(block)) blocks.push(block)
  }
  return blocks
}
