/*
 * Labels, in Korean, the state of earlier work in a conversation, such as drafted, discarded,
 * outdated or superseded, with counts of linked and missing items.
 */
import type { earlier as source } from '../zh-CN/earlier.ts'

/**
 * The satisfies clause rejects a missing or an extra key but keeps the object's own type. With
 * {count} at 2, linked reads "연결됨: 2개".
 */
export const earlier = {
  'ai.assistant.earlier.drafted': '초안만 저장됨',
  'ai.assistant.earlier.discarded': '초안을 버림',
  'ai.assistant.earlier.tooLong': '너무 깁니다.',
  'ai.assistant.earlier.hidden': '책의 뒷부분에서 밝혀짐',
  'ai.assistant.earlier.replacedBy': '바뀐 뒤',
  'ai.assistant.earlier.stale': '오래된 기록',
  'ai.assistant.earlier.superseded': '대체됨',
  'ai.assistant.earlier.unlinkedEvents': '아무도 없는 사건',
  'ai.assistant.earlier.linked': '연결됨: {count}개',
  'ai.assistant.earlier.notFound': '찾을 수 없음: {count}개',
  'ai.assistant.earlier.continued': '작업을 이어 감',
  'ai.assistant.earlier.above': '대화의 더 앞쪽에 있습니다. 그곳까지 올라가면 여기에 표시됩니다.',
  'ai.assistant.earlier.made': '그때 추가한 내용',
} satisfies Record<keyof typeof source, string>
