/*
 * Gives the Korean wording for the assistant's memory of the author's wishes and for the limit on
 * stored conversations. Switching memory off leaves saved entries in place, and the texts promise
 * this to the user. Passing the conversation limit deletes the least recently used conversation
 * when a new one starts, with pinned ones exempt. These sentences describe behaviour, so they have
 * to change whenever that behaviour does.
 */
import type { assistantSettings as source } from '../zh-CN/assistant-settings.ts'

/**
 * `countSummary` takes three numbers: 3 entries using 120 of 2000 characters read 3개, 120/2000자.
 * `isGone` covers an entry deleted elsewhere during editing, where saving again keeps the typed
 * text. `changed` means the source words were altered later, `unavailable` that they can no longer
 * be read; the matching `Detail` texts keep that difference.
 */
export const assistantSettings = {
  'settings.aiMemory.toggleLabel': '작가 메모리 사용',
  'settings.aiMemory.privacyDescription': '대화 중인 모델에만 전송됩니다.',
  'settings.aiMemory.enabledDescription':
    '도우미가 모든 작품에서 이를 따르고, 기억하라고 한 내용을 저장합니다.',
  'settings.aiMemory.disabledDescription': '도우미가 읽지도 추가하지도 않습니다. 저장된 메모리는 남습니다.',
  'settings.aiMemory.manageTitle': '작가 메모리',
  'settings.aiMemory.manageDescription': '모든 작품에 적용되는 요청입니다.',
  'settings.aiMemory.manage': '보기 및 편집',
  'settings.aiMemory.summaryLoading': '불러오는 중…',
  'settings.aiMemory.summaryUnavailable': '지금은 메모리를 읽을 수 없습니다.',
  'settings.aiMemory.countSummary': '{count}개, {used}/{max}자',
  'settings.aiMemory.empty': '아직 메모리가 없습니다.',
  'settings.aiMemory.add': '메모리 추가',
  'settings.aiMemory.content': '메모리 내용',
  'settings.aiMemory.placeholder': '예: 꿈은 쓰지 않기',
  'settings.aiMemory.addFailed': '메모리를 저장할 수 없습니다. 다시 시도하세요.',
  'settings.aiMemory.editFailed': '변경을 저장할 수 없습니다. 다시 시도하세요.',
  'settings.aiMemory.isGone':
    '이 메모리는 다른 곳에서 삭제되었습니다. 입력한 내용을 남기려면 다시 저장하세요.',
  'settings.aiMemory.deleteFailed': '메모리를 삭제할 수 없습니다. 다시 시도하세요.',
  'settings.aiMemory.deleteQuestion': '이 메모리를 삭제할까요?',
  'settings.aiMemory.source.label': '출처',
  'settings.aiMemory.source.unknown': '알 수 없음',
  'settings.aiMemory.source.manual': '직접 작성',
  'settings.aiMemory.source.authorEvidence': '도우미가 작가의 말을 기록',
  'settings.aiMemory.source.projectEvidence': '도우미가 작품 자료에서 기록',
  'settings.aiMemory.source.changed': '원문이 이후 변경됨',
  'settings.aiMemory.source.unavailable': '원문이 더 이상 없음',
  'settings.aiMemory.source.unknownDetail': '다른 기기나 이전 버전에서 온 것일 수 있습니다.',
  'settings.aiMemory.source.manualDetail': '직접 쓰거나 수정한 메모리입니다.',
  'settings.aiMemory.source.evidenceDetail': '도우미가 다음 말을 바탕으로 이 메모리를 기록했습니다.',
  'settings.aiMemory.source.changedDetail':
    '도우미가 다음 말을 바탕으로 이 메모리를 기록했습니다. 원문은 이후 변경되었습니다.',
  'settings.aiMemory.source.unavailableDetail':
    '이 메모리의 바탕이 된 말이 삭제되었거나 더 이상 읽을 수 없습니다.',
  'settings.aiMemory.source.userMessage': '작가의 말',
  'settings.aiMemory.source.askAnswer': '작가의 답변',
  'settings.aiMemory.source.projectAsset': '작품 자료에서',
  'settings.aiSession.showContextUsage': '대화 사용량 표시',
  'settings.aiSession.showContextUsageDescription':
    '입력란 옆에 작은 고리를 표시하고, 누르면 수치를 보여 줍니다.',
  'settings.aiSession.title': '보관할 대화 수',
  'settings.aiSession.description':
    '이를 넘으면 새 대화를 시작할 때 가장 오래 쓰지 않은 대화가 삭제됩니다. 고정한 대화는 남습니다.',
  'settings.aiSession.rangeHint': '{min}에서 {max}까지.',
  'settings.aiSession.lowerQuestion': '대화를 {limit}개만 보관할까요?',
  'settings.aiSession.lowerConsequence':
    '다음에 새 대화를 시작하면 오래 쓰지 않은 대화 {count}개가 완전히 삭제됩니다.',
  'settings.aiSession.lowerConfirm': '이만큼만 보관',
} satisfies Record<keyof typeof source, string>
