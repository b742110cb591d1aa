import { parsedRecord } from '../../../shared/json.ts'
import { accountStorage } from '../account/account-storage.ts'

// Whatever leads the author to a place in a chapter leaves a note. The editor takes it when it opens the chapter.

const PARAGRAPH = 'quillVane_scroll_to_paragraph_'
const MENTION = 'quillVane_highlight_mention_'

/** Words to be shown in a chapter, and where in its plain text they should stand. */
export interface MentionJumpHint {
  text: string
  start: number
}

/** `paragraphIndex` counts the blocks of the chapter from 0. */
export function notePlace(chapterId: string, paragraphIndex: number): void {
  accountStorage.setItem(PARAGRAPH + chapterId, String(paragraphIndex))
  // With a mention to highlight, the number would mean a place in the text.
  accountStorage.removeItem(MENTION + chapterId)
}

/** Where the chapter's plain text names something. */
interface MentionPlace {
  chapterId: string
  mentionText: string | null
  textRangeStart: number | null
  textRangeEnd: number | null
}

export function noteMention({ chapterId, ...mention }: MentionPlace): void {
  const { mentionText, textRangeStart, textRangeEnd } = mention
  accountStorage.setItem(PARAGRAPH + chapterId, String(textRangeStart ?? 0))
  accountStorage.setItem(MENTION + chapterId, JSON.stringify({ textRangeStart, textRangeEnd, mentionText }))
}

/** The paragraph that was noted or, together with its words, the place of a mention. */
export function takePlaceNote(chapterId: string): number | MentionJumpHint | undefined {
  const named = takeItem(PARAGRAPH + chapterId)
  const mention = takeItem(MENTION + chapterId)
  if (named === null) return undefined
  const place = Number.parseInt(named, 10) || 0
  return mention === null ? place : { text: readMentionText(mention), start: place }
}

function takeItem(key: string): string | null {
  const item = accountStorage.getItem(key)
  accountStorage.removeItem(key)
  return item
}

/** Without its words a mention is still shown by its place. */
function readMentionText(note: string): string {
  const { mentionText } = parsedRecord(note)
  return typeof mentionText === 'string' ? mentionText : ''
}
