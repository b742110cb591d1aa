import type { ChapterEditorHandle } from '../place/editor-handle.tsx'
import type { SelectionToken } from '../place/remembered-selection.ts'

interface Rewrite {
  text: string
  /** What the author had selected when they asked for it. */
  selectionText: string
  token?: SelectionToken
}

/**
 * Puts an accepted rewrite in the place of the passage it was made for. "reselect" means that the passage cannot
 * be told any more and nothing was changed: the author has to select it again.
 */
export function acceptRewrite(
  editor: ChapterEditorHandle | null,
  chapterId: string,
  { text, selectionText, token }: Rewrite,
): 'accepted' | 'reselect' | 'nothing' {
  if (!editor || text.trim() === '') return 'nothing'
  // The same words may stand in another chapter, too.
  if (token && token.chapterId !== chapterId) return 'reselect'
  const result = editor.replaceSelectionText(text, selectionText, token)
  return result === 'replaced' ? 'accepted' : 'reselect'
}
