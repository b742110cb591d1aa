import type { LexicalEditor, NodeKey, TextNode } from 'lexical'
import { followNearLines, type NearLines } from './near-lines.ts'
import type { EditorLine } from './prose-lines.ts'

/**
 * One kind of mark over the prose. It says where in a line it stands, and the painter does the rest. Marks never touch the
 * document: nothing of them is saved or undone.
 */
export interface ProseMark {
  /** Names its look in `marks.css`. */
  name: string
  /** Of two marks over the same words the higher one is seen. */
  priority?: number
  /** Asked for lines near the window alone, and again whenever one of them changes: it has to answer at once. */
  where: (line: Pick<EditorLine, 'index' | 'text'>) => readonly { start: number; end: number }[]
}

type Paint = (mark: ProseMark) => () => void

const painters = new WeakMap<LexicalEditor, Paint>()

/** Paints a kind of mark until the result is called. */
export function paintMark(editor: LexicalEditor, mark: ProseMark): () => void {
  const paint = painters.get(editor) ?? createPainter(editor)
  painters.set(editor, paint)
  return paint(mark)
}

/**
 * At each key the browser goes through every paragraph that has a mark, so that only those near the window get any. The
 * ranges follow what is typed, until their lines are asked for again.
 */
function createPainter(editor: LexicalEditor): Paint {
  const marks = new Map<ProseMark, { highlight: Highlight; ranges: Map<NodeKey, Range[]> }>()
  let near: NearLines = new Map()
  let stopFollowing: (() => void) | undefined

  const paint = (mark: ProseMark, blocks: Iterable<NodeKey>) => {
    const { highlight, ranges } = marks.get(mark)!
    for (const block of blocks) {
      for (const range of ranges.get(block) ?? []) highlight.delete(range)
      const painted = near.get(block)?.flatMap((line) => rangesIn(editor, line, mark)) ?? []
      for (const range of painted) highlight.add(range)
      if (painted.length > 0) ranges.set(block, painted)
      else ranges.delete(block)
    }
  }
  const onChange = (lines: NearLines, changed: Iterable<NodeKey>) => {
    near = lines
    for (const mark of marks.keys()) paint(mark, changed)
  }
  return (mark) => {
    const highlight = new Highlight()
    highlight.priority = mark.priority ?? 0
    CSS.highlights.set(mark.name, highlight)
    marks.set(mark, { highlight, ranges: new Map() })
    paint(mark, near.keys())
    stopFollowing ??= followNearLines(editor, onChange)
    return () => {
      marks.delete(mark)
      // Another one may have taken the name over.
      if (CSS.highlights.get(mark.name) === highlight) CSS.highlights.delete(mark.name)
      if (marks.size > 0) return
      stopFollowing?.()
      stopFollowing = undefined
      near = new Map()
    }
  }
}

const rangesIn = (editor: LexicalEditor, line: EditorLine, mark: ProseMark): Range[] =>
  mark.where(line).flatMap(({ start, end }) => rangeIn(editor, line, start, end) ?? [])

/** A stretch of a line as it stands on the page. */
export function rangeIn(
  editor: LexicalEditor,
  { pieces }: EditorLine,
  start: number,
  end: number,
): Range | undefined {
  const first = pieces.findLast((piece) => piece.start <= start)
  const last = pieces.findLast((piece) => piece.start < end)
  const [firstText, lastText] = [textOf(editor, first?.node), textOf(editor, last?.node)]
  if (!first || !last || !firstText || !lastText) return undefined
  const range = document.createRange()
  // The page is behind for as long as an input method is at work.
  range.setStart(firstText, Math.min(start - first.start, firstText.length))
  range.setEnd(lastText, Math.min(end - last.start, lastText.length))
  return range
}

function textOf(editor: LexicalEditor, text: TextNode | undefined): Text | undefined {
  let node: Node | null = text ? editor.getElementByKey(text.getKey()) : null
  while (node && !(node instanceof Text)) node = node.firstChild
  return node ?? undefined
}
