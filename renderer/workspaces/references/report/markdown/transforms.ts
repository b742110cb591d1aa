/*
 * Rewrites the syntax tree of a report's text in place, before it becomes elements. Each transform
 * marks nodes with classes and data properties, or wraps them in elements that Markdown lacks, and
 * the components read those marks later. Callouts come first, because quotations and terms look at
 * the mark they leave. Sidenotes come before terms, so that terms can pass over the asides.
 */
import { sourceQuotationOf, withoutSourceMark } from '../../../../../shared/research/index.ts'
import { CALLOUT_MARK } from '../structure/outline.ts'
import { addClass, element, type ReportNode } from './tree.ts'

// What a report writes with ordinary signs of Markdown, and its page draws in ways of its own. They run in the order in which
// they stand here, after the text was read.

type Transform = () => (tree: ReportNode) => void

const calloutKindOf = (node: ReportNode): unknown => node.data?.hProperties?.dataCallout

/** Block quotes whose first line says that they are a box. */
export const reportBlocks: Transform = () => (tree) => {
  for (const quote of tree.children ?? []) {
    const [paragraph] = quote.children ?? []
    const [first] = paragraph?.children ?? []
    const mark = CALLOUT_MARK.exec(first?.value ?? '')
    if (quote.type !== 'blockquote' || paragraph?.type !== 'paragraph' || first?.type !== 'text' || !mark)
      continue
    // The mark is cut from the text. If nothing else was in that node, the node goes too, and so
    // does a hard break right behind it, which would leave an empty first line.
    first.value = first.value!.slice(mark[0].length)
    const rest = paragraph.children!.slice(first.value ? 0 : 1)
    paragraph.children = rest[0]?.type === 'break' ? rest.slice(1) : rest
    // A mark that stood in a paragraph of its own leaves no empty paragraph behind.
    if (paragraph.children.length === 0) quote.children!.shift()
    addClass(quote, 'report-callout', { dataCallout: mark[1] })
  }
}

/** Block quotes in the words of the book. */
export const reportSources: Transform = () => (tree) => {
  for (const quote of tree.children ?? []) {
    // Relies on `reportBlocks` having run: a callout is not examined as a quotation.
    const quotation = calloutKindOf(quote) ? undefined : sourceQuotationOf(quote)
    if (!quotation) continue
    const line = quotation.attribution as ReportNode
    const words = firstTextOf(line)
    // Takes the sign off the attribution, so that “— Chapter 3” is drawn as “Chapter 3”.
    if (words) words.value = withoutSourceMark(words.value!)
    addClass(quote, 'report-specimen-quote')
    addClass(line, 'report-source-line', { dataQuoteKey: quotation.key })
  }
}

/**
 * Searches depth first, so the text is also found inside emphasis or a link.
 */
const firstTextOf = (node: ReportNode): ReportNode | undefined =>
  node.type === 'text' ? node : node.children?.map(firstTextOf).find(Boolean)

/** Footnotes stand beside the text, or behind the paragraph that mentions them first. */
export const reportSidenotes: Transform = () => (tree) => {
  const definitions = new Map<string, ReportNode[]>()
  // All definitions are taken out of the tree before any mark is numbered, since they may stand
  // behind the blocks that cite them.
  takeFootnotes(tree, definitions)
  const numbers = new Map<string, number>()
  tree.children = (tree.children ?? []).flatMap((block) => {
    const cited: string[] = []
    replaceMarks(block, (identifier) => {
      if (!definitions.has(identifier)) return undefined
      if (!numbers.has(identifier)) {
        // Numbers follow the first mention, not the order of definitions. A later mention reuses
        // its number and adds no second note, because only a new identifier enters `cited`.
        numbers.set(identifier, numbers.size + 1)
        cited.push(identifier)
      }
      return numbers.get(identifier)
    })
    const asides = (placement: string) =>
      cited.map((identifier) => {
        const number = numbers.get(identifier)!
        const properties = { dataSidenote: number, dataPlacement: placement, dataReportUi: '' }
        // Both placements get nodes of their own; sharing them would let a change to one aside
        // appear in the other.
        const content = structuredClone(definitions.get(identifier)!)
        return element('aside', 'report-sidenote', [numberMark(number), ...content], properties)
      })
    // Notes for the margin stand before their block, those for the running text behind it. The
    // block is a top-level one, so a note cited in a list item follows the whole list.
    return [...asides('margin'), block, ...asides('inline')]
  })
}

function takeFootnotes(node: ReportNode, definitions: Map<string, ReportNode[]>): void {
  node.children = node.children?.filter((child) => {
    takeFootnotes(child, definitions)
    if (child.type !== 'footnoteDefinition') return true
    // Marks within a footnote are removed, so a note can't cite another.
    replaceMarks(child, () => undefined)
    // Where an identifier is defined twice, the first one met is kept.
    if (!definitions.has(child.identifier!)) definitions.set(child.identifier!, child.children ?? [])
    return false
  })
}

/** Without a number nothing is left of a mark. */
function replaceMarks(node: ReportNode, numberOf: (identifier: string) => number | undefined): void {
  node.children = node.children?.flatMap((child) => {
    if (child.type !== 'footnoteReference') {
      replaceMarks(child, numberOf)
      return child
    }
    const number = numberOf(child.identifier!)
    // The empty list makes `flatMap` drop the mark altogether.
    return number === undefined ? [] : numberMark(number)
  })
}

const numberMark = (number: number): ReportNode =>
  element('sup', 'report-sidenote-ref', [{ type: 'text', value: String(number) }], { dataReportUi: '' })

/** Where a text names terms, in the order of their places. */
export type TermFinder = (text: string) => { term: string; start: number; end: number }[]

const WITHOUT_TERMS = new Set(['heading', 'link', 'linkReference', 'inlineCode', 'code', 'definition'])

/** Of each term the first place explains it. */
export const reportTerms =
  (find: TermFinder): Transform =>
  () =>
  (tree) => {
    // Created anew for each tree, so a term is explained once in every text that is drawn.
    const explained = new Set<string>()
    const visit = (node: ReportNode): void => {
      // A sidenote stands there twice, and one of both is hidden.
      if (!node.children || WITHOUT_TERMS.has(node.type) || node.data?.hName === 'aside') return
      if (calloutKindOf(node) === 'IMPORTANT') return
      node.children = node.children.flatMap((child) => {
        if (child.type !== 'text') {
          visit(child)
          return child
        }
        const text = child.value ?? ''
        const parts: ReportNode[] = []
        let from = 0
        // The cuts below need places in ascending order. In “In Section 2 a sect waits.” the term
        // runs from 15 to 19: the parts are the text up to 15, the span, and “ waits.” from 19 on.
        for (const { term, start, end } of find(text)) {
          // `from` stays where it is, so a repeated term remains part of the plain text around it.
          if (explained.has(term)) continue
          explained.add(term)
          const named = { type: 'text', value: text.slice(start, end) }
          parts.push(
            { type: 'text', value: text.slice(from, start) },
            element('span', 'report-term', [named], { dataTerm: term }),
          )
          from = end
        }
        return parts.length === 0 ? child : [...parts, { type: 'text', value: text.slice(from) }]
      })
    }
    visit(tree)
  }

/** A heading of the third level opens a case, one of the fourth a step in it. */
export const reportStudies: Transform = () => (tree) => {
  const blocks: ReportNode[] = []
  let study: ReportNode | undefined
  let step: ReportNode | undefined
  for (const block of tree.children ?? []) {
    const level = block.type === 'heading' ? (block.depth ?? 1) : undefined
    if (level !== undefined && level <= 3) {
      step = undefined
      // A heading of level 1 or 2 closes the open case without opening another; what follows
      // stands at the top level again.
      study = level === 3 ? element('section', 'report-study', []) : undefined
      if (study) blocks.push(study)
    }
    // The new step goes into the case first, and the heading itself is then put into the step. A
    // fourth-level heading outside a case opens nothing.
    if (study && level === 4) study.children!.push((step = element('section', 'report-step', [])))
    // Definitions stay at the top level, so none of them can be mistaken for the first block of a
    // case below.
    if (block.type === 'definition') blocks.push(block)
    else ((step ?? study)?.children ?? blocks).push(block)
  }
  for (const block of blocks) {
    if (block.data?.hName !== 'section') continue
    // A case whose first block after its heading is a paragraph of nothing but emphasis counts as
    // a specimen, with that paragraph as its label. Steps are not examined, as they lie inside
    // their case.
    const label = block.children!.find(({ type }) => type !== 'heading')
    if (label?.type !== 'paragraph' || label.children?.length !== 1) continue
    if (label.children[0]!.type !== 'emphasis') continue
    addClass(block, 'report-study-specimen')
    addClass(label, 'report-specimen-label')
  }
  tree.children = blocks
}
