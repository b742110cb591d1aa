/*
 * Gives the Korean wording for story-record updates and drafts left unfinished: listing them,
 * continuing, discarding after a confirmation, and the requests that ask for the work to be
 * completed.
 */
import type { drafts as source } from '../zh-CN/drafts.ts'

/**
 * The finish text writes the object particle as 을(를) because {title} may end in a consonant or a
 * vowel, and the right form depends on that ending. A {count} of 3 in showMore reads "3개 더".
 */
export const drafts = {
  'ai.assistant.drafts.title': '끝나지 않은 이야기 기록 업데이트',
  'ai.assistant.drafts.loadFailed': '끝나지 않은 업데이트를 읽지 못했습니다.',
  'ai.assistant.drafts.open': '{title}의 이야기 기록 업데이트가 끝나지 않았습니다',
  'ai.assistant.drafts.askContinue': '계속',
  'ai.assistant.drafts.request': '이 회차의 이야기 기록 업데이트를 마무리해 주세요.',
  'ai.assistant.drafts.discard': '버리기',
  'ai.assistant.drafts.confirmDiscard': '정말 버리기',
  'ai.assistant.drafts.discardFailed': '버리지 못했습니다. 다시 시도하세요.',
  'ai.assistant.drafts.showMore': '{count}개 더',
  'ai.assistant.drafts.showFewer': '접기',
  'ai.assistant.drafts.leftTitle': '예전에 끝내지 못한 것',
  'ai.assistant.drafts.left': '끝나지 않음: {title}',
  'ai.assistant.drafts.leftNotes': '{title} 연구 노트',
  'ai.assistant.drafts.finish': '끝나지 않은 초안 “{title}”을(를) 읽고 마무리해 주세요.',
  'ai.assistant.drafts.finishBook': '“{title}” 연구 노트를 읽고 책을 이어서 읽어 주세요.',
} satisfies Record<keyof typeof source, string>
