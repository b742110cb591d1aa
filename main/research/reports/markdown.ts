import { type MarkdownNode, type SourceQuotation, sourceQuotationOf } from '../../../shared/research/index.ts'
import { markdownTree } from '../../../shared/research/markdown-tree.ts'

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
