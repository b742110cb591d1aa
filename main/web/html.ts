import {
  type DefaultTreeAdapterTypes as Html,
  defaultTreeAdapter as tree,
  parse,
  type ParserOptions,
} from 'parse5'

/** It costs more than any page is worth. */
export class TooComplexPageError extends Error {
  override name = 'TooComplexPageError'
}

/** Counts while it reads: where tags are left open, a few thousand signs can grow into millions of elements. */
export function parsePage(source: string, maxElements: number): Html.Document {
  let count = 0
  const treeAdapter: NonNullable<ParserOptions<Html.DefaultTreeAdapterMap>['treeAdapter']> = {
    ...tree,
    createElement(...element) {
      if (++count > maxElements) throw new TooComplexPageError()
      return tree.createElement(...element)
    },
  }
  return parse(source, { treeAdapter })
}

/**
 * The nodes of a page in their order, the first one included; what `isLeftOut` names goes with all that is in it. Pages may
 * be nested so deeply that no function could call itself for each level.
 */
export function* nodesOf(
  root: Html.Node,
  isLeftOut: (element: Html.Element) => boolean = () => false,
): Generator<Html.Node> {
  const ahead = [root]
  for (let node = ahead.pop(); node; node = ahead.pop()) {
    if (tree.isElementNode(node) && isLeftOut(node)) continue
    yield node
    putAhead(ahead, node)
  }
}

export function putAhead(ahead: unknown[], node: Html.Node): void {
  if (!('childNodes' in node)) return
  for (let at = node.childNodes.length - 1; at >= 0; at--) ahead.push(node.childNodes[at])
}

export function* elementsOf(
  root: Html.Node,
  isLeftOut?: (element: Html.Element) => boolean,
): Generator<Html.Element> {
  for (const node of nodesOf(root, isLeftOut)) if (tree.isElementNode(node)) yield node
}

export const attributeOf = ({ attrs }: Html.Element, name: string): string | undefined =>
  attrs.find((attribute) => attribute.name === name)?.value

export function textOf(root: Html.Node): string {
  let text = ''
  for (const node of nodesOf(root)) if (tree.isTextNode(node)) text += node.value
  return text
}
