import { memo, useState } from 'react'
import ReactMarkdown, { type Components } from 'react-markdown'
import remarkCjkFriendly from 'remark-cjk-friendly'
import remarkGfm from 'remark-gfm'
import { hasDefinitions, nextMarkdownBlocks, NO_BLOCKS } from './blocks.ts'
import { inlineMarkdownComponents, markdownComponents } from './elements.tsx'

const PLUGINS = [remarkGfm, remarkCjkFriendly]

/** A text with its headings, lists and tables. HTML in it is dropped. */
export const Markdown = memo(function Markdown({
  content,
  components = markdownComponents,
}: {
  content: string
  components?: Components
}) {
  return (
    <ReactMarkdown skipHtml remarkPlugins={PLUGINS} components={components}>
      {content}
    </ReactMarkdown>
  )
})

/** For labels and answers: the same signs, and no second line. */
export function InlineMarkdown({ content }: { content: string }) {
  return <Markdown content={content} components={inlineMarkdownComponents} />
}

/**
 * A text that may still grow, drawn block by block: of a long answer only the end is read and drawn again. References to
 * another block are understood only in the whole text, so one that has any is drawn as a whole once it is final.
 */
export function GrowingMarkdown({ content, isFinal }: { content: string; isFinal: boolean }) {
  const [known, setKnown] = useState(() => nextMarkdownBlocks(NO_BLOCKS, content))
  const current = nextMarkdownBlocks(known, content)
  if (current !== known) setKnown(current)
  if (isFinal && hasDefinitions(content)) return <Markdown content={content} />
  // Blocks never change places.
  return current.blocks.map((block, index) => <Markdown key={index} content={block} />)
}
