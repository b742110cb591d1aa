import type { MarkdownNode } from '../../../../../shared/research/index.ts'

/** A node of a text's syntax tree, with what it is drawn as. */
export interface ReportNode extends MarkdownNode {
  children?: ReportNode[]
  identifier?: string
  depth?: number
  data?: { hName?: string; hProperties?: Record<string, unknown> }
}

/** An element that Markdown has no sign for. */
export const element = (
  name: string,
  className: string,
  children: ReportNode[],
  properties: Record<string, unknown> = {},
): ReportNode => ({
  type: 'reportElement',
  children,
  data: { hName: name, hProperties: { className: [className], ...properties } },
})

export function addClass(node: ReportNode, name: string, properties: Record<string, unknown> = {}): void {
  const known = node.data?.hProperties
  const classes = (known?.className as string[] | undefined) ?? []
  node.data = { ...node.data, hProperties: { ...known, ...properties, className: [...classes, name] } }
}
