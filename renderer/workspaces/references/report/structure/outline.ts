import { Lexer, type Token } from 'marked'
import { type MarkdownNode, markdownText } from '../../../../../shared/research/index.ts'
import { markdownTree } from '../../../../../shared/research/markdown-tree.ts'
import { splitSentences } from '../../../../../shared/text/index.ts'
import { setDefinitionsAside, withDefinitions } from './definitions.ts'

// Cuts the text of a section into what stands in different places of the page. Only short pieces are read as they are
// drawn; for the rest it is enough to know where each block ends, which takes a tenth of the time.

export interface SectionOutline {
  /** What the section says, in a sentence. */
  thesis?: string
  /** It opened the text and stands there no more. */
  promoted: boolean
  /** What else stood in the box with the thesis. */
  dek?: string
  body: string
}

const blocksOf = (markdown: string): Token[] => new Lexer().blockTokens(markdown)
const joined = (blocks: readonly Token[]): string =>
  blocks
    .map(({ raw }) => raw)
    .join('')
    .trim()

export function reportSectionOutline(markdown: string): SectionOutline {
  const { text, definitions } = setDefinitionsAside(markdown)
  const read = (block: string) => markdownTree(withDefinitions(block, definitions)).children?.[0]
  const complete = (part: string) => withDefinitions(part, definitions)

  const blocks = blocksOf(text)
  const at = blocks.findIndex(({ type }) => type !== 'space')
  const first = blocks[at]
  const rest = complete(joined(blocks.slice(at + 1)))
  const thesis = first && boldStatement(read(first.raw))
  if (thesis) return { thesis, promoted: true, body: rest }

  const box = first && calloutOf(first)
  if (box?.kind === 'IMPORTANT') {
    const inner = blocksOf(box.markdown)
    const statement = inner[0] && boldStatement(read(inner[0].raw))
    const dek = joined(inner.slice(1))
    if (statement)
      return { thesis: statement, promoted: true, ...(dek && { dek: complete(dek) }), body: rest }
  }
  const paragraph = blocks.find(({ type }) => type === 'paragraph')
  const words = paragraph && markdownText(read(paragraph.raw) ?? { type: 'text' }).replaceAll('\n', ' ')
  const [sentence] = splitSentences(words ?? '')
  return { ...(sentence && { thesis: sentence.text }), promoted: false, body: complete(text.trim()) }
}

/** The words of a paragraph that is one bold run. */
export function boldStatement(block: MarkdownNode | undefined): string | undefined {
  if (block?.type !== 'paragraph') return undefined
  const [only, ...others] = (block.children ?? []).filter((part) => markdownText(part).trim() !== '')
  if (only?.type !== 'strong' || others.length > 0) return undefined
  return markdownText(only).replaceAll('\n', ' ').trim()
}

/** The paragraphs and lists that a text begins with, and what follows them. */
export function splitReportLead(markdown: string): { lead: string; rest: string } {
  const { text, definitions } = setDefinitionsAside(markdown)
  const blocks = blocksOf(text)
  const end = blocks.findIndex(({ type }) => !['space', 'paragraph', 'list'].includes(type))
  const cut = end < 0 ? blocks.length : end
  return {
    lead: withDefinitions(joined(blocks.slice(0, cut)), definitions),
    rest: withDefinitions(joined(blocks.slice(cut)), definitions),
  }
}

/** What stands in the section's boxes with steps to take, in their order. */
export function reportTips(markdown: string): string[] {
  const { text, definitions } = setDefinitionsAside(markdown)
  return blocksOf(text).flatMap((block) => {
    const box = calloutOf(block)
    return box?.kind === 'TIP' && box.markdown ? withDefinitions(box.markdown, definitions) : []
  })
}

export const CALLOUT_KINDS = ['NOTE', 'TIP', 'IMPORTANT', 'WARNING', 'CAUTION'] as const

/** A line of its own at the start of a block quote. */
export const CALLOUT_MARK = new RegExp(`^\\[!(${CALLOUT_KINDS.join('|')})\\][ \\t]*(?:\\n|$)`)

function calloutOf(block: Token): { kind: string; markdown: string } | undefined {
  if (block.type !== 'blockquote') return undefined
  const text = (block as { text: string }).text.trimStart()
  const mark = CALLOUT_MARK.exec(text)
  return mark ? { kind: mark[1]!, markdown: text.slice(mark[0].length).trim() } : undefined
}
