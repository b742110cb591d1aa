import { Lexer } from 'marked'

/** A text and the blocks that it is made of: paragraphs, lists, code. Joined they are the text. */
interface MarkdownBlocks {
  source: string
  blocks: readonly string[]
}

export const NO_BLOCKS: MarkdownBlocks = { source: '', blocks: [] }

/** While a text grows, only its last block can still become another one: the others stay as they are. */
export function nextMarkdownBlocks(before: MarkdownBlocks, text: string): MarkdownBlocks {
  const source = text.replaceAll('\r\n', '\n')
  if (source === before.source) return before
  if (!source.startsWith(before.source)) return { source, blocks: cut(source) }
  const settled = before.blocks.slice(0, -1)
  const length = settled.reduce((sum, block) => sum + block.length, 0)
  return { source, blocks: [...settled, ...cut(source.slice(length))] }
}

function cut(text: string): string[] {
  const blocks: string[] = []
  for (const { type, raw } of new Lexer().blockTokens(text)) {
    if (type === 'space' && blocks.length > 0) blocks[blocks.length - 1] += raw
    else blocks.push(raw)
  }
  return blocks
}

/** `[name]: address` and footnotes: what stands in one block, and others refer to. */
const DEFINITION = /^ {0,3}\[[^\]\n]+\]:/m

export const hasDefinitions = (text: string): boolean => DEFINITION.test(text)
