import { ListItemNode, ListNode } from '@lexical/list'
import { HeadingNode } from '@lexical/rich-text'

/** What every editor of a chapter registers beside the built-in nodes, neither more nor less. */
export const CHAPTER_YJS_NODES = [HeadingNode, ListNode, ListItemNode]
