export { GrowingMarkdown, InlineMarkdown, Markdown } from './markdown.tsx'
export { displayAssistantText } from './internal-addresses.ts'
