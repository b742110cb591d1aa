import { memo, useState } from 'react'
import ReactMarkdown, { type Components, type Options } from 'react-markdown'
import remarkCjkFriendly from 'remark-cjk-friendly'
import remarkGfm from 'remark-gfm'
import { useTranslation } from '../i18n/use-translation.ts'
import { hasDefinitions, nextMarkdownBlocks, NO_BLOCKS } from './blocks.ts'
import { inlineMarkdownComponents, linklessMarkdownComponents, markdownComponents } from './elements.tsx'

const PLUGINS = [remarkGfm, remarkCjkFriendly]

interface MarkdownProps {
  content: string
  /** In the place of our own elements. */
  components?: Components
  /** What else the text may hold, or what is to become of it, as plugins of remark. */
  transforms?: Options['remarkPlugins']
  /** In front of the ids of its footnotes. Texts that stand on one page need one each, or a link leads into another text. */
  idPrefix?: string
}

/** A text with its headings, lists and tables. HTML in it is dropped. */
export const Markdown = memo(function Markdown({ content, components, transforms, idPrefix }: MarkdownProps) {
  const { t } = useTranslation()
  return (
    <ReactMarkdown
      skipHtml
      remarkPlugins={transforms ? [...PLUGINS, ...transforms] : PLUGINS}
      remarkRehypeOptions={{
        clobberPrefix: idPrefix,
        footnoteLabel: t('common.footnotes'),
        footnoteBackLabel: t('common.backToText'),
      }}
      components={components ? { ...markdownComponents, ...components } : markdownComponents}
    >
      {content}
    </ReactMarkdown>
  )
})

/** For labels and answers: the same signs, and no second line. */
export function InlineMarkdown({ content, hasLinks = true }: { content: string; hasLinks?: boolean }) {
  return (
    <Markdown
      content={content}
      components={hasLinks ? inlineMarkdownComponents : linklessMarkdownComponents}
    />
  )
}

interface GrowingMarkdownProps extends Pick<MarkdownProps, 'content' | 'idPrefix'> {
  isFinal: boolean
}

/**
 * A text that may still grow, drawn block by block: of a long answer only the end is read and drawn again. References to
 * another block are understood only in the whole text, so one that has any is drawn as a whole once it is final.
 */
export function GrowingMarkdown({ content, isFinal, idPrefix }: GrowingMarkdownProps) {
  const [known, setKnown] = useState(() => nextMarkdownBlocks(NO_BLOCKS, content))
  const current = nextMarkdownBlocks(known, content)
  if (current !== known) setKnown(current)
  if (isFinal && hasDefinitions(content)) return <Markdown content={content} idPrefix={idPrefix} />
  // Blocks never change places.
  return current.blocks.map((block, index) => <Markdown key={index} content={block} />)
}
