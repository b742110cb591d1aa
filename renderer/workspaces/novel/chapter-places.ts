import type { CursorPosition } from '../../../shared/novel/index.ts'
import { type MentionJumpHint, quillVane, takePlaceNote } from '../../shell/index.ts'

/** The paragraph in which the author last was, by chapter, for as long as the page is there. */
const places = new Map<string, number>()

/** What the novel remembers from an earlier sitting. */
export function recallPlace({ chapterId, paragraphIndex }: CursorPosition): void {
  if (!places.has(chapterId)) places.set(chapterId, paragraphIndex)
}

/** What chapters that came back from the trash were called before. */
const formerIds = new Map<string, string>()

/** Whoever brings back the chapter that they are in goes on where they are. */
export const noteRestored = (chapterId: string, formerId: string) => void formerIds.set(chapterId, formerId)

/** Where to go on in a chapter that opens: where the author was led, else where they last were. */
export const findPlace = (chapterId: string): number | MentionJumpHint | undefined =>
  takePlaceNote(chapterId) ?? places.get(chapterId) ?? places.get(formerIds.get(chapterId) ?? '')

/** The place that was stored last. */
let stored = ''

/** Keeps the place for this sitting and for the next. */
export async function keepPlace(projectId: string, chapterId: string, paragraphIndex: number): Promise<void> {
  places.set(chapterId, paragraphIndex)
  const place = `${chapterId} ${paragraphIndex}`
  if (place === stored) return
  stored = place
  await quillVane.updateProjectOpenState({
    projectId,
    lastCursorPosition: { chapterId, paragraphIndex, updatedAt: Date.now() },
  })
}
