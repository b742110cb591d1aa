import {
  $onUpdate,
  COMMAND_PRIORITY_LOW,
  COMPOSITION_END_COMMAND,
  type EditorState,
  $getNodeByKey,
  $getRoot,
  $isElementNode,
  type ElementNode,
  type LexicalEditor,
  mergeRegister,
  type NodeKey,
} from 'lexical'
import { changedBlocks } from '../binding/changed-blocks.ts'
import { PROSE_SCROLL_CLASS } from '../frame/use-footer-drawer.ts'
import { type EditorLine, type LineNumber, numberBelow, $readLines } from './prose-lines.ts'

/** The lines near the window, by the block of the chapter that they stand in. */
export type NearLines = ReadonlyMap<NodeKey, EditorLine[]>

/**
 * How much above and below the window counts as near, as a part of its height: no more than a turn of the wheel, since each
 * line that has marks makes every key slower.
 */
const MARGIN = 0.15

/**
 * Tells which lines are near the window, and which blocks may have changed: at a key its own, after scrolling and whenever
 * blocks come or go all that are or were near. Ends when the result is called.
 */
export function followNearLines(
  editor: LexicalEditor,
  onChange: (lines: NearLines, changed: Iterable<NodeKey>) => void,
): () => void {
  const near = new Map<NodeKey, EditorLine[]>()
  let seenAt = 0

  const look = () => {
    const before = [...near.keys()]
    near.clear()
    seenAt = scrollerOf(editor)?.scrollTop ?? 0
    editor.getEditorState().read(() => {
      for (const [key, lines] of $readNearLines(editor)) near.set(key, lines)
    })
    onChange(near, new Set([...before, ...near.keys()]))
  }
  /** False where the lines below count differently now. */
  const $readAgain = (key: NodeKey): boolean => {
    const [block, before] = [$getNodeByKey(key), near.get(key)]
    if (!$isElementNode(block) || !before) return false
    const lines = $readLines(block, before[0])
    near.set(key, lines)
    return lines.length === before.length
  }
  /** What an input method is at work on keeps its marks until it is done. */
  let missed: { since: EditorState; elements: Set<NodeKey> } | undefined
  const catchUp = (state = editor.getEditorState()) => {
    if (!missed || editor.isComposing()) return
    const { since, elements } = missed
    missed = undefined
    const changed = changedBlocks(since, state, elements)?.map((block) => block.getKey())
    if (changed && state.read(() => changed.every($readAgain))) onChange(near, changed)
    else look()
  }
  const resize = new ResizeObserver(look)
  const scroll = () => {
    const scroller = scrollerOf(editor)
    if (!scroller) return
    const moved = Math.abs(scroller.scrollTop - seenAt)
    if (moved > (scroller.clientHeight * MARGIN) / 2) look()
  }
  return mergeRegister(
    editor.registerRootListener((root) => {
      const scroller = scrollerOf(editor)
      if (!root || !scroller) return undefined
      // They tell of the first layout, too.
      for (const element of [root, scroller]) resize.observe(element)
      scroller.addEventListener('scroll', scroll, { passive: true })
      return () => {
        resize.disconnect()
        scroller.removeEventListener('scroll', scroll)
      }
    }),
    editor.registerUpdateListener(({ dirtyElements, editorState, prevEditorState }) => {
      if (!dirtyElements.has('root')) return
      missed ??= { since: prevEditorState, elements: new Set() }
      for (const key of dirtyElements.keys()) missed.elements.add(key)
      catchUp(editorState)
    }),
    editor.registerCommand(
      COMPOSITION_END_COMMAND,
      () => {
        $onUpdate(() => catchUp())
        return false
      },
      COMMAND_PRIORITY_LOW,
    ),
  )
}

const scrollerOf = (editor: LexicalEditor) => editor.getRootElement()?.closest(`.${PROSE_SCROLL_CLASS}`)

function* $readNearLines(editor: LexicalEditor): Generator<[NodeKey, EditorLine[]]> {
  const window = scrollerOf(editor)?.getBoundingClientRect()
  if (!window) return
  const margin = window.height * MARGIN
  const blocks = $getRoot().getChildren().filter($isElementNode)
  const boxOf = (block: ElementNode) => editor.getElementByKey(block.getKey())?.getBoundingClientRect()
  const from = countWhile(blocks, (block) => (boxOf(block)?.bottom ?? 0) < window.top - margin)
  const to = countWhile(blocks, (block) => (boxOf(block)?.top ?? 0) <= window.bottom + margin)
  let number: LineNumber | undefined
  for (const [index, block] of blocks.slice(0, to).entries()) {
    const lines = $readLines(block, number)
    number = numberBelow(lines.at(-1)!)
    if (index >= from) yield [block.getKey(), lines]
  }
}

/** How many items come before the first that is different. They are in order, so halving finds it. */
function countWhile<Item>(items: readonly Item[], isBefore: (item: Item) => boolean): number {
  let [low, high] = [0, items.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (isBefore(items[middle]!)) low = middle + 1
    else high = middle
  }
  return low
}
