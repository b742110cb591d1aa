export { GrowingMarkdown, InlineMarkdown, Markdown } from './markdown.tsx'
export { MarkdownPolicy, SafeWebLink } from './policy.tsx'
