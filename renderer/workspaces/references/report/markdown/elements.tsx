/*
 * Draws the parts of a report's text that look different from other texts. The transforms leave
 * what they find as data properties and class names on the syntax nodes; the components here read
 * these and choose a callout, a quotation with its position, a glossary term or a diagram.
 * Meanings and positions come from the report's context, and where it has no entry the plain words
 * remain. A link within the report looks for its target in the copy of the report that it stands
 * in.
 */
import { ArrowUpRight, TriangleAlert } from 'lucide-react'
import type { ComponentProps, ComponentType, MouseEvent, ReactNode } from 'react'
import type { Components, ExtraProps } from 'react-markdown'
import { Button, Icon } from '../../../../kit/index.ts'
import { cn, markdownComponents, MarkdownLink, Tooltip, useTranslation } from '../../../../shell/index.ts'
import { CALLOUT_KINDS } from '../structure/outline.ts'
import { ReportDiagram } from './report-diagram.tsx'
import { useReportDocument } from './report-document.ts'

type Props<Tag extends keyof React.JSX.IntrinsicElements> = ComponentProps<Tag> & ExtraProps

/** What a transform has written on the element. */
const noteOn = (node: ExtraProps['node'], name: string): string | undefined => {
  // Properties of a node may also be numbers, booleans or lists; these count as no note.
  const note = node?.properties[name]
  return typeof note === 'string' ? note : undefined
}

/** How a report draws the elements of its texts. What isn't here looks as in every other text. */
export const reportElements: Components = {
  // Their look stands in `report.css`.
  h1: 'h3',
  h2: 'h3',
  h3: 'h3',
  h4: 'h4',
  p: Paragraph,
  blockquote: ReportQuote,
  a: ReportLink,
  span: ReportSpan,
  pre: CodeBlock,
}

/**
 * The syntax node is taken out of the attributes, or it would be written onto the DOM element.
 */
function Paragraph({ node, children, ...attributes }: Props<'p'>) {
  const quoteKey = noteOn(node, 'dataQuoteKey')
  return (
    <p {...attributes}>
      {children}
      {quoteKey && <QuotePosition quoteKey={quoteKey} />}
    </p>
  )
}

/** How far into its chapter a quotation stands. */
function QuotePosition({ quoteKey }: { quoteKey: string }) {
  const { t } = useTranslation()
  // Without statistics, or without an entry for this key, the quotation gets no sign of its
  // position.
  const quote = useReportDocument().statistics?.quotes?.find(({ key }) => key === quoteKey)
  if (!quote) return null
  // The same whole percentage serves the label and the mark: an `at` of 0.5 gives 50 and puts the
  // mark at 50%.
  const percent = Math.round(quote.at * 100)
  const label = t('reportReader.quotePosition', { percent })
  return (
    <Tooltip content={<span data-report-ui="">{label}</span>}>
      <span className="quote-position" role="img" tabIndex={0} aria-label={label}>
        <i style={{ insetInlineStart: `${percent}%` }} />
      </span>
    </Tooltip>
  )
}

function ReportQuote({ node, children, className, ...attributes }: Props<'blockquote'>) {
  const { t } = useTranslation()
  const { write } = useReportDocument()
  // Searching the list of kinds, instead of casting the note, means that an unknown kind falls
  // through to an ordinary block quote.
  const kind = CALLOUT_KINDS.find((one) => one === noteOn(node, 'dataCallout'))
  if (!kind) {
    const isQuotation = className?.includes('report-specimen-quote')
    return (
      <blockquote {...attributes} className={cn(isQuotation && 'manuscript', className)}>
        {children}
      </blockquote>
    )
  }
  return (
    <aside className="report-callout" data-kind={kind}>
      <p className="report-callout-label">
        {(kind === 'WARNING' || kind === 'CAUTION') && <Icon icon={TriangleAlert} size="sm" />}
        {t(`reportReader.callout.${kind}`)}
      </p>
      {children}
      {kind === 'TIP' && write && (
        <Button
          variant="ghost"
          size="sm"
          label={t('reportReader.writeWithStep')}
          endContent={<Icon icon={ArrowUpRight} size="sm" />}
          className="report-callout-action"
          onClick={() => write(wordsOf(node).trim())}
        />
      )}
    </aside>
  )
}

type Hast = NonNullable<ExtraProps['node']>

/** What an author would copy, without the numbers of footnotes and their texts. */
function wordsOf(node: Hast | Hast['children'][number] | undefined): string {
  if (node?.type === 'text') return node.value
  // The property is set to an empty string, so it must be compared with undefined; a test for
  // truth would let the interface's own texts through.
  if (node?.type !== 'element' || node.properties.dataReportUi !== undefined) return ''
  const words = node.children.map(wordsOf).join('')
  // Breaks, paragraphs and list items end a line, so that blocks don't run together. The newline
  // left at the end is trimmed where a step is handed over.
  return node.tagName === 'br' || /^(?:p|li)$/.test(node.tagName) ? `${words}\n` : words
}

function ReportSpan({ node, children, ...attributes }: Props<'span'>) {
  const term = noteOn(node, 'dataTerm')
  return term ? <GlossaryTerm term={term}>{children}</GlossaryTerm> : <span {...attributes}>{children}</span>
}

function GlossaryTerm({ term, children }: { term: string; children: ReactNode }) {
  const gloss = useReportDocument().glossary.get(term)
  if (!gloss) return children
  return (
    <Tooltip content={<span data-report-ui="">{gloss}</span>}>
      <span className="report-term" tabIndex={0}>
        {children}
      </span>
    </Tooltip>
  )
}

/**
 * An entry of the components may be a tag name as well as a component, hence the cast.
 */
const PlainCode = markdownComponents.pre as ComponentType<Props<'pre'>>

/** A diagram is written as code. */
function CodeBlock(props: Props<'pre'>) {
  // The language stands on the code element inside the `pre`, as one class in a list such as
  // `language-mermaid`.
  const [code] = props.node?.children ?? []
  const classes = code?.type === 'element' ? code.properties.className : undefined
  if (Array.isArray(classes) && classes.includes('language-mermaid'))
    return <ReportDiagram source={wordsOf(code)} />
  return <PlainCode {...props} />
}

/** The same report may lie open twice: a link leads to a place in its own copy. */
function ReportLink(props: Props<'a'>) {
  const isWithin = props.href?.startsWith('#')
  // The handler is spread after the props, so within the report it replaces one that came with
  // them; other links keep theirs.
  return <MarkdownLink {...props} {...(isWithin && { onClick: goToPlace })} />
}

function goToPlace(event: MouseEvent<HTMLAnchorElement>): void {
  event.preventDefault()
  const link = event.currentTarget
  // The hash arrives percent-encoded, while the attributes hold the plain name. Escaping comes
  // last, so that quotes or brackets in a name can't break the selector.
  const name = CSS.escape(decodeURIComponent(link.hash.slice(1)))
  const place = link
    .closest('.report')
    ?.querySelector<HTMLElement>(`[data-report-section="${name}"], [id="${name}"]`)
  place?.scrollIntoView({ block: 'nearest' })
  // The next Tab goes on from there.
  if (place && place.tabIndex < 0) place.tabIndex = -1
  // The scrolling is already done, and focusing would scroll again. An element that can't take
  // focus reports a tabIndex of -1 without having the attribute; assigning it above is what lets
  // this call work.
  place?.focus({ preventScroll: true })
}
