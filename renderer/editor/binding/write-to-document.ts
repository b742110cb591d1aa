import { type Binding, type Provider, syncLexicalUpdateToYjs } from '@lexical/yjs'
import { COLLABORATION_TAG, type ElementNode, HISTORIC_TAG, type UpdateListener } from 'lexical'
import { changedBlocks } from './changed-blocks.ts'

export type EditorUpdate = Parameters<UpdateListener>[0]
type BoundBlock = Binding['root']

const NO_ELEMENTS: EditorUpdate['dirtyElements'] = new Map()

/** What others wrote, or what the history took back, came from the document itself. */
export const isFromDocument = ({ tags }: Pick<EditorUpdate, 'tags'>) =>
  tags.has(COLLABORATION_TAG) || tags.has(HISTORIC_TAG)

/**
 * Writes what an author did into the document. The library compares every block of the chapter at every key;
 * while none comes, goes or moves, it is enough to compare those that were touched.
 */
export function writeToDocument(
  binding: Binding,
  provider: Provider,
  update: EditorUpdate,
  beforeWrite: (areBlocksChanged: boolean) => void,
): void {
  const { prevEditorState, editorState, dirtyElements, dirtyLeaves, normalizedNodes, tags } = update
  const isAuthors = !isFromDocument(update)
  const touched = isAuthors ? findTouchedBlocks(binding, update) : undefined
  if (isAuthors && dirtyElements.has('root')) beforeWrite(!touched)
  binding.doc.transact(() => {
    editorState.read(() => {
      const before = prevEditorState._nodeMap
      for (const [block, bound] of touched ?? []) {
        bound.syncPropertiesFromLexical(binding, block, before)
        bound.syncChildrenFromLexical(binding, block, before, dirtyElements, dirtyLeaves)
      }
    })
    // It also notes where the caret is.
    syncLexicalUpdateToYjs(
      binding,
      provider,
      prevEditorState,
      editorState,
      touched ? NO_ELEMENTS : dirtyElements,
      dirtyLeaves,
      normalizedNodes,
      tags,
    )
  }, binding)
}

/** Each block with its counterpart in the document; undefined when that is not enough to tell what happened. */
function findTouchedBlocks(
  binding: Binding,
  { prevEditorState, editorState, dirtyElements }: EditorUpdate,
): [ElementNode, BoundBlock][] | undefined {
  const blocks = changedBlocks(prevEditorState, editorState, dirtyElements.keys())
  if (!blocks) return undefined
  const touched: [ElementNode, BoundBlock][] = []
  for (const block of blocks) {
    const bound = binding.collabNodeMap.get(block.getKey())
    // The library keeps the class to itself; the root is of it.
    if (!(bound instanceof binding.root.constructor)) return undefined
    touched.push([block, bound as BoundBlock])
  }
  return touched
}
