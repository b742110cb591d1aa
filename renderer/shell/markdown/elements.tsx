import { type ComponentProps, createContext, useContext } from 'react'
import type { Components, ExtraProps } from 'react-markdown'
import { cn } from '../cn.ts'
import { MarkdownLinkContent } from './link-content.tsx'

/** Without the node of the syntax tree, which is no attribute. */
function markdownElementProps<Attributes extends ExtraProps>(props: Attributes): Omit<Attributes, 'node'> {
  const attributes = { ...props }
  delete attributes.node
  return attributes
}

type Props<Tag extends keyof React.JSX.IntrinsicElements> = ComponentProps<Tag> & ExtraProps

/** An element with classes of its own; what the author of the text gave it stays. */
function styled<
  Tag extends
    | 'blockquote'
    | 'code'
    | 'h1'
    | 'h2'
    | 'h3'
    | 'h4'
    | 'hr'
    | 'li'
    | 'p'
    | 'pre'
    | 'span'
    | 'strong'
    | 'td'
    | 'th'
    | 'ul',
>(Tag: Tag, classes: string) {
  return function Styled(props: Props<Tag>) {
    const { className, ...attributes } = markdownElementProps(props as ComponentProps<'span'> & ExtraProps)
    const Element = Tag as 'span'
    return <Element {...attributes} className={cn(classes, className)} />
  }
}

/** A link can't stand in another one. */
const InLinkContext = createContext(false)

export function MarkdownLink(props: Props<'a'>) {
  const { className, ...attributes } = markdownElementProps(props)
  return (
    <InLinkContext value>
      <MarkdownLinkContent
        {...attributes}
        className={cn('wrap-anywhere text-(--color-text-accent) underline underline-offset-2', className)}
      />
    </InLinkContext>
  )
}

/** Nothing is fetched for an answer: a picture is a link to it. */
function PictureLink({ src, alt, title }: Props<'img'>) {
  const isInLink = useContext(InLinkContext)
  const address = typeof src === 'string' ? src : undefined
  if (isInLink) return <span title={title}>{alt || address}</span>
  return (
    <MarkdownLink href={address} title={title}>
      {alt || address}
    </MarkdownLink>
  )
}

/** The column of numbers is as wide as the last of them, so that ten lines up with nine. */
function OrderedList({ node, start = 1, className, style, ...attributes }: Props<'ol'>) {
  const count = node?.children.filter((child) => child.type === 'element').length ?? 0
  const digits = String(start + Math.max(0, count - 1)).length
  return (
    <ol
      start={start}
      {...attributes}
      style={{ paddingInlineStart: `calc(${Math.max(2, digits)}ch + 1em)`, ...style }}
      className={cn('my-2 list-decimal marker:text-(--color-text-secondary) last:mb-0', className)}
    />
  )
}

function Table(props: Props<'table'>) {
  const { className, ...attributes } = markdownElementProps(props)
  return (
    // A wide table scrolls with the arrow keys.
    <div tabIndex={0} role="group" className="my-2 overflow-x-auto">
      <table {...attributes} className={cn('w-full border-collapse text-start text-[0.85em]', className)} />
    </div>
  )
}

const CODE = 'font-mono text-[0.85em]'

export const markdownComponents: Components = {
  h1: styled('h1', 'mt-4 mb-1 text-[1.15em] font-semibold first:mt-0'),
  h2: styled('h2', 'mt-4 mb-1 text-[1.05em] font-semibold first:mt-0'),
  h3: styled('h3', 'mt-3 mb-1 font-semibold text-(--color-text-secondary) first:mt-0'),
  h4: styled('h4', 'mt-3 mb-1 font-semibold first:mt-0'),
  p: styled('p', 'mb-2 leading-[inherit] wrap-anywhere last:mb-0'),
  strong: styled('strong', 'font-semibold text-(--color-text-primary)'),
  ul: styled('ul', 'my-2 list-disc ps-5 marker:text-(--color-text-secondary) last:mb-0'),
  ol: OrderedList,
  li: styled('li', 'my-0.5 wrap-anywhere'),
  blockquote: styled(
    'blockquote',
    'my-2 border-s-2 border-(--color-border-emphasized) ps-3 text-(--color-text-secondary)',
  ),
  hr: styled('hr', 'my-4 border-(--color-border)'),
  a: MarkdownLink,
  img: PictureLink,
  code: styled('code', `${CODE} rounded-(--radius-inner) bg-(--color-neutral) px-1 wrap-anywhere`),
  pre: styled(
    'pre',
    `${CODE} my-2 overflow-x-auto rounded-(--radius-element) bg-(--color-neutral) p-3 leading-5 [&_code]:bg-transparent [&_code]:p-0 [&_code]:text-[1em] [&_code]:wrap-normal`,
  ),
  table: Table,
  th: styled('th', 'border-b border-(--color-border-emphasized) px-2 py-1 text-start font-semibold'),
  td: styled('td', 'border-b border-(--color-border) px-2 py-1 align-top'),
}

const inline = styled('span', '')
const boldInline = styled('span', 'font-semibold')

/** Whatever the text is, it becomes one line of words. */
export const inlineMarkdownComponents: Components = {
  ...Object.fromEntries(
    ['p', 'ul', 'ol', 'pre', 'table', 'thead', 'tbody', 'tr', 'blockquote'].map((name) => [name, inline]),
  ),
  ...Object.fromEntries(['h1', 'h2', 'h3', 'h4', 'strong', 'th'].map((name) => [name, boldInline])),
  hr: () => null,
  li: styled(
    'span',
    'not-last:after:mx-1 not-last:after:text-(--color-text-secondary) not-last:after:content-["·"]',
  ),
  td: styled('span', 'not-first:ms-1'),
  a: MarkdownLink,
  img: PictureLink,
  code: styled('code', `${CODE} wrap-anywhere`),
}

/** The same on something that is pressed as a whole, where a link can't stand. */
export const linklessMarkdownComponents: Components = {
  ...inlineMarkdownComponents,
  a: ({ children }) => children,
  img: ({ alt }) => alt,
}
