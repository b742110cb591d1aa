/*
 * Parses a page within limits of length and element count, and offers small tests that `first`
 * runs over the elements in page order. The other helpers read ids, classes and text from the tree
 * that `documentOf` returns, giving empty strings where something is absent.
 */
import { type DefaultTreeAdapterTypes as Html, defaultTreeAdapter as tree } from 'parse5'
import { SourceAcquisitionError } from '../../network/index.ts'
import { attributeOf, elementsOf, nodesOf, parsePage, textOf, TooComplexPageError } from '../html.ts'

export type Test = (element: Html.Element) => boolean

const MAX_CHARS = 2 * 2 ** 20
const MAX_ELEMENTS = 30_000

export function documentOf(source: string): Html.Document {
  if (source.length > MAX_CHARS) throw new SourceAcquisitionError('too_large')
  try {
    return parsePage(source, MAX_ELEMENTS)
  } catch (error) {
    // Both limits end in the same code, so callers handle one refusal; other errors go on
    // unchanged.
    if (error instanceof TooComplexPageError) throw new SourceAcquisitionError('too_large')
    throw error
  }
}

export const idOf = (element: Html.Element): string => attributeOf(element, 'id') ?? ''
export const classOf = (element: Html.Element): string => attributeOf(element, 'class') ?? ''

/**
 * One of the names is enough, and it must be a whole class: `ads` matches "ads top" but not
 * "loads".
 */
export const hasClass =
  (...names: string[]): Test =>
  (element) =>
    classOf(element)
      .split(/\s+/)
      .some((name) => names.includes(name))

export const hasId =
  (id: string): Test =>
  (element) =>
    idOf(element) === id

export const isTag =
  (name: string): Test =>
  ({ tagName }) =>
    tagName === name

export function first(root: Html.Node, test: Test): Html.Element | undefined {
  for (const element of elementsOf(root)) if (test(element)) return element
  return undefined
}

/** What a wiki page says, without all that its site puts around it. */
export function wikiText(page: Html.Document): Html.Element | undefined {
  const frame = first(page, hasId('mw-content-text'))
  // `first` begins with the root itself, so the frame has to be ruled out.
  return frame && first(frame, (element) => element !== frame && hasClass('mw-parser-output')(element))
}

export const textIn = (element: Html.Element | undefined): string => (element ? textOf(element).trim() : '')

/** How much there is to read, without what only programs read. */
export function lengthOf(root: Html.Node): number {
  let length = 0
  for (const node of nodesOf(root, ({ tagName }) => UNREAD.has(tagName)))
    if (tree.isTextNode(node)) length += node.value.replace(/\s+/g, '').length
  return length
}
/**
 * Read when `lengthOf` runs, by which time the module has loaded, so it may stand below it.
 */
const UNREAD = new Set(['script', 'style', 'noscript', 'template', 'head'])
