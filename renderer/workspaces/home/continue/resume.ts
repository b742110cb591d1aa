import type { ChapterDetail, ProjectOpenState } from '../../../../shared/novel/index.ts'
import { accountStorage, notePlace } from '../../../shell/index.ts'

export interface ResumeTarget {
  chapterId: string
  title: string
  /** Counts the blocks of the chapter; null where only the chapter is known. */
  paragraphIndex: number | null
}

/** At the paragraph where the caret was left, if that was in this chapter. */
export function resumeIn(
  { id, title }: Pick<ChapterDetail, 'id' | 'title'>,
  openState: Pick<ProjectOpenState, 'lastCursorPosition'> | null,
): ResumeTarget {
  const cursor = openState?.lastCursorPosition
  return { chapterId: id, title, paragraphIndex: cursor?.chapterId === id ? cursor.paragraphIndex : null }
}

/** Leaves a note for the editor, which goes to that paragraph when it opens the chapter. */
export function rememberParagraph(projectId: string, { chapterId, paragraphIndex }: ResumeTarget): void {
  if (paragraphIndex === null) return
  notePlace(chapterId, paragraphIndex)
  accountStorage.setItem(
    `quillVane_lastCursor_${projectId}`,
    JSON.stringify({ chapterId, paragraphIndex, updatedAt: Date.now() }),
  )
}
