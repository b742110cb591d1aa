/*
 * Supplies the Korean texts for viewing alternative versions of a chapter, having other models
 * write one, and the reasons such a request is refused.
 */
import type { versions as source } from '../zh-CN/versions.ts'

/**
 * The endings after fork.refused. are snake_case, unlike the camelCase names elsewhere, and must
 * be kept letter for letter because the key type compares whole strings. The count text is a label
 * without a placeholder, so a number can't be filled into it.
 */
export const versions = {
  'ai.assistant.fork.entry': '다른 안 보기',
  'ai.assistant.fork.title': '다른 안',
  'ai.assistant.fork.count': '모두 몇 안',
  'ai.assistant.fork.entryHint': '이미 쓴 안도 포함합니다.',
  'ai.assistant.fork.tryOtherModels': '다른 모델에도 쓰게 하기',
  'ai.assistant.fork.start': '쓰기 시작',
  'ai.assistant.fork.noWrite': '모델이 본문을 쓰지 않았습니다.',
  'ai.assistant.fork.landed': '이 안을 골랐습니다.',
  'ai.assistant.fork.refused.anchor_not_found': '이 변경은 더 이상 없습니다.',
  'ai.assistant.fork.refused.anchor_not_a_prose_write': '도우미가 쓴 회차만 다른 안을 볼 수 있습니다.',
  'ai.assistant.fork.refused.anchor_already_settled': '이 변경은 이미 처리되었습니다.',
  'ai.assistant.fork.refused.anchor_context_expired':
    '이 회차를 쓸 때의 맥락이 남아 있지 않아 다른 안을 만들 수 없습니다.',
  'ai.assistant.fork.refused.anchor_protocol_unsupported':
    '이 모델의 인터페이스는 아직 다른 안을 지원하지 않습니다.',
  'ai.assistant.fork.refused.baseline_drifted': '본문이 바뀌었습니다. 지금 본문을 바탕으로 다시 쓰게 하세요.',
  'ai.assistant.fork.refused.no_usable_model': '먼저 모델 제공업체와 API 키를 설정하세요.',
  'ai.assistant.fork.refused.candidate_expired': '이 안은 더 이상 없습니다. 다시 쓰게 하세요.',
  'ai.assistant.fork.refused.write_failed': '저장하지 못했습니다. 잠시 후 다시 시도하세요.',
} satisfies Record<keyof typeof source, string>
