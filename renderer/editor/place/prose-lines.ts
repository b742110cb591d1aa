import {
  $getRoot,
  $isElementNode,
  $isLineBreakNode,
  $isTextNode,
  type ElementNode,
  type TextNode,
} from 'lexical'

/** Numbers a line as `ProsePlace` does. */
export interface LineNumber {
  index: number
  /** The last line above that has text, and how many breaks of the chapter's plain text lie between. */
  lastWritten: number
  breaks: number
}

/** A line of the chapter as the editor holds it. */
export interface EditorLine extends LineNumber {
  text: string
  /** What the text consists of, each piece with the place in the line at which it begins. */
  pieces: { node: TextNode; start: number }[]
  /** The paragraph or the entry of a list that it stands in, and at which of its children it begins. */
  block: ElementNode
  firstChild: number
}

const FIRST: LineNumber = { index: 0, lastWritten: 0, breaks: 0 }

/** Prose has one break where plain text has two, even if both are breaks inside of a paragraph. */
const numberBehind = (lastWritten: number, breaks: number): LineNumber => ({
  index: lastWritten + Math.ceil(breaks / 2),
  lastWritten,
  breaks,
})

/** The number of the line below, behind the end of a paragraph or a break inside of it. */
export const numberBelow = (above: LineNumber & { text: string }, breaks = 2): LineNumber =>
  above.text === ''
    ? numberBehind(above.lastWritten, above.breaks + breaks)
    : numberBehind(above.index, breaks)

/** The lines of the chapter as the assistant reads them, or those of one of its blocks, the first of which has this number. */
export function $readLines(parent: ElementNode = $getRoot(), first = FIRST): EditorLine[] {
  const newLine = (number: LineNumber, block: ElementNode, firstChild: number): EditorLine => ({
    index: number.index,
    lastWritten: number.lastWritten,
    breaks: number.breaks,
    text: '',
    pieces: [],
    block,
    firstChild,
  })
  let line = newLine(first, parent, 0)
  const lines = [line]
  const breakLine = (breaks: number, block: ElementNode, firstChild: number) => {
    const above = line
    line = newLine(numberBelow(above, breaks), block, firstChild)
    if (line.index === above.index) lines.pop()
    lines.push(line)
  }
  const read = (block: ElementNode) => {
    let child = 0
    for (let node = block.getFirstChild(); node !== null; node = node.getNextSibling()) {
      child++
      if ($isTextNode(node)) {
        line.pieces.push({ node, start: line.text.length })
        line.text += node.getTextContent()
      } else if ($isLineBreakNode(node)) {
        breakLine(1, block, child)
      } else if ($isElementNode(node)) {
        line.block = node
        line.firstChild = 0
        read(node)
        if (node.getNextSibling()) breakLine(2, block, child)
      }
    }
  }
  read(parent)
  return lines
}
