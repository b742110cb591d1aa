import type { LexicalEditor, NodeKey, TextNode } from 'lexical'
import { followNearLines, type NearLines } from './near-lines.ts'
import type { EditorLine } from './prose-lines.ts'

/** A stretch of a line that is marked, with whatever else there is to know about it. */
interface MarkedPart {
  start: number
  end: number
}

/**
 * One kind of mark over the prose. It says where in a line it stands, and the painter does the rest. Marks never touch the
 * document: nothing of them is saved or undone.
 */
export interface ProseMark<Part extends MarkedPart = MarkedPart> {
  /** Names its look in `marks.css`. */
  name: string
  /** Of two marks over the same words the higher one is seen. */
  priority?: number
  /** Asked for lines near the window alone, and again whenever one of them changes: it has to answer at once. */
  where: (line: Pick<EditorLine, 'index' | 'text'>) => readonly Part[]
}

interface Painted {
  part: MarkedPart
  range: Range
}

interface Painter {
  paint: (mark: ProseMark) => () => void
  repaint: (mark: ProseMark) => void
  paintedOf: (mark: ProseMark) => Painted[]
}

const painters = new WeakMap<LexicalEditor, Painter>()

/** Paints a kind of mark until the result is called. */
export function paintMark(editor: LexicalEditor, mark: ProseMark): () => void {
  const painter = painters.get(editor) ?? createPainter(editor)
  painters.set(editor, painter)
  return painter.paint(mark)
}

/** Asks a mark anew where it stands, when it has learnt something. What is being composed waits until it is there. */
export const repaintMark = (editor: LexicalEditor, mark: ProseMark): void =>
  painters.get(editor)?.repaint(mark)

/**
 * What of a mark lies under a point of the window, and where exactly: marked words may stand in several lines. To the right
 * of a paragraph's end lies nothing, though the browser would put the caret there.
 */
export function partUnder<Part extends MarkedPart>(
  editor: LexicalEditor,
  mark: ProseMark<Part>,
  { x, y }: { x: number; y: number },
): { part: Part; box: DOMRect } | undefined {
  for (const { part, range } of painters.get(editor)?.paintedOf(mark) ?? []) {
    const box = [...range.getClientRects()].find(
      ({ left, right, top, bottom }) => x >= left && x <= right && y >= top && y <= bottom,
    )
    // The painter has it from this very mark.
    if (box) return { part: part as Part, box }
  }
  return undefined
}

/**
 * At each key the browser goes through every paragraph that has a mark, so that only those near the window get any. The
 * ranges follow what is typed, until their lines are asked for again.
 */
function createPainter(editor: LexicalEditor): Painter {
  const marks = new Map<ProseMark, { highlight: Highlight; painted: Map<NodeKey, Painted[]> }>()
  let near: NearLines = new Map()
  let stopFollowing: (() => void) | undefined

  const paint = (mark: ProseMark, blocks: Iterable<NodeKey>) => {
    const { highlight, painted } = marks.get(mark)!
    for (const block of blocks) {
      for (const { range } of painted.get(block) ?? []) highlight.delete(range)
      const parts = near.get(block)?.flatMap((line) => paintedIn(editor, line, mark)) ?? []
      for (const { range } of parts) highlight.add(range)
      if (parts.length > 0) painted.set(block, parts)
      else painted.delete(block)
    }
  }
  /** Those that have learnt something while an input method was at work: the page is ahead of the lines then. */
  const waiting = new Set<ProseMark>()
  const repaint = (mark: ProseMark) => {
    if (editor.isComposing()) waiting.add(mark)
    else if (marks.has(mark)) paint(mark, near.keys())
  }
  const onChange = (lines: NearLines, changed: Iterable<NodeKey>) => {
    near = lines
    const all = waiting.size > 0 ? new Set([...changed, ...near.keys()]) : changed
    for (const mark of marks.keys()) paint(mark, waiting.delete(mark) ? all : changed)
  }
  const begin = (mark: ProseMark) => {
    const highlight = new Highlight()
    highlight.priority = mark.priority ?? 0
    CSS.highlights.set(mark.name, highlight)
    marks.set(mark, { highlight, painted: new Map() })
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
  return { paint: begin, repaint, paintedOf: (mark) => [...(marks.get(mark)?.painted.values() ?? [])].flat() }
}

const paintedIn = (editor: LexicalEditor, line: EditorLine, mark: ProseMark): Painted[] =>
  mark.where(line).flatMap((part) => {
    const range = rangeIn(editor, line, part.start, part.end)
    return range ? { part, range } : []
  })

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
