/*
 * Words the Korean display of subagents: their running and final states, whether a message to them
 * was read, and the form that hands one a chapter to write. Several texts describe behaviour, for
 * instance that an interrupted subagent can be resumed after the user's next message, so they have
 * to change together with that behaviour.
 */
import type { helpers as source } from '../zh-CN/helpers.ts'

/**
 * title and directoryTitle hold the same Korean words under separate keys, so one can be reworded
 * without touching the other. The mayWrite text states the extent of a permission: this chapter's
 * prose is written without asking each time, also on later resumption, while other chapters and
 * settings are only read.
 */
export const helpers = {
  'ai.assistant.subagent.title': '하위 에이전트',
  'ai.assistant.subagent.open': '대화 옆에서 작업 내용 보기',
  'ai.assistant.subagent.directoryTitle': '하위 에이전트',
  'ai.assistant.subagent.statusRunning': '작업 중',
  'ai.assistant.subagent.waitingParent': '답변 대기 중',
  'ai.assistant.subagent.resultCompleted': '완료',
  'ai.assistant.subagent.resultPartial': '일부 완료',
  'ai.assistant.subagent.resultBlocked': '계속할 수 없음',
  'ai.assistant.subagent.resultFailed': '실패',
  'ai.assistant.subagent.resultCancelled': '중지됨',
  'ai.assistant.subagent.statusInterrupted': '중단됨',
  'ai.assistant.subagent.leftBehind': '다음 메시지를 보내면 AI 도우미가 이어서 맡길 수 있습니다.',
  'ai.assistant.subagent.asksYou':
    '하위 에이전트가 AI 도우미의 답변을 기다리고 있습니다. 다음 메시지를 보내면 AI 도우미가 먼저 답합니다.',
  'ai.assistant.subagent.waitCollected': '하위 에이전트 결과: {count}개',
  'ai.assistant.subagent.notStopped': '중지하지 못했습니다. 다시 시도하세요.',
  'ai.assistant.subagent.messageAccepted': '읽지 않음',
  'ai.assistant.subagent.messageHandled': '확인함',
  'ai.assistant.subagent.messageClosed': '읽기 전에 끝남',
  'ai.assistant.subagent.spawnTitle': '하위 에이전트에게 {number}장 쓰기 맡기기',
  'ai.assistant.subagent.chapterField': '장',
  'ai.assistant.subagent.briefField': '맡긴 내용',
  'ai.assistant.subagent.hasText': '{title}, 이미 본문이 있음',
  'ai.assistant.subagent.hasNoText': '{title}, 아직 본문 없음',
  'ai.assistant.subagent.mayWrite':
    '매번 묻지 않고 이 장의 본문을 바로 씁니다. 나중에 이어서 맡길 때도 같습니다. 다른 장과 설정은 읽기만 합니다.',
} satisfies Record<keyof typeof source, string>
