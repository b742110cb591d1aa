import { type DefaultTreeAdapterTypes as Html, defaultTreeAdapter as tree } from 'parse5'
import { elementsOf, nodesOf, textOf } from '../html.ts'

/** So much of what a page says, but for its links, stands in its main part. */
const MOST = 0.95

/** A list with as many bare links as other items: what else it says, such as the title of the book, is no prose. */
function isMenu({ tagName, childNodes }: Html.Element): boolean {
  if (tagName !== 'ul' && tagName !== 'ol') return false
  const items = childNodes.filter((node) => tree.isElementNode(node))
  const bare = items.filter(
    (item) =>
      item.childNodes.some((node) => tree.isElementNode(node)) &&
      item.childNodes.every((node) =>
        tree.isTextNode(node) ? !node.value.trim() : !tree.isElementNode(node) || node.tagName === 'a',
      ),
  )
  return bare.length > 0 && bare.length >= items.length / 2
}

/** The innermost element around nearly all words; null where they stand in the body itself, beside its menus. */
export function findMainPart(page: Html.Document): { text: string } | null {
  const isUncounted = (element: Html.Element) =>
    element.tagName === 'a' || element.tagName === 'head' || isMenu(element)
  const nodes = [...nodesOf(page, isUncounted)].toReversed()
  const lengths = new Map<Html.Node, number>()
  // Whatever is in an element comes after it, so here before.
  for (const node of nodes) {
    const length = tree.isTextNode(node) ? node.value.trim().length : (lengths.get(node) ?? 0)
    const around = 'parentNode' in node ? node.parentNode : null
    if (around) lengths.set(around, (lengths.get(around) ?? 0) + length)
  }
  const all = lengths.get(page) ?? 0
  const main = nodes
    .filter((node) => tree.isElementNode(node))
    .find((element) => element.tagName !== 'p' && (lengths.get(element) ?? 0) >= MOST * all)
  return all > 0 && main && main.tagName !== 'body'
    ? { text: [...openingOf(main, lengths), main].map(textOf).join('\n') }
    : null
}

/** What a chapter says between its headings and its main part, however little that is beside it. */
function openingOf(main: Html.Element, lengths: ReadonlyMap<Html.Node, number>): Html.Element[] {
  const opening: Html.Element[] = []
  let part = main
  for (let around = main.parentNode; around && tree.isElementNode(around); around = part.parentNode) {
    if (around.tagName === 'body') break
    const before = around.childNodes
      .slice(0, around.childNodes.indexOf(part))
      .filter((node) => tree.isElementNode(node))
    const heading = before.findLastIndex((element) => [...elementsOf(element)].some(isHeading))
    const isProse = (element: Html.Element) => (lengths.get(element) ?? 0) > textOf(element).length / 4
    if (heading >= 0) opening.unshift(...before.slice(heading + 1).filter(isProse))
    part = around
  }
  return opening
}

const isHeading = ({ tagName }: Html.Element): boolean => /^h[1-6]$/.test(tagName)
