import type { ChapterSummary, ProjectOpenState } from '../../../../shared/novel/index.ts'
import { accountStorage, notePlace } from '../../../shell/index.ts'

export interface ResumeTarget {
  chapterId: string
  title: string
  /** Counts the blocks of the chapter; null where only the chapter is known. */
  paragraphIndex: number | null
}

/** Where writing goes on: at the chapter that was open last, else at the one that changed last. */
export function resolveHomeResume(
  chapters: readonly Pick<ChapterSummary, 'id' | 'title' | 'updatedAt'>[],
  openState: Pick<ProjectOpenState, 'lastOpenChapterId' | 'lastCursorPosition'> | null,
): ResumeTarget | null {
  const remembered = chapters.find(({ id }) => id === openState?.lastOpenChapterId)
  if (remembered) {
    const cursor = openState?.lastCursorPosition
    const isHere = cursor?.chapterId === remembered.id
    return {
      chapterId: remembered.id,
      title: remembered.title,
      paragraphIndex: isHere ? cursor.paragraphIndex : null,
    }
  }
  const [latest] = chapters.toSorted((one, other) => other.updatedAt - one.updatedAt)
  return latest ? { chapterId: latest.id, title: latest.title, paragraphIndex: null } : null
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
