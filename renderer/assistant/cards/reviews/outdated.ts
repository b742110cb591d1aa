import type { ToolReview } from '../../../../shared/assistant/index.ts'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import type { MessageKey } from '../../../shell/index.ts'
import { documentOf } from '../documents/called-document.ts'

interface Outdated {
  /** What has happened to the thing that was to change. */
  noticeKey: MessageKey
  /** What the author does about it in place of approving, and how the assistant hears of that. */
  answerKey: MessageKey
  reasonKey: MessageKey
}

const CHANGED: Outdated = {
  noticeKey: 'ai.assistant.proseReview.conflict',
  answerKey: 'ai.assistant.approval.proposeAnew',
  reasonKey: 'ai.assistant.approval.changedSince',
}
const deleted = (noticeKey: MessageKey): Outdated => ({
  noticeKey,
  answerKey: 'ai.assistant.approval.drop',
  reasonKey: 'ai.assistant.approval.deletedSince',
})

/** Undefined as long as a change can still be made, as far as is known. */
export function outdated(item: ToolItem, review: ToolReview | undefined): Outdated | undefined {
  if (review?.status === 'conflict') return CHANGED
  if (review?.status === 'novelGone') return deleted('ai.assistant.toolFailure.novelDeleted')
  if (review?.status !== 'gone') return undefined
  const isChapter = item.toolName === 'sync_chapter_story' || documentOf(item).kind === 'chapter'
  return deleted(isChapter ? 'ai.assistant.dock.chapterDeleted' : 'ai.assistant.proseReview.gone')
}
