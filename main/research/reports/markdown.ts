import remarkCjkFriendly from 'remark-cjk-friendly'
import remarkGfm from 'remark-gfm'
import remarkParse from 'remark-parse'
import { unified } from 'unified'
import { type MarkdownNode, type SourceQuotation, sourceQuotationOf } from '../../../shared/research/index.ts'

// Takes a tenth of a second to load: whoever needs it imports it when the assistant writes of a book.

const parser = unified().use(remarkParse).use(remarkGfm).use(remarkCjkFriendly)

/** The tree that pages draw a text from. */
export const markdownTree = (markdown: string): MarkdownNode => parser.parse(markdown)

/** All quotations of a text that name their source, in their order. */
export function sourceQuotations(markdown: string): SourceQuotation[] {
  const found: SourceQuotation[] = []
  const visit = (node: MarkdownNode) => {
    const quotation = sourceQuotationOf(node)
    if (quotation) found.push(quotation)
    else for (const child of node.children ?? []) visit(child)
  }
  visit(markdownTree(markdown))
  return found
}
