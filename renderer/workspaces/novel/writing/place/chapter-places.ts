import type { CursorPosition } from '../../../../../shared/novel/index.ts'
import { accountStorage, quillVane } from '../../../../shell/index.ts'

/** The paragraph in which the author last was, by chapter, for as long as the page is there. */
const places = new Map<string, number>()

/** What the novel remembers from an earlier sitting. */
export function recallPlace({ chapterId, paragraphIndex }: CursorPosition): void {
  if (!places.has(chapterId)) places.set(chapterId, paragraphIndex)
}

/** Words to be shown in a chapter, and the text offset at which they should stand. */
export interface Mention {
  text: string
  start: number
}

/**
 * Where to go on in a chapter that opens. Whoever led the author there may have named a paragraph or, together
 * with the words of a mention, its place in the text.
 */
export function findPlace(chapterId: string): number | Mention | undefined {
  const named = takeNote(`quillVane_scroll_to_paragraph_${chapterId}`)
  const mention = takeNote(`quillVane_highlight_mention_${chapterId}`)
  if (named === null) return places.get(chapterId)
  const place = Number.parseInt(named, 10) || 0
  return mention === null ? place : { text: readMentionText(mention), start: place }
}

function takeNote(key: string): string | null {
  const note = accountStorage.getItem(key)
  accountStorage.removeItem(key)
  return note
}

/** Without its words a mention is still shown by its place. */
function readMentionText(note: string): string {
  try {
    const { mentionText } = JSON.parse(note) as { mentionText?: unknown }
    return typeof mentionText === 'string' ? mentionText : ''
  } catch {
    return ''
  }
}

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
