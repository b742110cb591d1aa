import remarkCjkFriendly from 'remark-cjk-friendly'
import remarkGfm from 'remark-gfm'
import remarkParse from 'remark-parse'
import { unified } from 'unified'
import type { MarkdownNode } from './quotations.ts'

// Takes a tenth of a second to load, so it stands outside of this folder's door: whoever needs it imports it late.

const parser = unified().use(remarkParse).use(remarkGfm).use(remarkCjkFriendly)

/** The tree that pages draw a text from. */
export const markdownTree = (markdown: string): MarkdownNode => parser.parse(markdown)
