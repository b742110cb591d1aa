/*
 * Supplies the Korean wording for how full a conversation is, for compacting its older part, and
 * for editing a message or renaming the conversation. Compacting summarises earlier content for
 * the model, while the original conversation stays.
 */
import type { conversationLength as source } from '../zh-CN/conversation-length.ts'

/**
 * `runCumulative` adds up what every step of an answer reads, so steps of 10000, 12000 and 14000
 * tokens count as 36000 and can exceed the maximum. In `editHint` {count} is the number of answers
 * that disappear; changes already made to the work remain.
 */
export const conversationLength = {
  'ai.assistant.contextUsage': '대화가 찬 정도',
  'ai.assistant.contextTokens': '토큰 {count}개',
  'ai.assistant.contextUsed': '사용 중',
  'ai.assistant.contextEstimated': '사용 중(추정)',
  'ai.assistant.contextMax': '최대',
  'ai.assistant.contextMaxUnknown': '알 수 없음',
  'ai.assistant.contextPercent': '찬 비율',
  'ai.assistant.contextNearFull': '거의 찼습니다. 곧 이전 부분이 압축됩니다.',
  'ai.assistant.contextLearned': '서버가 실제로 받는 양은 설정 값보다 적습니다.',
  'ai.assistant.contextPendingAfterCompact':
    '이전 부분을 방금 압축했습니다. 다음 답변이 오면 남은 양을 알 수 있습니다.',
  'ai.assistant.runCumulative': '이번 답변 누계',
  'ai.assistant.runCumulativeHint': '단계마다 대화를 다시 읽으며, 모두 합한 값입니다.',
  'ai.assistant.compact.name': '대화 압축',
  'ai.assistant.compact.description': '이전 부분을 요약하고 대화를 이어 갑니다',
  'ai.assistant.compact.done': '이전 부분을 압축했습니다. 원래 대화는 그대로 남아 있습니다.',
  'ai.assistant.compact.nothing': '압축하지 않았습니다. 대화가 아직 짧거나 쓸 수 있는 모델이 없습니다.',
  'ai.assistant.compact.failed': '대화를 압축할 수 없습니다. 다시 시도하세요.',
  'ai.assistant.message.edit': '이 메시지 편집',
  'ai.assistant.message.editLabel': '편집한 메시지',
  'ai.assistant.message.editHint':
    '보내면 여기서 다시 시작합니다. 사라지는 답변: {count}. 작품에 반영된 변경은 남습니다.',
  'ai.assistant.message.editCompactHint': '이 명령은 새 메시지에서 사용하세요.',
  'ai.assistant.message.editFailed': '편집한 메시지를 보낼 수 없습니다. 다시 시도하세요.',
  'ai.assistant.session.rename': '이름 바꾸기',
  'ai.assistant.session.renameTitle': '대화 이름',
  'ai.assistant.session.titleLabel': '대화 이름',
  'ai.assistant.session.renameFailed': '대화 이름을 바꿀 수 없습니다. 다시 시도하세요.',
} satisfies Record<keyof typeof source, string>
