/*
 * Gives the Korean labels for story records: what a character knows, promises to be paid off,
 * states, beliefs, events and plot lines, plus review counts.
 */
import type { story as source } from '../zh-CN/story.ts'

/**
 * In knows and checked a colon follows {title}, which avoids a particle that would depend on the
 * title's last sound. With {order} 12, due reads "12화까지".
 */
export const story = {
  'ai.assistant.story.scene': '{title}의 시작',
  'ai.assistant.story.knows': '{title}: 아는 것',
  'ai.assistant.story.checked': '{title}: 문장 검사',
  'ai.assistant.story.review': '{title} 이야기 기록 살펴보기',
  'ai.assistant.story.toReview': '검토할 것: {count}',
  'ai.assistant.story.promisesOpened': '약속',
  'ai.assistant.story.draft': '이야기 기록 업데이트 초안 작성',
  'ai.assistant.story.undecided': '미정: {count}',
  'ai.assistant.story.nothing': '아직 기록이 없습니다.',
  'ai.assistant.story.more': '외 {count}개',
  'ai.assistant.story.promises': '회수 예정인 약속',
  'ai.assistant.story.due': '{order}화까지',
  'ai.assistant.story.states': '상태',
  'ai.assistant.story.beliefs': '인식',
  'ai.assistant.story.events': '사건',
  'ai.assistant.story.awareness': '인지',
  'ai.assistant.story.plotlines': '플롯 라인',
  'ai.assistant.story.aware': '앎',
  'ai.assistant.story.unaware': '모름',
} satisfies Record<keyof typeof source, string>
