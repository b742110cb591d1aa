interface DocumentNode {
  text?: string
  children?: DocumentNode[]
}

/** More than fits on the card. */
const LONGEST = 300

const textOf = ({ text, children = [] }: DocumentNode): string => text ?? children.map(textOf).join('')

/**
 * What stands before the place where the author stopped: the paragraph itself, and the one before it. `content`
 * is a chapter in the editor's own JSON. Without a paragraph the chapter's end counts.
 */
export function lastLinesOf(content: string, paragraphIndex: number | null): string[] {
  const { root } = JSON.parse(content) as { root: DocumentNode }
  const blocks = root.children ?? []
  return blocks
    .slice(0, paragraphIndex === null ? blocks.length : paragraphIndex + 1)
    .map((block) => textOf(block).trim())
    .filter(Boolean)
    .slice(-2)
    .map((text) => text.slice(-LONGEST))
}
